// Turning a text block into another kind of text block. The id, the text and the generic fields stay.
import { omit } from "es-toolkit";
import { assert, genId } from "../../../commons/index.ts";
import { getEditor } from "../editor/registry.ts";
import type { CommandParams } from "../interface/commands.ts";
import { BLOCK_TYPE } from "../interface/enums.ts";
import type { BlockData } from "../text/BlockData.ts";
import { RichTextDocument } from "../text/RichTextDocument.ts";
import { saveData } from "./blockData.ts";
import { isBlockQuoted } from "./blockFields.ts";
import { isList } from "./blockKinds.ts";
import { getBlockTextLength } from "./blockText.ts";
import { getNextBlock, getPreviousBlock } from "./container/navigation.ts";
import {
  getCheckStatus,
  getGroupId,
  getLevel,
  getStart,
  isCheckbox,
  isListConversion,
  isListOfKind,
  isOrdered,
  LIST_KINDS,
} from "./list/listElement.ts";
import { LEVEL_MAX } from "./list/ListTree.ts";
import { keepingListsNumbered, noteListChange } from "./list/pageLists.ts";
import { selectBlocksWithDirect } from "./selection/selectBlocks.ts";
import { hasBlocks } from "./selection/SelectionDetail.ts";

const LIST_FIELDS = ["level", "ordered", "start", "groupId", "checkbox", "textOnly", "viewAsMindmap"];

/** Replaces a text block by one with the same id. The ends of the selection and the numbers of its list carry over. */
export function replaceTextBlock(block: HTMLElement, data: BlockData): HTMLElement {
  const editor = getEditor(block);
  const detail = editor.getSelectionDetail();
  const defined = Object.fromEntries(Object.entries(data).filter(([, value]) => value !== undefined)) as BlockData;
  const replacement = editor.inUndoGroup(() =>
    keepingListsNumbered(() => {
      noteListChange(block);
      return editor.replaceBlock(block, defined, { fromUndo: false, focusToBlock: false });
    }),
  );
  if (hasBlocks(detail) && (detail.startBlock === block || detail.endBlock === block)) {
    const carry = (from: HTMLElement, offset: number): [HTMLElement, number] =>
      from === block ? [replacement, Math.min(offset, getBlockTextLength(replacement))] : [from, offset];
    selectBlocksWithDirect(
      ...carry(detail.startBlock, detail.startOffset),
      ...carry(detail.endBlock, detail.endOffset),
      detail.direction,
    );
  }
  return replacement;
}

/** The same block as a paragraph or heading. */
export function withoutList(data: BlockData): BlockData {
  return { ...omit(data, LIST_FIELDS), id: data.id, type: BLOCK_TYPE.TEXT };
}

/** The nearest item of the level in the run of list items that touches the block on one side. */
function findNeighbourItem(block: HTMLElement, level: number, step: typeof getNextBlock): HTMLElement | undefined {
  let item = step(block);
  while (item && isList(item) && getLevel(item) > level) item = step(item);
  return item && isList(item) && getLevel(item) === level ? item : undefined;
}

/** The item continues a list of its kind that it touches, unless it is given a number that does not follow. */
function toListItem(block: HTMLElement, data: BlockData, command: string, params: CommandParams): BlockData {
  const ordered = command === "toOrderedList";
  const checkbox = command === "toCheckbox" ? (isList(block) && getCheckStatus(block)) || "unchecked" : undefined;
  const givenLevel = typeof params.level === "number" ? params.level : undefined;
  const givenStart = typeof params.start === "number" ? params.start : undefined;
  // An indented paragraph becomes a nested item, as a nested item becomes an indented paragraph.
  const nests = givenLevel === undefined && !isList(block);
  const level = Math.min(givenLevel ?? (nests ? (data.padding ?? 0) + 1 : getLevel(block)), LEVEL_MAX);

  const ofSameKind = (item?: HTMLElement) =>
    item && isOrdered(item) === ordered && isCheckbox(item) === !!checkbox ? item : undefined;
  const previous = ofSameKind(findNeighbourItem(block, level, getPreviousBlock));
  const start = givenStart ?? (previous ? getStart(previous) + 1 : 1);
  const next = givenStart === undefined ? ofSameKind(findNeighbourItem(block, level, getNextBlock)) : undefined;
  const joined = previous && start === getStart(previous) + 1 ? previous : next;
  const groupId = joined ? getGroupId(joined) : genId();
  return {
    ...withoutList(data),
    type: BLOCK_TYPE.LIST,
    level,
    ordered,
    start,
    groupId,
    checkbox,
    ...(nests && { padding: undefined }),
  };
}

/** Nothing when the block already is of that kind. */
function convert(block: HTMLElement, command: string, params: CommandParams): BlockData | undefined {
  const data = { ...saveData(block), headingCollapsed: undefined };
  const type = isList(block) ? BLOCK_TYPE.LIST : BLOCK_TYPE.TEXT;
  if (command.startsWith("toHeading")) {
    const heading = Number(command.slice("toHeading".length));
    assert(heading >= 1 && heading <= 8, `unknown block command: ${command}`);
    if (data.heading !== heading) return { ...data, type, heading };
    // Typing "# " into a heading asks for that heading; only the bare command toggles.
    return params.keepHeading || params.richTextData ? undefined : { ...data, type, heading: undefined };
  }
  if (command === "toBodyText") {
    // With `keepHeading` the block only follows another in ceasing to be a heading, so a list item stays one.
    if (isList(block) && !params.keepHeading) return { ...withoutList(data), heading: undefined };
    return data.heading ? { ...data, type, heading: undefined } : undefined;
  }
  assert(isListConversion(command), `unknown block command: ${command}`);
  if (!isListOfKind(block, LIST_KINDS[command])) return toListItem(block, data, command, params);
  return command === "toCheckbox" && !params.on && !params.richTextData ? withoutList(data) : undefined;
}

/**
 * Carries out a command that begins with "to". Answers the block now in that place, or false when nothing changed.
 * `params.richTextData` is the text of the result, with the caret at its start.
 */
export function replaceBlockTypeByCommand(
  block: HTMLElement,
  command: string,
  params: CommandParams = {},
): HTMLElement | false {
  const editor = getEditor(block);
  const quoted = typeof params.quoted === "boolean" ? params.quoted : undefined;
  const text = params.richTextData instanceof RichTextDocument ? params.richTextData : undefined;
  if (command === "toQuoted" && !text) {
    editor.setBlockQuoted(block, quoted ?? !isBlockQuoted(block));
    return block;
  }

  const converted =
    command === "toQuoted" ? { ...saveData(block), quoted: !isBlockQuoted(block) } : convert(block, command, params);
  if (!converted && !text) return false;
  const data = converted ?? saveData(block);
  const replacement = replaceTextBlock(block, { ...data, text: text ?? data.text, quoted: quoted ?? data.quoted });
  if (text) editor.selectBlock(replacement, 0);
  return replacement;
}
