// Decides which blocks, and which parts of them, a command on the selection covers.
import type { Editor } from "../../editor/Editor.ts";
import type { CommandParams } from "../../interface/commands.ts";
import { RichTextDocument } from "../../text/RichTextDocument.ts";
import { arrangeBlocks, executeBlockCommand as runOnBlock, isArrangement } from "../BlockCommands.ts";
import { readBlockText } from "../blockData.ts";
import { isBlockQuoted, isHeadingBlock } from "../blockFields.ts";
import { executeTextCommand as runOnText, getTextCommandStatus } from "../blockHooks.ts";
import { getParentComplexBlock, isCodeLineBlock, isTextTypeBlock } from "../blockKinds.ts";
import { getBlockTextLength } from "../blockText.ts";
import { showEditLinkDialog, showInsertFullLinkDialog, showInsertLinkDialog } from "../link/linkDialog.ts";
import { convertBlockToList } from "../list/convertBlockToList.ts";
import { isListConversion } from "../list/listElement.ts";
import { keepingListsNumbered } from "../list/pageLists.ts";
import { insertBlockRichText } from "../selection/blockTextEdits.ts";
import {
  getSelectedBlocksInDeep,
  getSelectedBlocksInRoot,
  getSelectedTextBlocks,
} from "../selection/selectedBlocks.ts";
import type { SelectedBlockRange } from "../selection/SelectionDetail.ts";
import { createCommentToSelectedBlocks } from "../createCommentToSelectedBlocks.ts";

const TITLE_COMMANDS = new Set(["comment", "alignLeft", "alignCenter", "alignRight"]);

function run(block: HTMLElement, command: string, params: CommandParams): unknown {
  return runOnBlock(block, getParentComplexBlock(block), command, params);
}

function runOnSelectedCells(editor: Editor, command: string, params: CommandParams): unknown {
  const selector = editor.getAgentSelector();
  if (!selector.isSelected()) return [];
  if (!command.includes("/")) return selector.getSelectedBlocks().map((block) => run(block, command, params));
  const owner = selector.getSelectedBlock();
  return owner ? run(owner, command, params) : [];
}

/** A toggle is decided by the first block; the others follow it. */
function runOnBlocks(blocks: HTMLElement[], firstCommand: string, firstParams: CommandParams): unknown[] {
  let [command, params] = [firstCommand, firstParams];
  const results: unknown[] = [];
  for (const block of blocks) {
    const result = run(block, command, params);
    if (result === false || results.push(result) > 1 || !(result instanceof HTMLElement)) continue;
    if (command === "toQuoted") params = { ...params, quoted: isBlockQuoted(result) };
    if (command.startsWith("toHeading"))
      [command, params] = [isHeadingBlock(result) ? command : "toBodyText", { ...params, keepHeading: true }];
  }
  return results;
}

/** Runs a block command on the given block, else on the selected ones, which gives a list of results. */
export function executeBlockCommand(
  editor: Editor,
  command: string,
  block?: HTMLElement | null,
  params: CommandParams = {},
): unknown {
  if (block) return run(block, command, params);
  const entries = isArrangement(command) ? getSelectedBlocksInRoot(editor) : getSelectedBlocksInDeep(editor);
  const [first] = entries;
  if (!first) return runOnSelectedCells(editor, command, params);

  if (editor.isTitleBlock(first.block) && !TITLE_COMMANDS.has(command)) entries.shift();
  // A selection that merely reaches the start of a block does not mean that block.
  if (entries.length > 1 && entries.at(-1)?.end === 0) entries.pop();
  const selected = entries.map((entry) => entry.block);
  if (isArrangement(command)) return [arrangeBlocks(editor, selected, command)];
  const blocks = command === "comment" ? selected : selected.filter((target) => editor.isBlockWritable(target));
  if (isListConversion(command)) return convertBlockToList(editor, blocks, command, params);
  return keepingListsNumbered(() => runOnBlocks(blocks, command, params));
}

function getWritableTextEntries(editor: Editor): SelectedBlockRange[] {
  const selected = getSelectedTextBlocks(editor);
  const cells = () =>
    editor
      .getAgentSelector()
      .getSelectedBlocks()
      .filter(isTextTypeBlock)
      .map((block) => ({ block, start: 0, end: -1 }));
  return (selected.length > 0 ? selected : cells()).filter(({ block }) => editor.isBlockWritable(block));
}

/** Selects the whole link around a caret. False when there is none. */
function selectLinkAt(editor: Editor, { block, start }: SelectedBlockRange): boolean {
  const text = readBlockText(block);
  const link = text.getAttributesAt(start)?.link;
  const range = link
    ? text.getAttributesRange("link", link).find((span) => span.start <= start && start <= span.end)
    : undefined;
  if (range) editor.selectBlock(block, range.start, range.end);
  return range !== undefined;
}

function insertLinkAtCaret(editor: Editor, text: string, link: string): void {
  const { startBlock, startOffset = 0 } = editor.getSelectionDetail();
  if (!startBlock || !isTextTypeBlock(startBlock) || !editor.isBlockWritable(startBlock)) return;
  editor.inUndoGroup(() => {
    insertBlockRichText(startBlock, startOffset, RichTextDocument.fromAttributedText(text, { link }));
    editor.selectBlock(startBlock, startOffset + text.length);
  });
}

/** The command "link" without an address: the dialog that fits the selection asks for one. */
function askForLink(editor: Editor, entry: SelectedBlockRange): void {
  if (entry.start === entry.end && !selectLinkAt(editor, entry))
    return showInsertFullLinkDialog(editor, (text, link) => insertLinkAtCaret(editor, text, link));
  const { link } = getTextCommandStatus(entry.block, editor.getSelectionDetail().startOffset ?? 0, {
    selectNext: true,
  });
  if (typeof link === "string" && link) showEditLinkDialog(editor, entry.block, link);
  else showInsertLinkDialog(editor);
}

/** Runs a text command on the selected text. Without a value in `params` it toggles what the first block has. */
export function executeTextCommand(editor: Editor, command: string, params: CommandParams = {}): unknown[] {
  if (command === "comment") return createCommentToSelectedBlocks(editor, getSelectedBlocksInRoot(editor));
  let entries = getWritableTextEntries(editor);
  const [first] = entries;
  if (!first || entries.some(({ block }) => isCodeLineBlock(block))) return [];
  if (command === "link" && entries.length > 1) return [];
  if (command === "link" && params.link === undefined) {
    askForLink(editor, first);
    return [];
  }
  if ((command === "link" || command === "unlink") && entries.length === 1 && first.start === first.end) {
    if (!selectLinkAt(editor, first)) return [];
    entries = getWritableTextEntries(editor);
  }

  // An empty part at the start, such as an empty line, has no format to toggle.
  const { block, start, end } =
    entries.find((entry) => entry.start < (entry.end === -1 ? getBlockTextLength(entry.block) : entry.end)) ?? first;
  const isOn = () => getTextCommandStatus(block, start, { selectNext: start !== end })[command] === true;
  const values = params[command] === undefined ? { ...params, [command]: !isOn() } : params;
  return entries
    .map((entry) => ({
      blockId: entry.block.id,
      result: runOnText(entry.block, command, entry.start, entry.end, values),
    }))
    .filter(({ result }) => result);
}
