import { Dexie } from "dexie";
import { readDistinctKeys } from "../../../base/index.ts";
import type { EditorAuth, SetAsideDoc } from "../../../brindle/index.ts";
import type { DocData } from "../../../commons/index.ts";
import { type DocEntity, OrvSdkError, type UserServices } from "../../../sdk/index.ts";

type NoteKey = Pick<DocEntity, "kbGuid" | "docGuid">;

export interface OfflineRow {
  ver: number;
  syncVer: number;
  data: DocData | ArrayBuffer | Uint8Array;
  /** Where a text comes from that waits for a note of its own. */
  setAside?: object;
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

  constructor(private readonly user: UserServices) {
    this.owner = user.account.userGuid;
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

  /** Done when the service has confirmed every edit, or its refusal has set them aside. */
  upload(serverUrl: string, note: NoteKey, timeoutMs?: number): Promise<boolean> {
    const { kbGuid, docGuid } = note;
    const reAuth = async () => {
      try {
        return await this.authenticate(note);
      } catch (err) {
        throw OrvSdkError.isRefusal(err) ? new window.Brindle.AccessDeniedError() : err;
      }
    };
    return window.Brindle.syncOfflineDoc(serverUrl, kbGuid, docGuid, true, timeoutMs, reAuth, this.owner);
  }

  /** Text that its note won't take, and that has no note yet. */
  readSetAside(): Promise<SetAsideDoc[]> {
    return window.Brindle.getSetAsideDocs(this.owner);
  }

  /** Makes it the first document of `note`, which has the text's guid. */
  releaseSetAside(text: SetAsideDoc, { kbGuid }: NoteKey, data: DocData): Promise<void> {
    return window.Brindle.releaseSetAsideDoc(text, kbGuid, data, this.owner);
  }

  /**
   * For a note that can't be reached any more: sets aside what was never sent, and removes its copy. Not while a page has
   * it open.
   */
  giveUp({ kbGuid, docGuid }: NoteKey): Promise<void> {
    return window.Brindle.giveUpOfflineDoc(kbGuid, docGuid, this.owner);
  }

  /**
   * "kbGuid:docGuid" of each note with edits that the service has not confirmed. Text that was set aside has no note yet.
   * Both are read in one step: such a text is stored and gets its note at any time, and must not be taken for a lost note.
   */
  async readUnconfirmedIds(): Promise<string[]> {
    const db = openEditorDb();
    try {
      const ids = await db.transaction("r", ["docs", "ops"], async () => {
        const unconfirmed = await readDistinctKeys(db.table("ops"), "id");
        const rows: (OfflineRow | undefined)[] = await db.table("docs").bulkGet(unconfirmed);
        return unconfirmed.filter((_id, index) => rows[index]?.setAside === undefined);
      });
      return ids.flatMap((id) => {
        const [kbGuid, docGuid, owner = this.owner] = id.split(":");
        return owner === this.owner ? `${kbGuid}:${docGuid}` : [];
      });
    } finally {
      db.close();
    }
  }

  /** @throws OrvSdkError A refusal when the user may not even read the note. */
  async authenticate({ kbGuid, docGuid }: NoteKey): Promise<EditorAuth> {
    const kb = await this.user.kbApi.getKb(kbGuid);
    if (!kb) throw OrvSdkError.error(OrvSdkError.ServerCode.NotExistError, `no kb: ${kbGuid}`, "", true);
    const token = await this.user.getKbService(kb).docApi.getEditorToken(docGuid);
    const { userId, editorPermission: permission, editorToken, displayName, avatarUrl } = token;
    return { appId: kbGuid, docId: docGuid, userId, permission, token: editorToken, displayName, avatarUrl };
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
