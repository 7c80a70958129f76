import { Dexie } from "dexie";
import type { DocData } from "../../../commons/index.ts";
import type { DocEntity, UserServices } from "../../../sdk/index.ts";

type NoteKey = Pick<DocEntity, "kbGuid" | "docGuid">;

export interface OfflineRow {
  ver: number;
  syncVer: number;
  data: DocData | ArrayBuffer | Uint8Array;
}

function openEditorDb(): Dexie {
  const db = new Dexie("orv-editor-ot");
  db.version(1).stores({ docs: "id", ops: "[id+ver], id" });
  return db;
}

/**
 * One user's copies of collaborative notes in the editor's database, which all users of the device share. A row is
 * named "kbGuid:docGuid:userGuid"; an older one lacks the user, and goes to the first who opens its note.
 */
export class OfflineDocs {
  private readonly owner: string;

  constructor({ account }: UserServices) {
    this.owner = account.userGuid;
  }

  create({ kbGuid, docGuid }: NoteKey, data?: DocData): Promise<void> {
    return window.Brindle.newOfflineDoc(kbGuid, docGuid, data, this.owner);
  }

  read({ kbGuid, docGuid }: NoteKey): Promise<DocData | undefined> {
    return window.Brindle.getOfflineDocData(kbGuid, docGuid, this.owner);
  }

  /** Merges the copy with the service. Like `upload`, it gives false when the time runs out. */
  download(serverUrl: string, { kbGuid, docGuid }: NoteKey, timeoutMs?: number): Promise<boolean> {
    return window.Brindle.syncOfflineDoc(serverUrl, kbGuid, docGuid, false, timeoutMs, undefined, this.owner);
  }

  /** Done when the service has confirmed every edit. */
  upload(serverUrl: string, { kbGuid, docGuid }: NoteKey, timeoutMs?: number): Promise<boolean> {
    return window.Brindle.syncOfflineDoc(serverUrl, kbGuid, docGuid, true, timeoutMs, undefined, this.owner);
  }

  /** "kbGuid:docGuid" of each note with edits that the service has not confirmed. */
  async readUnconfirmedIds(): Promise<string[]> {
    const db = openEditorDb();
    try {
      const ids = (await db.table("ops").orderBy("id").uniqueKeys()).filter((id) => typeof id === "string");
      return ids.flatMap((id) => {
        const [kbGuid, docGuid, owner = this.owner] = id.split(":");
        return owner === this.owner ? `${kbGuid}:${docGuid}` : [];
      });
    } finally {
      db.close();
    }
  }

  /** The rows of those notes that have one, one at a time. */
  async *readRows(kbGuid: string, docGuids: readonly string[]): AsyncGenerator<[docGuid: string, row: OfflineRow]> {
    const db = openEditorDb();
    try {
      for (const docGuid of docGuids) {
        const ids = [`${kbGuid}:${docGuid}:${this.owner}`, `${kbGuid}:${docGuid}`];
        const [own, unowned] = await db.table<OfflineRow, string>("docs").bulkGet(ids);
        const row = own ?? unowned;
        if (row) yield [docGuid, row];
      }
    } finally {
      db.close();
    }
  }
}
