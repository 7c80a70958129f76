import { docData2Text } from "../../../../commons/index.ts";
import { findEditor, getEditor } from "../../editor/registry.ts";
import { BLOCK_TYPE } from "../../interface/enums.ts";
import { RichTextDocument } from "../../text/RichTextDocument.ts";
import type { RichTextOperations } from "../../text/RichTextOperations.ts";
import type { BlockClass, PasteData } from "../BlockClass.ts";
import { createBlockData, getBlockPlainText } from "../blockData.ts";
import { getBlockContent, getBlockRichText, replaceBlockRichText } from "../blockElement.ts";
import { getBlockIndex, getParentContainer } from "../container/navigation.ts";
import { isShiftTab, isTab } from "../keyboard/keyboardTypes.ts";
import { deleteBlockText, insertBlockText } from "../selection/blockTextEdits.ts";
import { selectBlock } from "../selection/selectBlocks.ts";
import type { SelectionDetail } from "../selection/SelectionDetail.ts";
import { deleteAndPlaceCaret } from "../text-element/textKeys.ts";
import { textElementToRichTextDocument } from "../text-element/VirtualNode.ts";
import { textHooks } from "../TextBlock.ts";
import { splitLines } from "./codeElement.ts";
import { getTabSize } from "./indentation.ts";

const DISABLED_COMMANDS = ["insertComplexBlock", "insertBox", "insertBlock", "textStyle", "link", "comment", "unlink"];

function getOffset(line: HTMLElement, { startOffset = 0 }: SelectionDetail): number {
  return startOffset < 0 ? getBlockPlainText(line).length : startOffset;
}

function insertAndPlaceCaret(line: HTMLElement, offset: number, text: string): void {
  if (text) insertBlockText(line, offset, text);
  selectBlock(line, offset + text.length);
}

/** Takes back what a Tab put before the caret, or else one tab character. */
function outdent(line: HTMLElement, offset: number): void {
  const [blanks] =
    new RegExp(`\\s{${getTabSize(getEditor(line))}}$|\\t$`).exec(getBlockPlainText(line).slice(0, offset)) ?? [];
  if (blanks) deleteAndPlaceCaret(line, offset - blanks.length, offset);
}

function handleKeydownEvent(line: HTMLElement, detail: SelectionDetail, event: KeyboardEvent): boolean {
  if (isShiftTab(event)) outdent(line, getOffset(line, detail));
  else if (isTab(event)) insertAndPlaceCaret(line, getOffset(line, detail), " ".repeat(getTabSize(getEditor(line))));
  else return textHooks.handleKeydownEvent(line, detail, event);
  return true;
}

/** The text is preferred where there is one: a document made of markup has lost the code's white space. */
function getPastedText({ text, doc }: PasteData): string | undefined {
  return text || (doc && docData2Text(doc));
}

/** Whatever is pasted arrives as plain lines of code. */
export function handlePaste(line: HTMLElement, data: PasteData, detail: SelectionDetail): boolean {
  const pasted = getPastedText(data);
  if (pasted === undefined) return false;
  const editor = getEditor(line);
  const offset = getOffset(line, detail);
  const [first = "", ...others] = splitLines(pasted);
  editor.inUndoGroup(() => {
    const last = others.pop();
    if (last === undefined) return insertAndPlaceCaret(line, offset, first);
    const tail = getBlockPlainText(line).slice(offset);
    if (tail) deleteBlockText(line, offset, offset + tail.length);
    if (first) insertBlockText(line, offset, first);
    const newLines = [...others, last + tail].map((text) =>
      createBlockData(editor, BLOCK_TYPE.CODE_LINE, { text: RichTextDocument.fromText(text) }),
    );
    const inserted = editor.batchInsertBlocks(getParentContainer(line), getBlockIndex(line) + 1, newLines);
    selectBlock(inserted.at(-1) ?? line, last.length);
  });
  return true;
}

/** Applies the change to the text as it is coloured, so that the line does not turn plain until the next colours come. */
function updateBlockText(line: HTMLElement, update: RichTextOperations | RichTextDocument, holdsCaret?: boolean): void {
  const plain = getBlockRichText(line);
  const change = update instanceof RichTextDocument ? plain.diff(update) : update;
  const colored = textElementToRichTextDocument(getBlockContent(line));
  // Composed text would take on the look of the token before it, and be stored with that.
  const keepsColors = !getEditor(line).isComposing() && colored.toPlainText() === plain.toPlainText();
  if (keepsColors) replaceBlockRichText(line, colored);
  textHooks.updateBlockText(line, change, holdsCaret);
  replaceBlockRichText(line, plain.clone().compose(change));
}

/** One line of a code block. Colours exist only on the page, so the saved text is plain. */
export const codeLineBlock: BlockClass = {
  ...textHooks,
  getBlockOptions: () => ({ textBlock: true, disableQuickInput: true }),
  saveData(line) {
    const data = textHooks.saveData(line);
    // A version's attributes are the marks of who wrote what.
    const isPlain = data.text.ops.every(({ attributes }) => !attributes);
    if (isPlain || findEditor(line)?.isHistory()) return data;
    return { ...data, text: RichTextDocument.fromText(data.text.toPlainText()) };
  },
  updateBlockData: (line, data) => console.debug(`code block has no data: ${line.id} ${JSON.stringify(data)}`),
  updateBlockText,
  handleKeydownEvent,
  handlePaste,
  executeTextCommand: () => [],
  getTextCommandStatus: () => Object.fromEntries(DISABLED_COMMANDS.map((command) => [command, "disabled"])),
  getToolbarOptions: undefined,
  createSplittedBlockData: () => ({ type: BLOCK_TYPE.CODE_LINE }),
  accept: () => false,
};
