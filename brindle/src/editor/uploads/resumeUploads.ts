// A placeholder whose upload has lost sight of it gets its file from the editor that draws it next.
import { getBlockEmbedType } from "../../blocks/Embed.ts";
import type { Editor } from "../Editor.ts";
import { isBlockOpen, mayFinish } from "../permissions.ts";
import { describeFile, findEmbedBlock, getUploadId, lockUpload, upload } from "./insertMedia.ts";
import { findKeptFile } from "./keptFiles.ts";
import { runUpload } from "./runningUploads.ts";

/** By editor: the ids of the placeholders that have been drawn and not looked into. */
const placeholders = new WeakMap<Editor, Set<string>>();

export function noticePlaceholder(editor: Editor, blockId: string): void {
  placeholders.set(editor, (placeholders.get(editor) ?? new Set<string>()).add(blockId));
  editor.later(() => resumeUploads(editor));
}

export function resumeUploads(editor: Editor): void {
  const waiting = placeholders.get(editor);
  if (!waiting || !editor.loaded || !mayFinish(editor)) return;
  placeholders.delete(editor);
  for (const blockId of waiting) void resume(editor, blockId);
}

async function resume(editor: Editor, blockId: string): Promise<void> {
  const findPlaceholder = () => {
    const block = findEmbedBlock(editor, blockId);
    const uploadId = block && getUploadId(editor.getEmbedBlockEmbedData(block));
    return block && uploadId ? { block, uploadId } : undefined;
  };
  const uploadId = findPlaceholder()?.uploadId;
  const file = uploadId && (await findKeptFile(editor, uploadId));
  if (!uploadId || !file) return;

  await runUpload(editor, async () => {
    // The first attempt may still be running, in this page or another.
    const release = await lockUpload(uploadId);
    try {
      const { block } = findPlaceholder() ?? {};
      if (!block) return;
      if (!mayFinish(editor)) return noticePlaceholder(editor, blockId);
      if (!isBlockOpen(editor, block)) return;
      const embedType = getBlockEmbedType(block);
      await upload(editor, { uploadId, file, embedType, fileFields: describeFile(editor, file) });
    } finally {
      release();
    }
  });
}
