import { randomUUID } from "node:crypto";
import type { Client, Fields } from "./Client.ts";

interface Receipt {
  key: string;
  resources: string[];
  version: number;
}

interface Downloaded {
  info: Fields;
  html?: string;
  url?: string;
  resources?: { name: string }[];
  lineage?: string[];
}

/** One note, as a device that uploads and downloads it would handle it. */
export class TestNote {
  constructor(
    private readonly client: Client,
    readonly kbGuid = client.kbGuid,
    readonly docGuid: string = randomUUID(),
  ) {}

  /** Uploads a new note with a page. */
  static async create(client: Client, fields: Fields = {}, kbGuid = client.kbGuid): Promise<TestNote> {
    const note = new TestNote(client, kbGuid);
    await note.upload({ html: "<p>text</p>", ...fields });
    return note;
  }

  /** The end of most addresses that concern the note. */
  get path(): string {
    return `${this.kbGuid}/${this.docGuid}`;
  }

  /** The same note in somebody else's hands. */
  as(client: Client): TestNote {
    return new TestNote(client, this.kbGuid, this.docGuid);
  }

  upload(fields: Fields = {}): Promise<Receipt> {
    const record = { title: "Note", category: "/My Notes/", infoMd5: randomUUID(), dataMd5: randomUUID(), ...fields };
    return this.client.envelope<Receipt>("POST", `/ks/note/upload/${this.path}`, record);
  }

  download(): Promise<Downloaded> {
    return this.client.envelope<Downloaded>("GET", `/ks/note/download/${this.path}?downloadInfo=1&downloadData=1`);
  }

  sendPart(key: string, objType: string, objId: string, data: string | Buffer<ArrayBuffer>, index = 0, count = 1) {
    const form = new FormData();
    for (const [name, value] of Object.entries({ objId, objType, key, partIndex: index, partCount: count })) {
      form.append(name, String(value));
    }
    form.append("data", new Blob([data]), objId);
    return this.client.post(`/ks/object/upload/${this.path}`, form);
  }

  fetchObject(objType: string, objId: string): Promise<Response> {
    const query = new URLSearchParams({ objType, objId });
    return this.client.fetch("GET", `/ks/object/download/${this.path}?${query.toString()}`);
  }

  async objectText(objType: string, objId: string): Promise<string> {
    return (await this.fetchObject(objType, objId)).text();
  }

  announceAttachment(attGuid: string, fields: Fields = {}): Promise<Receipt> {
    const record = { name: "file.txt", dataSize: 4, withData: true, ...fields };
    return this.client.envelope<Receipt>("POST", `/ks/attachment/upload/${this.path}/${attGuid}`, record);
  }

  /** @returns the attachment's guid. */
  async attach(name: string, content = "data"): Promise<string> {
    const attGuid = randomUUID();
    await this.sendPart((await this.announceAttachment(attGuid, { name })).key, "attachment", attGuid, content);
    return attGuid;
  }

  /** Reports the deletion of the note, or of one of its attachments. */
  delete(attGuid?: string, created = Date.now()): Promise<{ refused: string[] }> {
    const entry = { deletedGuid: attGuid ?? this.docGuid, type: attGuid ? "attachment" : "document", created };
    return this.client.post(`/ks/deleted/upload/${this.kbGuid}`, [entry]);
  }

  setParam(name: string, value: string): Promise<{ refused: string[] }> {
    return this.client.post(`/ks/param/upload/${this.kbGuid}`, [{ docGuid: this.docGuid, name, value }]);
  }

  token(): Promise<{ editorPermission: string; editorToken: string }> {
    return this.client.post(`/ks/note/${this.path}/tokens`);
  }
}
