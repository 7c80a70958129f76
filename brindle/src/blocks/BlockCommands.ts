/*
 * Carries out block commands given by name. The name is matched against families in a fixed order:
 * comments, table look-ups, arrangements, padding, styles, alignment, commands of a block type,
 * and last the changes of kind that begin with "to". Most of the work is passed on to the editor,
 * which is found from the block itself, or to the hooks of the block's type. Arrangements can also
 * be run directly on several blocks, so that these move or are copied as one run.
 */
import { assert, type BlockAlign } from "../../../commons/index.ts";
import type { Editor } from "../editor/Editor.ts";
import { getEditor } from "../editor/registry.ts";
import type { CommandParams } from "../interface/commands.ts";
import { getBlockType } from "./blockElement.ts";
import { getBlockPadding, getBlockStyleState } from "./blockFields.ts";
import { executeBlockCommand as runTypeCommand } from "./blockHooks.ts";
import {
  getParentComplexBlock,
  isCodeBlock,
  isCodeLineBlock,
  isComplexBlock,
  isEmbedBlock,
  isList,
  isTextTypeBlock,
} from "./blockKinds.ts";
import { isPlaceholderBlock } from "./placeholder.ts";
import { replaceBlockTypeByCommand } from "./replaceBlockTypeByCommand.ts";

/**
 * Left is not listed: "alignLeft" finds no entry here and takes the fallback where the table is
 * read.
 */
const ALIGNMENTS: Record<string, BlockAlign> = { alignCenter: "center", alignRight: "right", alignJustify: "justify" };

type Action = (editor: Editor, block: HTMLElement) => unknown;

/** These take several blocks as one run. */
const ARRANGEMENTS = new Map<string, (editor: Editor, blocks: HTMLElement[]) => boolean>([
  ["cloneBlockAbove", (editor, blocks) => editor.cloneBlock(blocks, { type: "above", focusToNewBlock: false })],
  ["cloneBlockBelow", (editor, blocks) => editor.cloneBlock(blocks, { type: "below", focusToNewBlock: false })],
  ["moveBlockUp", (editor, blocks) => editor.moveBlock(blocks, { type: "up" })],
  ["moveBlockDown", (editor, blocks) => editor.moveBlock(blocks, { type: "down" })],
]);

/**
 * List items go through the hooks of their own type, while other blocks are indented by the editor
 * directly.
 */
const ACTIONS = new Map<string, Action>([
  ["indent", (editor, block) => (isList(block) ? runTypeCommand(block, "list/indent") : editor.indentBlock(block))],
  ["outdent", (editor, block) => (isList(block) ? runTypeCommand(block, "list/outdent") : editor.outdentBlock(block))],
  ["lock", (editor, block) => editor.lockBlock(block)],
  ["unlock", (editor, block) => editor.unlockBlock(block)],
]);

export function isArrangement(command: string): boolean {
  return ARRANGEMENTS.has(command);
}

/** @returns whether they moved, or were copied. */
export function arrangeBlocks(editor: Editor, blocks: HTMLElement[], command: string): boolean {
  // All blocks are tested before anything happens, so a single code block or placeholder in the
  // run keeps the whole run in place. A command that is not an arrangement gives false.
  return blocks.every(takesCommands) && (ARRANGEMENTS.get(command)?.(editor, blocks) ?? false);
}

function takesCommands(block: HTMLElement): boolean {
  return !isCodeLineBlock(block) && !isCodeBlock(block) && !isPlaceholderBlock(block);
}

/**
 * Gives the result of the replacement for a text block, and true or false otherwise. The element
 * passed in may no longer be in the page afterwards, so callers should go on with the returned
 * one.
 */
function changeKind(editor: Editor, block: HTMLElement, command: string, params: CommandParams): HTMLElement | boolean {
  if (editor.isTitleBlock(block) || !editor.isBlockWritable(block)) return false;
  if (isTextTypeBlock(block)) return replaceBlockTypeByCommand(block, command, params);
  const selector = editor.getAgentSelector();
  // A complex block has no kind of its own to change. The command applies only while something is
  // selected through the agent selector, and then to the text blocks in that selection.
  if (!isComplexBlock(block) || !selector.isSelected()) return false;
  // Going through this function again applies the title and write checks to each inner block, so
  // one that is not writable is skipped while the others change.
  for (const inner of selector.getSelectedBlocks().filter(isTextTypeBlock)) changeKind(editor, inner, command, params);
  return true;
}

/** "table/mergeCells" goes to the block itself if it is a table, else to the table that it lies in. */
function forwardToType(
  block: HTMLElement,
  complexBlock: HTMLElement | null,
  command: string,
  params: CommandParams,
): unknown {
  const [type] = command.split("/");
  // The container handed in by the caller takes precedence; the surrounding complex block is
  // looked up only if none was given.
  const target = getBlockType(block) === type ? block : (complexBlock ?? getParentComplexBlock(block));
  if (!target) return false;
  // A type that answers nothing, or has no answer for the command, counts as not having taken it.
  if (getBlockType(target) === type) return runTypeCommand(target, command, params) ?? false;
  console.log(`unknown block command: ${command}`);
  return false;
}

/**
 * Runs a command on one block. Answers false when the block does not take it, the block now in its place after a change
 * of kind, and the current value for "padding" or a style without a new one.
 */
export function executeBlockCommand(
  block: HTMLElement,
  complexBlock: HTMLElement | null,
  command: string,
  params: CommandParams = {},
): unknown {
  // Comes before the general test because code blocks and placeholders can be commented on, though
  // they take no other command here.
  if (command === "comment" && !isCodeLineBlock(block)) return Boolean(getEditor(block).addBlockComment(block));
  if (!takesCommands(block)) return false;
  const editor = getEditor(block);
  const action = ACTIONS.get(command);

  if (action) {
    action(editor, block);
  } else if (isArrangement(command)) {
    arrangeBlocks(editor, [block], command);
  } else if (command === "padding") {
    // Anything but a number is a question, so a padding of "3" as a string changes nothing and
    // returns the current value.
    if (typeof params.padding !== "number") return getBlockPadding(block);
    editor.setBlockPadding(block, params.padding);
  } else if (command.startsWith("style-")) {
    // Only a missing value asks. With { "style-wide": 0 } the value is present and Boolean(0)
    // switches the style off.
    if (params[command] === undefined) return getBlockStyleState(block, command);
    editor.setBlockStyleState(block, command, Boolean(params[command]));
  } else if (command.startsWith("align")) {
    editor.alignBlock(block, ALIGNMENTS[command] ?? "left");
  } else if (isEmbedBlock(block)) {
    // Embed blocks take the commands tested above but have no text kind, so the rest ends here
    // with false instead of an error.
    return false;
  } else if (command.includes("/")) {
    // Must precede the assertion below, which a name such as "list/remove" would fail.
    return forwardToType(block, complexBlock, command, params);
  } else {
    // A name that fits no family is a programming error and throws, unlike a known command that
    // the block refuses.
    assert(command.startsWith("to"), `unknown block command: ${command}`);
    return changeKind(editor, block, command, params);
  }
  return true;
}
