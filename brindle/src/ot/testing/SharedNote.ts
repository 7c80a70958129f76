import { expect, inject, onTestFinished, vi } from "vitest";
import type { DocBlock, DocData } from "../../../../commons/index.ts";
import { parseLines } from "../../../testing/notation.ts";
import { createHost, TestEditor } from "../../../testing/openEditor.ts";
import { createTeam, type Team } from "../../../testing/serverAccounts.ts";
import { createEditorPromise } from "../../editor/createEditor.ts";
import type { EditorOptions } from "../../editor/EditorOptions.ts";
import type { EditorAuth } from "../../interface/EditorAuth.ts";
import { OfflineDb } from "../offline/OfflineDb.ts";
import { newOfflineDoc, syncOfflineDoc } from "../offlineDocs.ts";
import { browserHost, createLocalLocks, type PageHost } from "../PageHost.ts";

type Member = "ann" | "bob" | "carl" | "reader";

const SETTLE_MS = 30_000;

const thisBrowser = { ...browserHost };
const devices = new Map<string, Partial<PageHost>>();
let team: Promise<Team> | undefined;

function getTeam(): Promise<Team> {
  return (team ??= createTeam(inject("serverUrl"), { ann: "w", bob: "w", carl: "w", reader: "r" }));
}

/** A database and locks apart from the browser's own, as another computer has them. */
function getDevice(name: string): Partial<PageHost> {
  const factory = {
    open: (db: string, version?: number) => indexedDB.open(`${name}-${db}`, version),
    cmp: indexedDB.cmp.bind(indexedDB),
  };
  const device = devices.get(name) ?? {
    openDb: () => new OfflineDb({ indexedDB: factory, IDBKeyRange }),
    locks: createLocalLocks(),
    openSignal: (signal, listener) => thisBrowser.openSignal(`${name}-${signal}`, listener),
  };
  devices.set(name, device);
  return device;
}

/** A note of the test server. Ann works on this browser's own database, the others each on a device of their own. */
export class SharedNote {
  readonly docId = crypto.randomUUID();

  private constructor(readonly team: Team) {}

  /** Without content the server does not know the note yet. */
  static async create(content?: readonly (string | DocBlock)[] | DocData): Promise<SharedNote> {
    const note = new SharedNote(await getTeam());
    if (!content) return note;
    const data =
      "blocks" in content ? content : { blocks: parseLines(content).map(({ block }) => block), comments: {} };
    await newOfflineDoc(note.team.kbGuid, note.docId, data);
    expect(await note.sync(true)).toBe(true);
    await note.team.listNote(note.docId);
    return note;
  }

  get url(): string {
    return `${inject("serverUrl")}/editor/${this.team.kbGuid}/${this.docId}`;
  }

  auth(name: Member): Promise<EditorAuth> {
    return this.team.authFor(name, this.docId);
  }

  sync(upload: boolean, timeoutMs = 60_000): Promise<boolean> {
    return syncOfflineDoc(inject("serverUrl"), this.team.kbGuid, this.docId, upload, timeoutMs, () => this.auth("ann"));
  }

  /** Like `open`, but all on this browser's own database, as users who take turns at one computer. */
  async openHere(name: Member, options: EditorOptions = {}): Promise<TestEditor> {
    const auth = await this.auth(name);
    const callbacks = { onReauth: async () => (await this.auth(name)).token };
    return this.open("ann", { offlineOwner: auth.userId, callbacks, ...options }, auth);
  }

  /** Resolves when the note is on the page and, unless the editor starts offline, its user is listed as online. */
  async open(name: Member, options: EditorOptions = {}, auth: Partial<EditorAuth> = {}): Promise<TestEditor> {
    const record = { ...(await this.auth(name)), ...auth };
    const callbacks = { onReauth: async () => (await this.auth(name)).token, ...options.callbacks };
    // A client takes its surroundings when it begins to load.
    Object.assign(browserHost, name === "ann" ? {} : getDevice(name));
    const opening = createEditorPromise(
      createHost(),
      { serverUrl: this.team.editorUrl, ...options, callbacks },
      record,
    );
    Object.assign(browserHost, thisBrowser);
    const editor = await opening;
    onTestFinished(() => editor.destroy());
    if (!options.offline)
      await expect.poll(() => editor.getOnlineUsers().map((user) => user.userId)).toContain(record.userId);
    return new TestEditor(editor);
  }

  async onServer(): Promise<DocData> {
    const response = await fetch(`${this.url}/versions/latest`, {
      headers: { "x-brindle-token": (await this.auth("ann")).token },
    });
    return JSON.parse(((await response.json()) as { data: string }).data) as DocData;
  }

  /** Waits until every editor shows these lines and holds what the server holds. */
  async expectEverywhere(editors: TestEditor[], lines: string[]): Promise<void> {
    for (const editor of editors) await expect.poll(() => editor.texts()).toEqual(lines);
    for (const { editor } of editors) await this.expectSynced(editor);
  }

  /** Waits until an editor holds what the server holds. */
  async expectSynced(editor: TestEditor["editor"]): Promise<void> {
    // Both sides are read anew: an edit inside a table may still be on its way.
    await vi.waitFor(async () => expect(await this.onServer()).toEqual(editor.data()), SETTLE_MS);
  }
}
