import { AttachmentRepository } from "../attachment/AttachmentRepository.ts";
import type { DataRow, NoteKey } from "../data/DataEntity.ts";
import type { DropData } from "../data/DataRepository.ts";
import { DocComponent } from "./DocComponent.ts";
import type { DocEntity } from "./DocEntity.ts";

/** The tables, besides "data", that deleting a note changes. */
export const DOC_REMOVAL_TABLES = ["deleted", "docs", "attachments"] as const;

/** Whether the note has a text that only this device knows. That of a co-edited note lies with the editor. */
export function hasUnsentBody(doc: DocEntity): boolean {
  return doc.status === "localDataModified" && !doc.isCollaboration;
}

/** Takes notes out of the local store, with their data objects and attachments. */
export class DocRemover extends DocComponent {
  private readonly attachments = this.container.get(AttachmentRepository);

  deleteDoc(kbGuid: string, docGuid: string): Promise<void> {
    return this.data.change([...DOC_REMOVAL_TABLES], async (drop) =>
      this.deleteDocs([await this.docs.ensure(kbGuid, docGuid)], drop),
    );
  }

  /**
   * Deletes the notes and logs that for upload, inside the caller's transaction over `DOC_REMOVAL_TABLES`. A body that
   * was never sent stays until the trash has it, see `forgetBody`.
   */
  async deleteDocs(docs: DocEntity[], drop: DropData): Promise<void> {
    for (const doc of docs) this.checkEditable(doc);
    const log = this.container.get("deleted.service");
    await log.logDeleteAtt(await this.attachments.queryNotes(docs));
    await log.logDeleteDoc(docs);
    const unsent = new Map(docs.filter(hasUnsentBody).map((doc) => [doc.docGuid, doc]));
    await this.remove(docs, drop, (row) => {
      const doc = unsent.get(row.docGuid);
      // Of a protected note only the encrypted package.
      return doc !== undefined && (!doc.protected || row.dataId === this.bodyId(doc));
    });
  }

  /** For when the server has taken the note's deletion. */
  forgetBody(note: NoteKey): Promise<void> {
    return this.data.change([], async (drop) => drop(await this.data.rows.queryNotes([note])));
  }

  /**
   * For a deletion that the server reports: no right is checked and nothing is logged. A note whose text exists only
   * on this device stays, since no trash holds that text; its upload brings the note back for everybody.
   * @returns Whether the note is gone.
   */
  deleteDocWithoutSideEffect(kbGuid: string, docGuid: string): Promise<boolean> {
    return this.data.change(["docs", "attachments"], async (drop) => {
      const doc = await this.docs.get(kbGuid, docGuid);
      if (doc && hasUnsentBody(doc)) return false;
      // Without a record they are a body that waits for the note's deletion here to be sent.
      await this.remove([{ kbGuid, docGuid }], drop, () => doc === undefined);
      return true;
    });
  }

  private async remove(notes: NoteKey[], drop: DropData, stays = (_row: DataRow) => false): Promise<void> {
    await this.attachments.deleteOfNotes(notes);
    await drop((await this.data.rows.queryNotes(notes)).filter((row) => !stays(row)));
    await this.docs.bulkDelete(notes);
  }
}
