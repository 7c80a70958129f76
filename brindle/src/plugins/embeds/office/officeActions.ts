// What a file's card and its toolbar do. The host has the first say in each.
import { isBlockLocked } from "../../../blocks/blockLock.ts";
import { getEditor } from "../../../editor/registry.ts";
import { toError } from "../../../interface/errors.ts";
import { download } from "../../../office-files/download.ts";
import { toFileData } from "../../../office-files/FileData.ts";

export type OfficeAction = (block: HTMLElement, event: Event) => unknown;

function read(block: HTMLElement) {
  const editor = getEditor(block);
  const data = editor.getEmbedBlockEmbedData(block);
  return { editor, callbacks: editor.callbacks, file: { ...data, ...toFileData(data) } };
}

function reportingFailure(action: (block: HTMLElement, event: Event) => Promise<unknown>): OfficeAction {
  return (block, event) => {
    const editor = getEditor(block);
    return action(block, event).catch((error: unknown) => editor.callbacks.onError?.(editor, toError(error)));
  };
}

export const saveFile: OfficeAction = (block, event) => {
  const { editor, callbacks, file } = read(block);
  if (editor.options.disableOfficeDownload) return;
  if (callbacks.onSaveOffice) callbacks.onSaveOffice(editor, block, file, event);
  else void download(editor, file.src, file.fileName);
};

export const editFile: OfficeAction = (block, event) => {
  const { editor, callbacks, file } = read(block);
  if (!isBlockLocked(block) && editor.isBlockWritable(block)) callbacks.onEditOffice?.(editor, block, file, event);
};

export const openFile = reportingFailure(async (block, event) => {
  const { editor, callbacks, file } = read(block);
  if (await callbacks.onPreviewOffice?.(editor, block, file, "open", event)) return;
  if (!(await callbacks.onOpenOffice?.(editor, block, file, event))) await editor.fullscreenPreviewFile(block);
});

export const previewFile = reportingFailure(async (block, event) => {
  const { editor, callbacks, file } = read(block);
  if (!(await callbacks.onPreviewOffice?.(editor, block, file, "preview", event)))
    await editor.fullscreenPreviewFile(block);
});

export const handleCardClick = reportingFailure(async (block, event) => {
  const { editor, callbacks, file } = read(block);
  if (isBlockLocked(block) || editor.isDragging() || callbacks.onFileCardClicked?.(editor, file.src, file)) return;
  if (await callbacks.onOpenOffice?.(editor, block, file, event)) return;
  if (editor.isPreviewEnabled(file.fileName)) await editor.fullscreenPreviewFile(block);
  else saveFile(block, event);
});
