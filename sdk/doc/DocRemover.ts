import { AttachmentRepository } from "../attachment/AttachmentRepository.ts";
import type { NoteKey } from "../data/DataEntity.ts";
import type { DropData } from "../data/DataRepository.ts";
import { DocComponent } from "./DocComponent.ts";
import type { DocEntity } from "./DocEntity.ts";

/** The tables, besides "data", that deleting a note changes. */
export const DOC_REMOVAL_TABLES = ["deleted", "docs", "attachments"] as const;

/** Takes notes out of the local store, with their data objects and attachments. */
export class DocRemover extends DocComponent {
  private readonly attachments = this.container.get(AttachmentRepository);

  deleteDoc(kbGuid: string, docGuid: string): Promise<void> {
    return this.data.change([...DOC_REMOVAL_TABLES], async (drop) =>
      this.deleteDocs([await this.docs.ensure(kbGuid, docGuid)], drop),
    );
  }

  /** Deletes the notes and logs that for upload, inside the caller's transaction over `DOC_REMOVAL_TABLES`. */
  async deleteDocs(docs: DocEntity[], drop: DropData): Promise<void> {
    for (const doc of docs) this.checkEditable(doc);
    const log = this.container.get("deleted.service");
    await log.logDeleteAtt(await this.attachments.queryNotes(docs));
    await log.logDeleteDoc(docs);
    await this.remove(docs, drop);
  }

  /**
   * For a deletion that the server reports: no right is checked and nothing is logged. A note whose text exists only
   * on this device stays, since no trash holds that text; its upload brings the note back for everybody.
   * @returns Whether the note is gone.
   */
  deleteDocWithoutSideEffect(kbGuid: string, docGuid: string): Promise<boolean> {
    return this.data.change(["docs", "attachments"], async (drop) => {
      const doc = await this.docs.get(kbGuid, docGuid);
      if (doc?.status === "localDataModified" && !doc.isCollaboration) return false;
      await this.remove([{ kbGuid, docGuid }], drop);
      return true;
    });
  }

  private async remove(notes: NoteKey[], drop: DropData): Promise<void> {
    await this.attachments.deleteOfNotes(notes);
    await drop(await this.data.rows.queryNotes(notes));
    await this.docs.bulkDelete(notes);
  }
}
