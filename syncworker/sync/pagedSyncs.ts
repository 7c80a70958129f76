// The kinds of a knowledge base's objects that travel one by one. Each uploads first, so that nothing that comes down
// meets an older change made here, and then downloads in pages.
import {
  BaseInjectClass,
  type Cursor,
  type KbVersionEntity,
  type MessageData,
  OrvSdkError,
  WorkerMessageClient,
} from "../../sdk/index.ts";
import { DocRelays } from "../editor/DocRelays.ts";
import { followCursor, type VersionedKind } from "./followCursor.ts";

const DELETIONS_PER_UPLOAD = 100;

/** What the steps of one sync of a knowledge base tell the steps after them. */
export interface KbRun {
  /**
   * The server's versions, read before the sync, no longer say whether there is something to download. A record that
   * goes up alone is joined with a body that this device may have passed over, and a note that goes up after its
   * deletion brings its attachments and parameters back from the trash.
   */
  serverMoved: boolean;
  /** Why a note or a file can't be sent. The sync fails with that when all else is done. */
  failure?: OrvSdkError;
}

abstract class PagedSync extends BaseInjectClass {
  protected abstract readonly cursor: Cursor;
  /** Whether the later steps rely on what this one sends. */
  protected readonly isNeeded: boolean = true;
  protected readonly relays = this.context.getGlobalContainer().get(DocRelays);

  async sync(kbGuid: string, local: KbVersionEntity, server: KbVersionEntity, run: KbRun): Promise<void> {
    let failure: OrvSdkError | undefined;
    try {
      if (await this.upload(kbGuid)) run.serverMoved = true;
    } catch (error) {
      // What others wrote must not wait for an object that can't be sent, whatever the reason.
      if (OrvSdkError.isNetworkError(error) || OrvSdkError.isAccountNotMatchError(error)) throw error;
      failure = OrvSdkError.from(error);
      // Others may have gone up.
      run.serverMoved = true;
    }
    if (server[this.cursor] > local[this.cursor] || run.serverMoved) await this.downloadPages(kbGuid, local, server);
    if (failure && this.isNeeded) throw failure;
    run.failure ??= failure;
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
  protected upload(kbGuid: string): Promise<boolean> {
    return this.deleted.uploadDeleted(kbGuid, DELETIONS_PER_UPLOAD, this.relays.deleteDoc, this.forward, this.relays);
  }

  protected download(kbGuid: string, version: number, count: number): Page {
    return this.deleted.downloadDeleted(kbGuid, version, count, this.relays.deleteDoc);
  }
}

export class TagSync extends PagedSync {
  protected readonly cursor = "tagVersion";
  private readonly tags = this.container.get("tag.service");

  protected upload(kbGuid: string): Promise<void> {
    return this.tags.uploadTags(kbGuid);
  }

  protected download(kbGuid: string, version: number, count: number): Page {
    return this.tags.downloadTags(kbGuid, version, count);
  }
}

export class DocumentSync extends PagedSync {
  protected readonly cursor = "docVersion";
  protected override readonly isNeeded = false;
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
  protected override readonly isNeeded = false;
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
    return this.params.uploadDocParams(kbGuid);
  }

  /** The service also writes each page into the `params` of its notes, in the same transaction. */
  protected download(kbGuid: string, version: number, count: number): Page {
    return this.params.downloadDocParams(kbGuid, version, count);
  }
}
