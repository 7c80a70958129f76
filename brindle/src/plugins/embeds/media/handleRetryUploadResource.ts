import { isBlockRemoved, isEmbedBlock } from "../../../blocks/blockKinds.ts";
import { getBlockIndex, getParentBlock, getParentContainer } from "../../../blocks/container/navigation.ts";
import { getBlockEmbedType } from "../../../blocks/Embed.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { ReservedMediaSrcType } from "../../../interface/enums.ts";
import { uploadResource as pickFiles } from "../../../utils/file.ts";

/** Puts an upload of the file in the block's place, in one undo step. The block stays when the file is refused. */
export function replaceBlockByUpload(editor: Editor, block: HTMLElement, file: File): void {
  if (isBlockRemoved(block)) return;
  try {
    editor.inUndoGroup(() => {
      const container = getParentContainer(block);
      const inserted = editor.insertMediaFile(container, file, getBlockIndex(block), getBlockEmbedType(block));
      if (inserted) editor.deleteBlock(block, { localAction: true });
    });
  } catch (error) {
    // The host has been told why a file was refused.
    console.warn(error);
  }
}

/** Makes the click handler with which a block whose upload failed asks for the file again. */
export function handleRetryUploadResource(editor: Editor, accept: string): (event: Event) => Promise<void> {
  return async ({ target }) => {
    const block = getParentBlock(target instanceof Node ? target : null);
    if (!block || !isEmbedBlock(block) || !editor.isBlockWritable(block)) return;
    if (editor.getEmbedBlockEmbedData(block).src !== ReservedMediaSrcType.Error) return;
    const [file] = await pickFiles(accept);
    if (file) replaceBlockByUpload(editor, block, file);
  };
}
