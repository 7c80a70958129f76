import type { Editor } from "../../editor/Editor.ts";
import { countCharacters } from "../../editor/textEdits.ts";
import { RichTextDocument } from "../../text/RichTextDocument.ts";
import { createTextBlockData, readBlockText } from "../blockData.ts";
import { handlePaste } from "../blockHooks.ts";
import { isTextTypeBlock } from "../blockKinds.ts";
import { getBlockTextLength } from "../blockText.ts";
import { autoScroll } from "../container/autoScroll.ts";
import { getBlockIndex, getParentContainer } from "../container/navigation.ts";
import { isLinkLike } from "../link/linkAddress.ts";
import { keepingListsNumbered } from "../list/pageLists.ts";
import { handleAfterPasteText } from "../quick-input/QuickInput.ts";
import { unfoldHeading } from "../selection/blockTextEdits.ts";
import { type BlockSelection, hasBlocks } from "../selection/SelectionDetail.ts";
import { inOpenUndoGroup, keepingSelection } from "./keepingSelection.ts";
import { getBegunItem, makeRoom } from "./makeRoom.ts";

export function normalizeLineEnds(text: string): string {
  return text.replace(/\r\n?/g, "\n");
}

/** Whether so much text would be too much in place of the selection. */
export function exceedsMaxLength(editor: Editor, addedLength: number): boolean {
  const { maxLength } = editor.options;
  if (!maxLength) return false;
  const replaced = editor.getSelectedText().replaceAll("\n", "");
  return countCharacters(editor) - replaced.length + addedLength > maxLength;
}

/** Replaces the selection by the text, in one undo step. An address becomes a link. A failure is logged. */
export async function pasteText(editor: Editor, pasted: string): Promise<void> {
  const text = normalizeLineEnds(pasted);
  try {
    await inOpenUndoGroup(editor, async () => {
      const caret = makeRoomForText(editor, text);
      if (!caret) return;
      const state = editor.saveSelectionState();
      const isAddress = isLinkLike(text) && !/\s/.test(text);
      const insert = () => {
        const detail = editor.getSelectionDetail();
        if (hasBlocks(detail)) handleAfterPasteText(editor, state, text, insertLines(editor, detail, text.split("\n")));
      };
      if (isAddress) await pasteLink(editor, caret, text, insert);
      else insert();
    });
  } catch (error) {
    console.error(error);
  }
}

/** For text that was typed or dictated: it goes in before the call returns, and no rule looks at it. */
export function pastePlainText(editor: Editor, typed: string): void {
  const text = normalizeLineEnds(typed);
  editor.inUndoGroup(() => {
    const caret = makeRoomForText(editor, text);
    if (caret) insertLines(editor, caret, text.split("\n"));
  });
}

/** Answers the caret, unless the text does not fit or the block there has taken it. An empty text only deletes. */
function makeRoomForText(editor: Editor, text: string): BlockSelection | null {
  if (!editor.isSelectionWritable() || exceedsMaxLength(editor, text.length)) return null;
  const caret = makeRoom(editor);
  return !text || (caret && handlePaste(caret.startBlock, { text, pasteAsText: true }, caret)) ? null : caret;
}

/** `insertPlain` is for an address that becomes no link. */
async function pasteLink(
  editor: Editor,
  caret: BlockSelection,
  address: string,
  insertPlain: () => void,
): Promise<void> {
  if (!isTextTypeBlock(caret.startBlock) || editor.isTitleBlock(caret.startBlock)) return insertPlain();
  const place = { offset: caret.startOffset, count: 0 };
  // A host that fails must not cost the user the address.
  const ask = () => editor.recognizeNormalLink(address, caret.startBlock, place).catch(() => ({ text: "", link: "" }));
  await keepingSelection(editor, ask, (answer) => {
    // The host has dealt with it itself.
    if (!answer) return;
    const detail = editor.getSelectionDetail();
    if (!answer.text || !answer.link || !hasBlocks(detail) || !isTextTypeBlock(detail.startBlock)) return insertPlain();
    const { startBlock: block, startOffset: offset } = detail;
    editor.insertBlockText(block, offset, RichTextDocument.fromAttributedText(answer.text, { link: answer.link }));
    editor.selectBlock(block, offset + answer.text.length);
  });
}

/** Leaves the caret after the last line, and answers the blocks that it made. */
function insertLines(editor: Editor, caret: BlockSelection, given: string[]): HTMLElement[] {
  const { startBlock: block, startOffset: offset } = caret;
  const item = getBegunItem(block);
  const lines = item ? given.filter((line, at) => line.trim() || at === given.length - 1) : given;
  const [first = "", last = ""] = [lines[0], lines.at(-1)];
  const addBlocks = (texts: string[], step: 0 | 1) => {
    const data = texts.map((text) => ({ ...createTextBlockData(editor, text), ...item }));
    return keepingListsNumbered(() =>
      editor.batchInsertBlocks(getParentContainer(block), getBlockIndex(block) + step, data),
    );
  };
  const finish = (added: HTMLElement[], caretBlock = added.at(-1) ?? block, caretOffset = -1) => {
    editor.selectBlock(caretBlock, caretOffset);
    autoScroll(editor);
    return added;
  };

  if (!isTextTypeBlock(block)) return finish(addBlocks(lines, 1));
  if (lines.length === 1) {
    const look = readBlockText(block).getAttributesAt(Math.max(offset - 1, 0));
    editor.insertBlockText(block, offset, RichTextDocument.fromAttributedText(first, look?.box ? undefined : look));
    return finish([], block, offset + first.length);
  }
  if (offset === 0 && !editor.isTitleBlock(block)) {
    editor.insertBlockText(block, 0, last);
    return finish(addBlocks(lines.slice(0, -1), 0), block, last.length);
  }
  unfoldHeading(block);
  const rest = offset < getBlockTextLength(block) ? editor.splitTextBlock(block, offset, { keepFormat: true }) : null;
  editor.insertBlockText(block, offset, first);
  if (!rest) return finish(addBlocks(lines.slice(1), 1));
  editor.insertBlockText(rest, 0, last);
  return finish([...addBlocks(lines.slice(1, -1), 1), rest], rest, last.length);
}
