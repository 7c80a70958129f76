import { extractFileExtWithoutDot, isUndrawnPicture } from "../../../../base/index.ts";
import { assert } from "../../../../commons/index.ts";
import { AccessDeniedError, errorWithCode } from "../../interface/errors.ts";
import { toUploadError, type UploadOptions, type UploadProgress } from "../../ot/service/uploads.ts";
import type { Editor } from "../Editor.ts";
import type { MediaKind } from "../EditorOptions.ts";
import { reportToHost } from "../reportToHost.ts";

const OFFICE_EXTENSIONS = ".xlsx,.xls,.doc,.docx,.ppt,.pptx,.pdf";

function isMediaKind(embedType: string): embedType is MediaKind {
  return ["image", "video", "audio", "office"].includes(embedType);
}

/** The accept list for a file picker. */
export function getAccepts({ options }: Editor, embedType: string): string {
  if (!isMediaKind(embedType)) return "*";
  const extensions = options.allowedMedias?.[embedType];
  if (extensions) return extensions.map((extension) => `.${extension}`).join(",");
  if (embedType !== "office") return `${embedType}/*`;
  return options.acceptAllOfficeFiles ? "*" : OFFICE_EXTENSIONS;
}

function requireContent(editor: Editor, file: File): void {
  if (file.size === 0)
    throw reportToHost(editor, errorWithCode("Failed to upload resource: file is empty", "EmptyFile"));
}

/** Gives the embed type that is to show the file. A refusal goes to the host's `onError` and is thrown. */
export function verifyUploadFile(editor: Editor, file: File, wantedType: string): string {
  requireContent(editor, file);
  const embedType = wantedType === "image" && isUndrawnPicture(file.name, file.type) ? "office" : wantedType;
  const { maxSize, allowedFiles, allowedMedias, unknownMediaToOffice } = editor.options;
  const limit = maxSize?.[isMediaKind(embedType) ? embedType : "all"];
  if (limit && file.size > limit)
    throw reportToHost(editor, errorWithCode("media is too large", `MaxMediaSize-${embedType}`));

  const extension = extractFileExtWithoutDot(file.name).toLowerCase();
  const refuse = () => reportToHost(editor, errorWithCode(`media file is not allowed: ${extension}`, "NotAllowedFile"));
  if (allowedFiles && !allowedFiles.includes(extension)) throw refuse();
  const allowed = isMediaKind(embedType) ? allowedMedias?.[embedType] : undefined;
  if (!allowed || allowed.includes(extension)) return embedType;
  const refusal = refuse();
  if (unknownMediaToOffice) return "office";
  throw refusal;
}

/** Gives the resource name, which is all that the document keeps of the file. */
export async function uploadResource(
  editor: Editor,
  file: File,
  onProgress: UploadProgress = () => {},
): Promise<string> {
  if (editor.isReadOnly()) throw new AccessDeniedError();
  return sendFile(editor, file, onProgress);
}

/** Comments are written while the note is only being read, too. */
export async function uploadForComment(editor: Editor, file: File): Promise<string> {
  if (!editor.isWritable() || !editor.isCommentable()) throw new AccessDeniedError();
  return sendFile(editor, file, () => {});
}

/** For what has been allowed already. */
export async function sendFile(editor: Editor, file: File, onProgress: UploadProgress): Promise<string> {
  requireContent(editor, file);
  await editor.callbacks.onBeforeUploadResource?.(editor, file);
  if (!editor.isLocal()) return uploadToService(editor, file, onProgress);

  assert(editor.callbacks.onUploadResource, "a local document needs onUploadResource");
  const name = await editor.callbacks.onUploadResource(editor, file, (error, percent) =>
    onProgress(error as Error | undefined, percent),
  );
  onProgress(undefined, 100);
  return name;
}

export function uploadDocThumbnail(editor: Editor, file: File): Promise<string> {
  return uploadToService(editor, file, () => {}, { thumbnail: true });
}

async function uploadToService(
  editor: Editor,
  file: File,
  onProgress: UploadProgress,
  options?: UploadOptions,
): Promise<string> {
  try {
    return await editor.otClient.uploadResource(file, onProgress, options);
  } catch (error) {
    throw reportToHost(editor, toUploadError(error));
  }
}
