import { compact, partition, uniq, uniqBy } from "es-toolkit";
import { AttachmentEntity } from "../attachment/AttachmentEntity.ts";
import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import type { Container } from "../core/Container.ts";
import { DocEntity } from "../doc/DocEntity.ts";
import { hasUnsentBody } from "../doc/DocRemover.ts";
import { DocRepository } from "../doc/DocRepository.ts";
import { RefusedUploads } from "../doc/RefusedUploads.ts";
import type { SendNotice, SyncEditorDoc } from "../doc/syncCallbacks.ts";
import { uploadEach, uploadTogether } from "../doc/uploadEach.ts";
import type { DeletedEntity, DeletedType } from "./DeletedEntity.ts";
import { DeletedRepository } from "./DeletedRepository.ts";
import { DeletedServer } from "./DeletedServer.ts";

/** Told of each note whose deletion was sent to the server or came from it. */
export type OnDocDeleted = (kbGuid: string, docGuid: string) => unknown;

export interface DeletionRelays {
  onDocDeleted: OnDocDeleted;
  send: SendNotice;
  syncEditorDoc: SyncEditorDoc;
  sendFiles(kbGuid: string, docGuid: string): Promise<void>;
}

/** The deleted records of one type. */
function readContents<Deleted>(
  entries: (DeletedEntity | undefined)[],
  wanted: DeletedType,
  read: (plain: unknown) => Deleted,
): Deleted[] {
  return entries.flatMap((entry) => (entry?.type === wanted ? read(JSON.parse(entry.content)) : []));
}

const notesOf = (entries: (DeletedEntity | undefined)[]) =>
  readContents(entries, "document", (plain) => DocEntity.fromPlain(plain));
const filesOf = (entries: DeletedEntity[]) =>
  readContents(entries, "attachment", (plain) => AttachmentEntity.fromPlain(plain));

const noteGuid = ({ docGuid }: DocEntity) => docGuid;
const fileGuid = ({ attGuid }: AttachmentEntity) => attGuid;

/**
 * Sends the log of deletions once. What the server lacks of a deleted object goes up first, so that the trash will hold it,
 * and the deletion waits until that has succeeded or can't any more. No entry holds up the others.
 */
export class DeletedUpload extends BaseInjectClass {
  private readonly log = this.container.get(DeletedRepository);
  private readonly server = this.container.get(DeletedServer);
  private readonly docs = this.container.get("doc.service");
  private readonly attachments = this.container.get("attachment.service");
  /** What can't go up now: entries of the log, and notes whose files these are. */
  private readonly waiting = new Set<string>();
  private sentNote = false;
  private failure: unknown;

  constructor(
    container: Container,
    private readonly relays: DeletionRelays,
  ) {
    super(container);
  }

  /** @returns Whether it sent any note, or the deletion of one. */
  async run(batchSize: number): Promise<boolean> {
    let limit: number;
    let logged: DeletedEntity[];
    do {
      limit = this.waiting.size + batchSize;
      logged = await this.log.query(this.kbGuid, limit);
      const batch = await this.withoutStranded(logged.filter(({ deletedGuid }) => !this.waiting.has(deletedGuid)));
      await this.sendContents(batch);
      await this.sendDeletions(batch.filter(({ deletedGuid }) => !this.waiting.has(deletedGuid)));
    } while (logged.length === limit);
    if (this.failure) throw this.failure;
    return this.sentNote;
  }

  /** The server would take neither the text nor the deletion of some. `StrandedNotes` sees to the text. */
  private async withoutStranded(entries: DeletedEntity[]): Promise<DeletedEntity[]> {
    const stranded = notesOf(entries).filter((note) => hasUnsentBody(note) && !note.canEdit(this.kb, this.account));
    for (const note of stranded) await this.docs.undoDeletion(note);
    return entries.filter(({ deletedGuid }) => !stranded.some(({ docGuid }) => docGuid === deletedGuid));
  }

  private async sendContents(batch: DeletedEntity[]): Promise<void> {
    const { kbGuid } = this;
    const { send, syncEditorDoc, sendFiles } = this.relays;
    const files = filesOf(batch).filter(({ localModified }) => localModified);
    // The server takes no file for a note that it has never seen. That may be in a later batch, or not deleted at all.
    const owners = uniq(files.map(({ docGuid }) => docGuid)).map((docGuid): [string, string] => [kbGuid, docGuid]);
    const deleted = [...notesOf(batch), ...notesOf(await this.log.getMany(owners))];
    await this.sendEach(uniqBy(deleted, noteGuid), noteGuid, async (note) => {
      await this.docs.uploadDeletedDocument(note, send, syncEditorDoc);
      // Nobody adds a file to a note that is in the trash.
      if (note.isCollaboration) await sendFiles(kbGuid, note.docGuid);
    });
    const kept = compact(await this.container.get(DocRepository).getMany(owners));
    const isNew = (note: DocEntity) => note.isNew;
    await this.sendEach(kept.filter(isNew), noteGuid, async (note) => {
      await this.docs.uploadDocument(note, send, syncEditorDoc);
      this.sentNote = true;
    });
    const [late, ready] = partition(files, ({ docGuid }) => this.waiting.has(docGuid));
    for (const { attGuid } of late) this.waiting.add(attGuid);
    await this.sendEach(ready, fileGuid, (file) => this.attachments.uploadAttachment(file, send, true));
  }

  private async sendEach<Item>(items: Item[], guidOf: (item: Item) => string, upload: (item: Item) => Promise<void>) {
    for (const item of items) this.waiting.add(guidOf(item));
    const uploadOne = async (item: Item) => {
      await upload(item);
      this.waiting.delete(guidOf(item));
    };
    await uploadEach(items, 1, uploadOne).catch((error: unknown) => (this.failure ??= error));
  }

  private async sendDeletions(entries: DeletedEntity[]): Promise<void> {
    const upload = async (part: DeletedEntity[]) => {
      await this.server.uploadDeleted(this.kbGuid, part);
      for (const note of notesOf(part)) if (hasUnsentBody(note)) await this.docs.forgetBody(note);
      for (const file of filesOf(part)) if (file.hasUnsentFile) await this.attachments.forgetFile(file);
      for (const { type, deletedGuid } of part) {
        await this.log.delete(this.kbGuid, deletedGuid);
        if (type !== "document") continue;
        await this.relays.onDocDeleted(this.kbGuid, deletedGuid);
        this.sentNote = true;
      }
    };
    await uploadTogether(entries, upload, async (entry, error) => {
      this.waiting.add(entry.deletedGuid);
      const { docGuid, title, name = "" } = JSON.parse(entry.content) as Partial<DocEntity & AttachmentEntity>;
      const note = { kbGuid: this.kbGuid, docGuid };
      const refused = { kind: "deleted", note, guid: entry.deletedGuid, title: title ?? name } as const;
      await this.container.get(RefusedUploads).skip(error, refused, this.relays.send);
    });
  }
}
