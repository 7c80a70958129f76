// The state of a knowledge base as a flat table of texts, read from a device's tables or straight from the server.
import type { TestDevice } from "../../../sdk/testing/TestDevice.ts";
import type { Unit } from "./Judge.ts";

type Row = Record<string, unknown>;
export type Snapshot = Record<string, string>;

/** What may be changed of a note on one device while another one changes the rest. */
export const RECORD_FIELDS = ["title", "category", "tags"] as const;
export type RecordField = (typeof RECORD_FIELDS)[number];

export const unit = {
  /** Has the value "yes" while the note exists. */
  note: (kbGuid: string, docGuid: string): Unit => ({ scope: kbGuid, name: `note ${docGuid}` }),
  field: (kbGuid: string, docGuid: string, field: RecordField): Unit => ({
    scope: kbGuid,
    name: `${field} ${docGuid}`,
    isPart: true,
  }),
  /** A personal note's tags are merged one by one. Has the value "yes" while the note has this one. */
  tagOfNote: (kbGuid: string, docGuid: string, tagGuid: string): Unit => ({
    scope: kbGuid,
    name: `tagOfNote ${docGuid} ${tagGuid}`,
    isPart: true,
  }),
  body: (kbGuid: string, docGuid: string): Unit => ({ scope: kbGuid, name: `body ${docGuid}`, isMerged: true }),
  /** A line of a note's text. Has the value "yes" while it stands there whole. */
  line: (kbGuid: string, docGuid: string, text: string): Unit => ({ scope: kbGuid, name: `line ${docGuid} ${text}` }),
  top: (kbGuid: string, docGuid: string): Unit => ({ scope: kbGuid, name: `top ${docGuid}` }),
  tag: (kbGuid: string, tagGuid: string): Unit => ({ scope: kbGuid, name: `tag ${tagGuid}` }),
  attachment: (kbGuid: string, attGuid: string): Unit => ({
    scope: kbGuid,
    name: `attachment ${attGuid}`,
    isMerged: true,
  }),
  folder: (kbGuid: string, location: string): Unit => ({ scope: kbGuid, name: `folder ${location}` }),
  favorite: (docGuid: string): Unit => ({ scope: "account", name: `favorite ${docGuid}` }),
};

/** The walk's own folders. Every list has the system's folders too. */
function snapshotFolders(locations: string[]): Snapshot {
  const own = locations.filter((location) => location.startsWith("/folder"));
  return Object.fromEntries(own.map((location) => [`folder ${location}`, "yes"]));
}

function snapshot(notes: Row[], isTop: (note: Row) => boolean, tags: Row[], attachments: Row[]): Snapshot {
  const table: Snapshot = {};
  for (const note of notes) {
    const guid = String(note["docGuid"]);
    table[`note ${guid}`] = "yes";
    for (const field of RECORD_FIELDS) table[`${field} ${guid}`] = (note[field] as string | undefined) ?? "";
    for (const tag of table[`tags ${guid}`]?.split(/[,*]/) ?? []) table[`tagOfNote ${guid} ${tag}`] = "yes";
    table[`mark ${guid}`] = String(note["dataMd5"]);
    if (isTop(note)) table[`top ${guid}`] = "yes";
  }
  for (const tag of tags) table[`tag ${String(tag["tagGuid"])}`] = String(tag["name"]);
  for (const { attGuid, name, dataMd5 } of attachments) {
    table[`attachment ${String(attGuid)}`] = String(name);
    table[`mark ${String(attGuid)}`] = String(dataMd5);
  }
  return table;
}

export function localRows(device: TestDevice, table: string, kbGuid?: string): Promise<Row[]> {
  const rows = device.userContainer.get("common.repository").connection.table<Row>(table);
  return kbGuid ? rows.where({ kbGuid }).toArray() : rows.toArray();
}

export async function localFolders(device: TestDevice): Promise<string[]> {
  return (await localRows(device, "folders", device.kbGuid)).map((row) => String(row["location"]));
}

export async function localFavorites(device: TestDevice): Promise<string> {
  return (await localRows(device, "favorites"))
    .map((row) => String(row["value"]))
    .sort()
    .join("*");
}

export async function localSnapshot(device: TestDevice, kbGuid: string): Promise<Snapshot> {
  const rows = (table: string) => localRows(device, table, kbGuid);
  const isTop = (note: Row) => (note["params"] as Row)["DOCUMENT_FLAGS"] === "1";
  const table = snapshot(await rows("docs"), isTop, await rows("tags"), await rows("attachments"));
  return kbGuid === device.kbGuid ? { ...table, ...snapshotFolders(await localFolders(device)) } : table;
}

/** Asks the server with a token of its own and no code of the client. */
export class ServerView {
  constructor(
    private readonly serverUrl: string,
    private readonly token: string,
  ) {}

  async snapshot(kbGuid: string, personal: boolean): Promise<Snapshot> {
    const list = (kind: string) => this.get<Row[]>(`/ks/${kind}/list/version/${kbGuid}?version=0&count=1000`);
    const [notes, params, tags, attachments] = await Promise.all([
      list("note"),
      list("param"),
      list("tag"),
      list("attachment"),
    ]);
    const isTop = (note: Row) =>
      params.some(
        ({ docGuid, name, value }) => docGuid === note["docGuid"] && name === "DOCUMENT_FLAGS" && value === "1",
      );
    const table = snapshot(notes, isTop, tags, attachments);
    return personal ? { ...table, ...snapshotFolders(await this.list(kbGuid, "folders")) } : table;
  }

  async favorites(kbGuid: string): Promise<string> {
    return (await this.list(kbGuid, "favorites")).sort().join("*");
  }

  /** The guids of what was deleted after that version. */
  async deletedSince(kbGuid: string, version: number): Promise<string[]> {
    const rows = await this.get<Row[]>(`/ks/deleted/list/version/${kbGuid}?version=${version}&count=1000`);
    return rows.map((row) => String(row["deletedGuid"]));
  }

  async html(kbGuid: string, docGuid: string): Promise<unknown> {
    return (await this.envelope(`/ks/note/download/${kbGuid}/${docGuid}?downloadInfo=1&downloadData=1`))["html"];
  }

  private async list(kbGuid: string, key: string): Promise<string[]> {
    const stored = await this.get<{ value?: string } | null>(`/ks/kv/value/${kbGuid}?key=${key}`);
    return (stored?.value ?? "").split("*").filter(Boolean);
  }

  private async get<Result>(path: string): Promise<Result> {
    return (await this.envelope(path))["result"] as Result;
  }

  private async envelope(path: string): Promise<Row> {
    const answer = (await (
      await fetch(this.serverUrl + path, { headers: { "x-orv-token": this.token } })
    ).json()) as Row;
    if (answer["returnCode"] !== 200) throw new Error(`${path}: ${JSON.stringify(answer)}`);
    return answer;
  }
}
