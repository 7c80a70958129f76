import { AttachmentRepository } from "../attachment/AttachmentRepository.ts";
import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import { constants, isBaseId } from "../core/constants.ts";
import { DocRepository } from "../doc/DocRepository.ts";
import { DocParamRepository } from "../param/DocParamRepository.ts";
import { TagRepository } from "../tag/TagRepository.ts";
import type { VersionRange } from "./KbVersionEntity.ts";

function isLost(version: number, { after, before }: VersionRange): boolean {
  return version > after && version < before;
}

/**
 * What this device knows of a knowledge base and the server does not, because it was put back to an older state. It
 * goes up again, unless somebody has changed it there since. A text goes up then, too, put together with theirs.
 */
export class UnknownRecords extends BaseInjectClass {
  private readonly docs = this.container.get(DocRepository);
  private readonly attachments = this.container.get(AttachmentRepository);
  private readonly tags = this.container.get(TagRepository);
  private readonly params = this.container.get(DocParamRepository);

  /** Call before the server's records are read again: what we can't send gives way to them, though they are older. */
  async release(kbGuid: string, range: VersionRange): Promise<void> {
    await this.change(kbGuid, range, (record, isSendable) => {
      if (!isSendable) record.version = 0;
    });
    await this.forgetBases(kbGuid, range);
    await this.addTexts(kbGuid, range);
  }

  /** Call after that. The next upload sends what this marks as changed. */
  claim(kbGuid: string, range: VersionRange): Promise<void> {
    return this.change(kbGuid, range, (record, isSendable, changed) => {
      if (isSendable) record.status = changed;
    });
  }

  /** Others write on in older texts. What those lack of the ones from which our unsent texts were made, nobody has deleted. */
  private async forgetBases(kbGuid: string, range: VersionRange): Promise<void> {
    const { dataRepository } = this.container.get("data.service");
    const unsent = await this.docs.query({ kbGuid, status: "localDataModified" });
    const rows = await dataRepository.rows.queryNotes(unsent.filter(({ version }) => isLost(version, range)));
    await dataRepository.change([], (drop) => drop(rows.filter(({ dataId }) => isBaseId(dataId))));
  }

  /**
   * With a record that was only renamed or moved, here or elsewhere, the server's older text would come back and replace ours.
   * With a newer one, ours is put together: it may have been made from the older one.
   */
  private async addTexts(kbGuid: string, range: VersionRange): Promise<void> {
    const { rows } = this.container.get("data.service").dataRepository;
    const notes = await this.docs.query({ kbGuid });
    const stored = await rows.queryNotes(notes.filter(({ version }) => isLost(version, range)));
    const texts = stored.filter(({ dataId }) => dataId === constants.IndexHtml || dataId === constants.IndexQmz);
    await this.docs.modifyMany(texts, (doc) => {
      doc.restoredVersion = doc.version;
      doc.hasServerText = undefined;
      // Somebody may have written in it meanwhile.
      if (doc.status === "localDataModified") return;
      doc.basedOn = [];
      if (doc.status === "localInfoModified") doc.status = "localDataModified";
    });
  }

  private change(
    kbGuid: string,
    range: VersionRange,
    change: (record: { version: number; status: string }, isSendable: boolean, changed: string) => void,
  ): Promise<void> {
    // What was sent and has not come back yet has no version.
    const isUnknown = ({ version, status }: { version: number; status: string }) =>
      (version <= 0 || isLost(version, range)) && !status.startsWith("local");
    const action = async () => {
      const notes = await this.docs.query({ kbGuid });
      const editable = new Set<string>();
      for (const doc of notes) if (doc.canEdit(this.kb, this.account)) editable.add(doc.docGuid);

      const docs = notes.filter(isUnknown);
      for (const doc of docs) {
        // The body of a co-edited note is the editing service's. Of others it may never have been fetched.
        const canSend = editable.has(doc.docGuid) && (doc.isCollaboration || doc.normal);
        change(doc, canSend, doc.isCollaboration ? "localInfoModified" : "localDataModified");
      }
      const attachments = (await this.attachments.queryNotes(notes)).filter(isUnknown);
      for (const record of attachments)
        change(record, editable.has(record.docGuid) && record.normal, "localDataModified");
      const params = (await this.params.queryNotes(notes)).filter(isUnknown);
      for (const record of params) change(record, editable.has(record.docGuid), "localDataModified");
      const tags = (await this.tags.query({ kbGuid })).filter(isUnknown);
      for (const record of tags) change(record, this.kb.isSuper, "localDataModified");

      await this.docs.putDirect(docs);
      await this.attachments.putDirect(attachments);
      await this.params.putDirect(params);
      await this.tags.putDirect(tags);
    };
    const database = this.container.get("common.repository");
    return database.executeInTransaction("rw", action, "docs", "attachments", "docParams", "tags");
  }
}
