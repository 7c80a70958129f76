// Blocks for pictures, sounds, films and files. A file's block shows at once, and gets its source when the upload ends.
import { type Disposer, isDrawableBlob, toErrorMessage } from "../../../../base/index.ts";
import { blocksInOrder, type EmbedData, genId, imageKey, isEmbedDocBlock } from "../../../../commons/index.ts";
import { notify } from "../../blocks/blockHooks.ts";
import { isEmbedBlock } from "../../blocks/blockKinds.ts";
import type { InsertBlockOptions } from "../../interface/editOptions.ts";
import { EMBED_TYPE, FilePreviewType, isReservedMediaSrc, ReservedMediaSrcType } from "../../interface/enums.ts";
import { InvalidParamError, toError } from "../../interface/errors.ts";
import { t } from "../../locale/i18n.ts";
import { browserHost } from "../../ot/PageHost.ts";
import { uploadRemoteImage } from "../../plugins/embeds/image/uploadRemoteImage.ts";
import { getFileExt } from "../../utils/file.ts";
import { readPictureSize } from "../../utils/readPictureSize.ts";
import type { Editor } from "../Editor.ts";
import { requireWritable } from "../permissions.ts";
import { amendBlocks } from "./amendBlocks.ts";
import { keepFile, releaseFile } from "./keptFiles.ts";
import { withOthers } from "./runningUploads.ts";
import { sendFile } from "./uploads.ts";

export interface InsertMediaOptions extends InsertBlockOptions {
  /** Where the file came from, such as "clipboard". It comes back with the notice of a failed upload. */
  operator?: string;
}

/** May add fields to the data before it is stored. */
type CompletionHook = (data: EmbedData) => void;

interface Upload {
  uploadId: string;
  file: File;
  embedType: string;
  fileFields: EmbedData;
  operator?: string;
  onUploaded?: CompletionHook;
}

/** The host has heard of these from the upload itself. */
const REPORTED_CODES = new Set(["UploadResource", "EmptyFile"]);

export function isPreviewEnabled(editor: Editor, fileName: string): boolean {
  return editor.options.previewFiles?.includes(getFileExt(fileName).toLowerCase()) ?? false;
}

export function describeFile(editor: Editor, { name, size, type }: File): EmbedData {
  const previewType = (isPreviewEnabled(editor, name) && editor.options.officeType) || FilePreviewType.CARD;
  return { fileName: name, fileSize: size, fileType: type, previewType };
}

/** Of a placeholder that waits for its file. */
export function getUploadId({ src, uploadId }: EmbedData): string | undefined {
  return typeof uploadId === "string" && isReservedMediaSrc(src) ? uploadId : undefined;
}

/** Among all pages of the device. */
export function lockUpload(uploadId: string): Promise<Disposer> {
  return browserHost.locks.acquire(`orv-editor-upload:${uploadId}`);
}

/** A source given as text is not uploaded. Null when the host refuses the file. */
export function insertMediaFile(
  editor: Editor,
  container: HTMLElement | null,
  source: File | string,
  index: number,
  wantedType: string,
  { operator, ...options }: InsertMediaOptions = {},
  onUploaded?: CompletionHook,
): HTMLElement | null {
  requireWritable(editor);
  if (typeof source === "string") return editor.insertEmbed(container, index, wantedType, { src: source }, options);

  const embedType = editor.verifyUploadFile(source, wantedType);
  if (editor.callbacks.verifyUploadImage?.(source) === false) return null;
  const fileFields = describeFile(editor, source);
  const uploadId = genId();
  return editor.inUndoGroup(() => {
    const data = { src: ReservedMediaSrcType.Loading, ...fileFields, uploadId };
    const block = editor.insertEmbed(container, index, embedType, data, options);
    startUpload(editor, { uploadId, file: source, embedType, fileFields, operator, onUploaded });
    return block;
  });
}

/** For placeholders that are in the note already. */
export function startUpload(editor: Editor, job: Upload): void {
  const lock = lockUpload(job.uploadId);
  const run = async () => {
    // First of all, so that a picture that one has seen is there after any end of the page.
    await keepFile(editor, job.uploadId, job.file);
    await upload(editor, job);
  };
  void editor.runUpload(run).finally(async () => (await lock)());
}

/** One block after the other. A refused file leaves no gap and does not hold up the rest. */
export function insertMediaFiles(
  editor: Editor,
  container: HTMLElement,
  files: File[],
  index: number,
  embedType: string,
): void {
  let next = index;
  editor.inUndoGroup(() => {
    for (const file of files) {
      try {
        if (insertMediaFile(editor, container, file, next, embedType)) next++;
      } catch (error) {
        console.warn(`failed to insert a file: ${toErrorMessage(error)}`);
      }
    }
  });
}

/** By id: undo, a move or somebody else's edit may have built the block anew since the upload began. */
export function findEmbedBlock(editor: Editor, blockId: string): HTMLElement | null {
  const block = editor.isValid() ? editor.getBlockById(blockId) : null;
  return block && isEmbedBlock(block) ? block : null;
}

/** The blocks that wait for the file. Whoever moves or copies one meanwhile gives it another id. */
export function findWaiting(editor: Editor, uploadId: string): HTMLElement[] {
  if (!editor.isValid()) return [];
  return blocksInOrder(editor.data()).flatMap(({ block }) => {
    const isWaiting = isEmbedDocBlock(block) && getUploadId(block.embedData) === uploadId;
    return (isWaiting && findEmbedBlock(editor, block.id)) || [];
  });
}

/** Gives the blocks that wait for the file their source. */
export async function upload(editor: Editor, job: Upload): Promise<void> {
  let blocks: HTMLElement[] = [];
  const report = (notice: object) => {
    if (!blocks.some((block) => block.isConnected)) blocks = findWaiting(editor, job.uploadId);
    for (const block of blocks) notify(block, "progress", notice);
  };
  const isShowable = !job.file.type.includes("svg") || (await isDrawableBlob(job.file));
  const previewUrl = URL.createObjectURL(isShowable ? job.file : new Blob());
  try {
    const size = await readPictureSize(job.file);
    // Markdown has no placeholder with which a later start could go on. So nobody sees the picture before it is stored.
    const isMarkdown = editor.isMarkdownOnly();
    report({ ...(!isMarkdown && { previewUrl }), size, percentage: 0 });
    const sending = sendFile(editor, job.file, (error, percentage) => error || report({ percentage }));
    const src = await (isMarkdown ? withOthers(editor, sending) : sending);
    if (!editor.isValid()) return;
    const [first] = findWaiting(editor, job.uploadId);
    const { width } = first ? editor.getEmbedBlockEmbedData(first) : {};
    const data: EmbedData = { src, ...job.fileFields, ...(width !== undefined && { width }) };
    job.onUploaded?.(data);
    amendBlocks(editor, (block) =>
      isEmbedDocBlock(block) && block.embedData.uploadId === job.uploadId ? { ...block, embedData: data } : block,
    );
    // The host keeps a file only with a document that names it.
    if (editor.isLocal()) editor.onChange.flush();
  } catch (thrown) {
    const error = toError(thrown);
    console.warn(`failed to upload resource: ${error.message}`);
    if (!REPORTED_CODES.has(error.code ?? "")) {
      console.error(`unknown error occurred while insert image: ${error.message}`);
      editor.callbacks.onError?.(editor, error);
    }
    for (const block of findWaiting(editor, job.uploadId)) showFailure(editor, block, job);
  } finally {
    URL.revokeObjectURL(previewUrl);
    if (editor.isValid() && findWaiting(editor, job.uploadId).length === 0) releaseFile(editor, job.uploadId, job.file);
  }
}

function showFailure(editor: Editor, block: HTMLElement, { embedType, fileFields, operator }: Upload): void {
  const isPlayer = embedType === EMBED_TYPE.AUDIO || embedType === EMBED_TYPE.VIDEO;
  if (editor.isBlockWritable(block)) {
    if (!isPlayer && embedType !== EMBED_TYPE.IMAGE)
      return editor.deleteBlock(block, { fromUndo: true, localAction: true });
    const exportSpec = [{ type: "text", data: t("image.imageLoadError") }];
    const data = { ...(isPlayer && fileFields), src: ReservedMediaSrcType.Error, exportSpec };
    editor.updateEmbedData(block, data, { fromUndo: true });
  }
  notify(block, "resourceUploadError", { operator });
}

/** Title and link are kept for an uploaded file only. */
export function insertImage(
  editor: Editor,
  container: HTMLElement | null,
  source: File | string,
  index: number,
  options?: InsertMediaOptions,
  title?: string,
  link?: string,
): HTMLElement | null {
  requireWritable(editor);
  if (typeof source === "string" && source !== ReservedMediaSrcType.Empty) {
    const prefixes = ["http:", "https:", ...(editor.options.resourceProtocol ?? [])];
    if (!prefixes.some((prefix) => source.startsWith(prefix))) throw new InvalidParamError();
  }
  // The bar separates the pictures of a row.
  const single = typeof source === "string" ? source.replaceAll("|", "%7C") : source;
  const block = insertMediaFile(editor, container, single, index, EMBED_TYPE.IMAGE, options, (data) => {
    if (title) data[imageKey(data.src ?? "", "title")] = title;
    if (link) data[imageKey(data.src ?? "", "link")] = link;
  });
  if (typeof single === "string" && /^https?:/.test(single)) void uploadRemoteImage(editor, single);
  return block;
}

/** The insertion of one embed type. */
export function createMediaInsertion(embedType: string) {
  return (
    editor: Editor,
    container: HTMLElement | null,
    source: File | string,
    index: number,
    options?: InsertMediaOptions,
  ): HTMLElement | null => insertMediaFile(editor, container, source, index, embedType, options);
}
