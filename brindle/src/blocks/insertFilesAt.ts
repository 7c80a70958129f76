// Files that are pasted or dropped into a note.
import type { Editor } from "../editor/Editor.ts";
import { reportToHost } from "../editor/reportToHost.ts";
import { EMBED_TYPE } from "../interface/enums.ts";
import { AccessDeniedError, errorWithCode } from "../interface/errors.ts";
import { getParentComplexBlock, isCodeBlock, isTextTypeBlock } from "./blockKinds.ts";
import { getBlockTextLength } from "./blockText.ts";
import { autoScroll } from "./container/autoScroll.ts";
import { getBlockIndex, getNextBlock, getParentContainer } from "./container/navigation.ts";

const MEDIA_TYPES = [EMBED_TYPE.IMAGE, EMBED_TYPE.AUDIO, EMBED_TYPE.VIDEO];

function getEmbedType(editor: Editor, file: File): string {
  const media = MEDIA_TYPES.find((kind) => file.type.includes(kind));
  if (!media && editor.options.disableDropOfficeFile) throw errorWithCode("Can't add file", "DropOfficeFileNotAllowed");
  return editor.verifyUploadFile(file, media ?? EMBED_TYPE.OFFICE);
}

/** Those that may go into the note. Ask before anything makes room for them; the host hears why the others may not. */
export function acceptFiles(editor: Editor, files: Iterable<File>): File[] {
  return [...files].filter((file) => {
    try {
      getEmbedType(editor, file);
      return editor.callbacks.verifyUploadImage?.(file) !== false;
    } catch (error) {
      reportToHost(editor, error);
      return false;
    }
  });
}

/** Before the block at offset 0, else after it; a text is split at the offset. Null when the host refuses the file. */
function insertMediaAt(editor: Editor, block: HTMLElement, offset: number, file: File, operator?: string) {
  const embedType = getEmbedType(editor, file);
  const owner = getParentComplexBlock(block);
  // Code holds only lines, and nothing goes before the title or into it.
  const anchor = owner && isCodeBlock(owner) ? owner : block;
  const staysWhole = anchor !== block || editor.isTitleBlock(block);
  if (!staysWhole && isTextTypeBlock(block) && offset > 0 && offset < getBlockTextLength(block)) {
    if (!editor.isBlockWritable(block)) throw new AccessDeniedError();
    editor.splitTextBlock(block, offset, { keepFormat: true });
  }
  const index = getBlockIndex(anchor) + (offset === 0 && !staysWhole ? 0 : 1);
  return editor.insertMediaFile(getParentContainer(anchor), file, index, embedType, { operator });
}

/** One block for each accepted file, in their order and in one undo step. Answers whether any was inserted. */
export function insertFilesAt(
  editor: Editor,
  block: HTMLElement,
  offset: number,
  files: File[],
  operator?: string,
): boolean {
  return editor.inUndoGroup(() => {
    let last: HTMLElement | null = null;
    for (const file of files) last = insertMediaAt(editor, last ?? block, last ? 1 : offset, file, operator) ?? last;
    // Typing goes on below what was inserted.
    const next = last && getNextBlock(last);
    if (next && isTextTypeBlock(next)) {
      editor.selectBlock(next, 0);
      autoScroll(editor);
    }
    return last !== null;
  });
}
