import type { AttachmentEntity } from "../attachment/AttachmentEntity.ts";
import { AttachmentRepository } from "../attachment/AttachmentRepository.ts";
import { OrvSdkError } from "../core/OrvSdkError.ts";
import type { DataRow, NoteKey } from "../data/DataEntity.ts";
import type { DropData } from "../data/DataRepository.ts";
import { DeletedRepository } from "../deleted/DeletedRepository.ts";
import { DocComponent } from "./DocComponent.ts";
import type { DocEntity } from "./DocEntity.ts";

/** The tables, besides "data", that deleting a note changes. */
export const DOC_REMOVAL_TABLES = ["deleted", "docs", "attachments"] as const;

/** Whether the note has a text that only this device knows. That of a co-edited note lies with the editor. */
export function hasUnsentBody(doc: DocEntity): boolean {
  return doc.status === "localDataModified" && !doc.isCollaboration;
}

/** Whether the note was taken out of the folder here, and nobody knows it yet. */
function hasLeft({ changedFields, category }: DocEntity, folder: string): boolean {
  return Boolean(changedFields?.includes("category")) && !category.startsWith(folder);
}

/** Takes notes out of the local store, with their data objects and attachments. */
export class DocRemover extends DocComponent {
  private readonly attachments = this.container.get(AttachmentRepository);

  async deleteDoc(kbGuid: string, docGuid: string): Promise<void> {
    const { refusal } = await this.deleteAllowed([{ kbGuid, docGuid }]);
    if (refusal) throw refusal;
  }

  /** Deletes those of the notes that may go, all in one step. @returns These, and why the first of the others stays. */
  deleteAllowed(notes: NoteKey[]): Promise<{ deleted: DocEntity[]; refusal: OrvSdkError | undefined }> {
    return this.data.change([...DOC_REMOVAL_TABLES], async (drop) => {
      const deleted: DocEntity[] = [];
      let refusal: OrvSdkError | undefined;
      for (const doc of await this.docs.getMany(notes.map(({ kbGuid, docGuid }) => [kbGuid, docGuid]))) {
        if (doc?.canEdit(this.kb, this.account)) deleted.push(doc);
        else refusal ??= doc ? OrvSdkError.forbid("can not edit") : OrvSdkError.notFound("no local doc");
      }
      await this.deleteDocs(deleted, drop);
      return { deleted, refusal };
    });
  }

  /**
   * Deletes the notes and logs that for upload, inside the caller's transaction over `DOC_REMOVAL_TABLES`. Bodies and
   * attachments that were never sent stay until the trash has them.
   */
  async deleteDocs(docs: DocEntity[], drop: DropData, folder?: string): Promise<void> {
    for (const doc of docs) this.checkEditable(doc);
    const log = this.container.get("deleted.service");
    const attachments = await this.attachments.queryNotes(docs);
    await log.logDeleteAtt(attachments, folder);
    await log.logDeleteDoc(docs, folder);
    const unsent = new Map(docs.filter(hasUnsentBody).map((doc) => [doc.docGuid, doc]));
    await this.remove(docs, attachments, drop, (row) => {
      const doc = unsent.get(row.docGuid);
      // Of a protected note nothing readable.
      return doc !== undefined && (!doc.protected || row.dataType === "document");
    });
  }

  /** For a deletion that was not sent yet. */
  undoDeletion(doc: DocEntity): Promise<void> {
    return this.data.change(["docs", "deleted"], async () => {
      await this.docs.putDirect(doc);
      await this.container.get(DeletedRepository).delete(doc.kbGuid, doc.docGuid);
    });
  }

  /** For when the server has taken the note's deletion. Each attachment has a deletion of its own. */
  forgetBody(note: NoteKey): Promise<void> {
    return this.data.change([], async (drop) =>
      drop((await this.data.rows.queryNotes([note])).filter(({ dataType }) => dataType !== "attachment")),
    );
  }

  /**
   * For a deletion that the server reports: no right is checked and nothing is logged. A note whose text exists only
   * on this device stays, since no trash holds that text; its upload brings the note back for everybody. So does one that
   * was taken out of the folder here. Files that not even the trash has taken stay until they get another note, see
   * `StrandedNotes`.
   * @param folder With which the note was deleted.
   * @returns Whether the note is gone.
   */
  deleteDocWithoutSideEffect(kbGuid: string, docGuid: string, folder = ""): Promise<boolean> {
    return this.data.change(["docs", "attachments"], async (drop) => {
      const doc = await this.docs.get(kbGuid, docGuid);
      if (doc && (hasUnsentBody(doc) || hasLeft(doc, folder))) return false;
      const note = { kbGuid, docGuid };
      const sent = (await this.attachments.queryNotes([note])).filter(({ hasUnsentFile }) => !hasUnsentFile);
      // Without a record they are a body that waits for the note's deletion here to be sent.
      await this.remove([note], sent, drop, () => doc === undefined);
      return true;
    });
  }

  /** Of the attachments' files only those that were never sent stay. */
  private async remove(
    notes: NoteKey[],
    attachments: AttachmentEntity[],
    drop: DropData,
    stays: (row: DataRow) => boolean,
  ): Promise<void> {
    const sentFiles = new Set(attachments.flatMap(({ attGuid, hasUnsentFile }) => (hasUnsentFile ? [] : attGuid)));
    const goes = (row: DataRow) => (row.dataType === "attachment" ? sentFiles.has(row.dataId) : !stays(row));
    await drop((await this.data.rows.queryNotes(notes)).filter(goes));
    await this.attachments.bulkDelete(attachments);
    await this.docs.bulkDelete(notes);
  }
}
