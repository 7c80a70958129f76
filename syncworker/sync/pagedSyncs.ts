// The kinds of a knowledge base's objects that travel one by one. Each uploads first, so that nothing that comes down
// meets an older change made here, and then downloads in pages.
import {
  BaseInjectClass,
  type Cursor,
  type KbVersionEntity,
  type MessageData,
  WorkerMessageClient,
} from "../../sdk/index.ts";
import { DocRelays } from "../editor/DocRelays.ts";
import { followCursor, type VersionedKind } from "./followCursor.ts";
import type { SyncRun } from "./SyncRun.ts";

const DELETIONS_PER_UPLOAD = 100;

abstract class PagedSync extends BaseInjectClass {
  protected abstract readonly cursor: Cursor;
  protected readonly relays = this.context.getGlobalContainer().get(DocRelays);

  async sync(kbGuid: string, local: KbVersionEntity, server: KbVersionEntity, run: SyncRun): Promise<void> {
    await run.send(() => this.upload(kbGuid));
    if (server[this.cursor] > local[this.cursor] || run.serverMoved) await this.downloadPages(kbGuid, local, server);
  }

  private async downloadPages(kbGuid: string, local: KbVersionEntity, server: KbVersionEntity): Promise<void> {
    const versions = this.container.get("kb.version.service");
    await followCursor(local[this.cursor], server[this.cursor], {
      downloadPage: (version, count) => this.download(kbGuid, version, count),
      storeCursor: (version) => versions.updateKbVersion(kbGuid, { [this.cursor]: version }),
    });
  }

  /** Hands the pages an upload's notice of an object that it had to skip. */
  protected readonly forward = (notice: { action: string; receiver: string; message: MessageData }): Promise<void> =>
    this.userContainer.get(WorkerMessageClient).send2renderer(notice.action, notice.receiver, notice.message);

  /** @returns True when it may have changed more on the server than what was sent. */
  protected abstract upload(kbGuid: string): Promise<boolean | void>;
  protected abstract download(kbGuid: string, version: number, count: number): Page;
}

type Page = ReturnType<VersionedKind["downloadPage"]>;

export class DeletedSync extends PagedSync {
  protected readonly cursor = "deletedVersion";
  private readonly deleted = this.container.get("deleted.service");

  /** With a note the server also deletes the attachments that came here after the note had gone. */
  protected upload(): Promise<boolean> {
    const { deleteDoc: onDocDeleted, syncEditorDoc, sendFiles } = this.relays;
    const relays = { onDocDeleted, syncEditorDoc, sendFiles, send: this.forward };
    return this.deleted.uploadDeleted(DELETIONS_PER_UPLOAD, relays);
  }

  protected download(kbGuid: string, version: number, count: number): Page {
    return this.deleted.downloadDeleted(kbGuid, version, count, this.relays.deleteDoc);
  }
}

export class TagSync extends PagedSync {
  protected readonly cursor = "tagVersion";
  private readonly tags = this.container.get("tag.service");

  protected upload(kbGuid: string): Promise<void> {
    return this.tags.uploadTags(kbGuid, this.forward);
  }

  protected download(kbGuid: string, version: number, count: number): Page {
    return this.tags.downloadTags(kbGuid, version, count);
  }
}

export class DocumentSync extends PagedSync {
  protected readonly cursor = "docVersion";
  private readonly docs = this.container.get("doc.service");

  protected upload(kbGuid: string): Promise<boolean> {
    return this.docs.uploadDocuments(kbGuid, this.forward, this.relays.syncNormalDoc, this.relays.syncEditorDoc);
  }

  protected download(kbGuid: string, version: number, count: number): Page {
    return this.docs.downloadDocuments(kbGuid, version, count, this.relays.syncNormalDoc);
  }
}

export class AttachmentSync extends PagedSync {
  protected readonly cursor = "attVersion";
  private readonly attachments = this.container.get("attachment.service");

  protected upload(kbGuid: string): Promise<boolean> {
    return this.attachments.uploadAttachments(kbGuid, this.forward);
  }

  protected download(kbGuid: string, version: number, count: number): Page {
    return this.attachments.downloadAttachments(kbGuid, version, count);
  }
}

export class DocParamSync extends PagedSync {
  protected readonly cursor = "paramVersion";
  private readonly params = this.container.get("doc.param.service");

  protected upload(kbGuid: string): Promise<void> {
    return this.params.uploadDocParams(kbGuid, this.forward);
  }

  /** The service also writes each page into the `params` of its notes, in the same transaction. */
  protected download(kbGuid: string, version: number, count: number): Page {
    return this.params.downloadDocParams(kbGuid, version, count);
  }
}
