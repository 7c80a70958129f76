import { makeAutoObservable, observableRef, runInAction } from "mobx";
import { numberFileName } from "../../../base/index.ts";
import type { AttachmentEntity, KbServices } from "../../../sdk/index.ts";
import { editFileOutside, previewFile } from "../../editorext/files/fileRequests.ts";
import { getAvailablePreviewFiles } from "../../editorext/files/previewAddresses.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { formatText } from "../../texts/intl.ts";
import { toast } from "../../uikit/notices/toast.ts";
import { extensionOf } from "./fileKinds.ts";

/** What the shell reports of a file that it saves, besides the percentages. */
export const SaveProcess = { done: -1, failed: -2, cancelled: -3 } as const;

const PROGRESS_CALLBACK = "onSaveFileProcess";

export function isPreviewable(name: string): boolean {
  return getAvailablePreviewFiles().includes(extensionOf(name).toLowerCase());
}

/** The attachments of one note, with what is going on with each. */
export class NoteAttachments {
  /** Nothing until it is read. */
  list: readonly AttachmentEntity[] | undefined = undefined;
  /** By guid: "loading" while the bytes are read, then the progress of saving them. */
  readonly process = new Map<string, number | "loading">();

  constructor(
    private readonly store: AppStore,
    private readonly kb: KbServices,
    private readonly docGuid: string,
  ) {
    makeAutoObservable<this, "store" | "kb">(this, { store: false, kb: false, list: observableRef });
  }

  async read(): Promise<void> {
    const list = await this.kb.attachmentApi.getDocAttachments(this.docGuid);
    runInAction(() => (this.list = list));
  }

  /** Adds the file or, with a guid, puts it in that attachment's place. */
  async save(file: File, attGuid?: string): Promise<void> {
    await this.kb.attachmentApi.saveAttachment({ docGuid: this.docGuid, attGuid }, file);
    await this.changed();
  }

  async remove(attachments: readonly AttachmentEntity[]): Promise<void> {
    try {
      await Promise.all(attachments.map((attachment) => this.kb.attachmentApi.deleteAttachment(attachment)));
    } finally {
      this.kb.sync();
      await this.changed();
    }
  }

  bytesOf({ attGuid }: AttachmentEntity): Promise<Uint8Array> {
    return this.loading(
      attGuid,
      async () => (await this.kb.attachmentApi.getAttachmentData(this.docGuid, attGuid)).data,
    );
  }

  async download(attachment: AttachmentEntity): Promise<void> {
    const bytes = await this.bytesOf(attachment);
    const report = (_docGuid: string, attGuid: string, process: number) => this.setProcess(attGuid, process);
    Object.assign(window, { [PROGRESS_CALLBACK]: report });
    window.orvApp.windowManager.saveFile(attachment.name, bytes, this.docGuid, attachment.attGuid, PROGRESS_CALLBACK);
  }

  /** Over the window or, where the product can't show the file or isn't to, in the system's program. */
  async preview(attachment: AttachmentEntity): Promise<void> {
    const { name, dataSize } = attachment;
    const bytes = await this.bytesOf(attachment);
    const isShownHere = isPreviewable(name) && (await this.store.requireSettings().getBool("previewFiles", true));
    if (isShownHere) previewFile(URL.createObjectURL(new Blob([new Uint8Array(bytes)])), name, dataSize);
    else await window.orvApp.utils.shell.openFile(bytes, extensionOf(name), name);
  }

  /** The edit goes on when the panel closes. If somebody else replaces or deletes the file meanwhile, both versions stay. */
  async editOutside({ attGuid }: AttachmentEntity): Promise<void> {
    const { attachmentApi } = this.kb;
    let editedMd5 = "";
    const read = () =>
      this.loading(attGuid, async () => {
        await attachmentApi.refreshDocAttachments(this.docGuid);
        const attachment = await attachmentApi.getAttachment(this.docGuid, attGuid);
        editedMd5 = attachment.dataMd5;
        const { name } = attachment;
        return { bytes: await this.bytesOf(attachment), ext: extensionOf(name), fileName: name };
      });
    const takeBack = async (file: File) => {
      await attachmentApi.refreshDocAttachments(this.docGuid);
      const stored = await attachmentApi.getDocAttachments(this.docGuid);
      // The sync may have made a file of its own of it.
      const edited = stored.find(({ dataMd5 }) => dataMd5 === editedMd5);
      if (edited) return this.save(file, edited.attGuid);
      const theirs = stored.find((each) => each.attGuid === attGuid);
      if (!theirs) return this.save(file);
      const names = stored.map(({ name }) => name);
      await this.save(new File([file], numberFileName(file.name, names)));
      void toast.warn(formatText("AttachmentModal.keptBoth", { name: theirs.name }));
    };
    await editFileOutside(attGuid, read, takeBack);
  }

  private async loading<Result>(attGuid: string, read: () => Promise<Result>): Promise<Result> {
    this.setProcess(attGuid, "loading");
    try {
      return await read();
    } finally {
      this.setProcess(attGuid, SaveProcess.cancelled);
    }
  }

  private setProcess(attGuid: string, process: number | "loading"): void {
    if (process === SaveProcess.cancelled) this.process.delete(attGuid);
    else this.process.set(attGuid, process);
  }

  private async changed(): Promise<void> {
    for (const [attGuid, process] of this.process) {
      if (process === SaveProcess.done || process === SaveProcess.failed) this.process.delete(attGuid);
    }
    await this.read();
    this.store.noteList.updateNote(await this.kb.docApi.getDoc(this.docGuid, "local"));
  }
}
