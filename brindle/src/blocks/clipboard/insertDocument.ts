import {
  assert,
  type DocBlock,
  type DocData,
  genId,
  getAllResources,
  getContainerBlocks,
  isListDocBlock,
  markdown2Doc,
} from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { BLOCK_TYPE } from "../../interface/enums.ts";
import { AccessDeniedError } from "../../interface/errors.ts";
import { uploadRemoteImage } from "../../plugins/embeds/image/uploadRemoteImage.ts";
import { docData2BlockData } from "../../text/BlockData.ts";
import { RichTextDocument } from "../../text/RichTextDocument.ts";
import { isEmptyTextBlock, readBlockText } from "../blockData.ts";
import { getBlockPadding, isBlockQuoted, isHeadingBlock } from "../blockFields.ts";
import type { PasteData } from "../BlockClass.ts";
import { handlePaste } from "../blockHooks.ts";
import { getParentComplexBlock, isInComplexBlock, isList, isTextType, isTextTypeBlock } from "../blockKinds.ts";
import { getBlockTextLength } from "../blockText.ts";
import { autoScroll } from "../container/autoScroll.ts";
import { getBlockIndex, getParentContainer } from "../container/navigation.ts";
import { toggleCheckbox } from "../list/checkbox.ts";
import { getCheckStatus, getLevel, getListItem, isOrdered } from "../list/listElement.ts";
import { LEVEL_MAX } from "../list/ListTree.ts";
import { fixBrotherListStart, keepingListsNumbered, noteListChange } from "../list/pageLists.ts";
import { unfoldHeading } from "../selection/blockTextEdits.ts";
import { cloneDocument, flattenBlocks, hasContainers, removeLocks, unwrapComplexBlocks } from "./cloneDocument.ts";
import { detachLocalPictures } from "./localPictures.ts";
import { getBegunItem, makeRoom } from "./makeRoom.ts";

export interface InsertPosition {
  block: HTMLElement;
  /** -1 is the end. */
  offset: number;
}

/** At the position, or in place of the selection, as one undo step. A failure is logged, not thrown. */
export async function insertDoc(editor: Editor, doc: DocData, position?: InsertPosition): Promise<void> {
  try {
    if (position) {
      assert(editor.isInEditor(position.block), "the block is not in this editor");
      editor.selectBlock(position.block, position.offset);
    }
    insertDocument(editor, { doc });
  } catch (error) {
    console.error(error);
    console.error(`failed to inset doc: ${String(error)}`);
  }
}

export function insertMarkdown(editor: Editor, markdown: string, position?: InsertPosition): Promise<void> {
  const doc = markdown2Doc(markdown);
  // A fence or a piece of HTML may carry a whole document.
  removeLocks(doc);
  return insertDoc(editor, doc, position);
}

/** Markup of nothing but blanks converts to nothing. */
export function hasContent({ blocks }: DocData): boolean {
  return blocks.length > 1 || blocks.some((block) => !isTextType(block.type) || block.text?.length);
}

/**
 * Copied lines of code come without their block, and converted bullets counted from the text "0" on. Each that is counted
 * right here spares an edit later.
 */
function normalizeBlocks(doc: DocData): void {
  for (const block of doc.blocks) if (block.type === BLOCK_TYPE.CODE_LINE) block.type = BLOCK_TYPE.TEXT;
  const last = new Map<string, number>();
  for (const block of flattenBlocks(doc)) {
    if (!isListDocBlock(block) || block.ordered) continue;
    const list = `${block.groupId} ${block.level}`;
    const previous = last.get(list);
    block.start = previous === undefined ? Number(block.start) || 1 : previous + 1;
    last.set(list, block.start);
  }
}

/**
 * Puts the document in place of the selection, as one undo step and before it returns. The block at the caret has the
 * first say, and then the complex block around it. Answers whether anything went in.
 */
export function insertDocument(editor: Editor, pasted: PasteData & { doc: DocData }): boolean {
  const doc = cloneDocument(pasted.doc);
  normalizeBlocks(doc);
  const uploadPictures = detachLocalPictures(editor, doc, pasted.html);
  if (!hasContent(doc)) return false;
  if (!editor.isSelectionWritable()) throw new AccessDeniedError();
  const isInserted = editor.inUndoGroup(() => {
    const caret = makeRoom(editor);
    if (!caret) return false;
    const owner = getParentComplexBlock(caret.startBlock);
    const data = { ...pasted, doc };
    if (handlePaste(caret.startBlock, data, caret) || (owner && handlePaste(owner, data, caret))) return true;
    const { startBlock: block, startOffset } = caret;
    const offset = startOffset === -1 ? getBlockTextLength(block) : startOffset;
    const end = keepingListsNumbered(() => place(editor, doc, { block, offset }));
    if (end) editor.selectBlock(end.block, end.offset);
    autoScroll(editor);
    return true;
  });
  uploadPictures();
  // A copy of a note names its service. Others may have written the addresses in it.
  if (!pasted.fromEditor && !doc.meta?.apiServer)
    for (const source of getAllResources(doc)) if (/^https?:/.test(source)) void uploadRemoteImage(editor, source);
  return isInserted;
}

function isBlank(line: DocBlock | undefined): boolean {
  return line !== undefined && isTextType(line.type) && !line.text?.some(({ insert }) => insert);
}

function isParagraph(block: DocBlock | undefined): block is DocBlock {
  return block?.type === BLOCK_TYPE.TEXT && !hasContainers(block);
}

/** Whether the block has a look of its own, which it would lose by being joined to another. */
function isFormatted({ heading, quoted, padding, align, styles, inlineStyle }: DocBlock): boolean {
  return Boolean(heading || quoted || padding || align || styles?.length || inlineStyle);
}

/** Answers the position after the text. */
function insertText(editor: Editor, { block, offset }: InsertPosition, source: DocBlock): InsertPosition {
  const length = getBlockTextLength(block);
  editor.insertBlockText(block, offset, new RichTextDocument(source.text ?? []));
  return { block, offset: offset + getBlockTextLength(block) - length };
}

/**
 * Whether the offset is at a block's edge, right beside a word: what goes in there as text would run into that word. Beside
 * an item, also one that ends with a blank, people put others.
 */
function touchesWord(block: HTMLElement, offset: number): boolean {
  const text = readBlockText(block).toPlainTextWithFillChar();
  if (isList(block)) return offset === 0 || offset === text.length;
  return (offset === 0 && /^\S/.test(text)) || (offset === text.length && /\S$/.test(text));
}

/** The first and last paragraphs flow into the text around the target. Answers where the caret belongs. */
function place(editor: Editor, doc: DocData, target: InsertPosition): InsertPosition | undefined {
  const { block, offset } = target;
  const takesLinesOnly = editor.isChildEditor() || isInComplexBlock(block);
  let blocks = takesLinesOnly ? unwrapComplexBlocks(doc) : [...doc.blocks];
  const endsWithBreak = isBlank(blocks.at(-1));
  if (endsWithBreak) blocks.pop();
  const begunItem = getBegunItem(block);
  if (begunItem && blocks.every((line) => isParagraph(line) && !isFormatted(line))) {
    blocks = blocks.filter((line) => !isBlank(line));
    for (const line of blocks.slice(1)) Object.assign(line, begunItem);
  }
  const [first, last] = [blocks[0], blocks.at(-1)];
  if (!first) return undefined;

  const isTitle = editor.isTitleBlock(block);
  const isBlankLine = isEmptyTextBlock(block) && !isList(block) && !isTitle;
  // A heading or quote that was begun for this text stays one.
  const keepsLook = !isFormatted(first) && (isHeadingBlock(block) || isBlockQuoted(block));
  const isFree = isBlankLine && !keepsLook;
  // A single item gives its words to a sentence, or to an item that was begun for them. Elsewhere it stays an item.
  const isWords = isListDocBlock(first) && !isFree && (begunItem || !(endsWithBreak || touchesWord(block, offset)));
  if (isTextTypeBlock(block) && blocks.length === 1 && (isWords || isParagraph(first))) {
    if (isFree) return replaceBlankLine(editor, block, first);
    const end = insertText(editor, target, first);
    // A task that is moved stays done.
    if (begunItem && first.checkbox === "checked" && getCheckStatus(block) === "unchecked") toggleCheckbox(block);
    return end;
  }

  let index = getBlockIndex(block) + (offset > 0 || isTitle ? 1 : 0);
  let caret: InsertPosition | undefined;
  if (isTextTypeBlock(block)) {
    if (isBlankLine) indentLeadingList(blocks, getBlockPadding(block) ?? 0);
    // Items that are as deep already go on with the numbers around them.
    if (begunItem && first.level !== getLevel(block)) indentLeadingList(blocks, getLevel(block) - 1);
    if (isList(block)) joinList(block, blocks);
    if (offset > 0) unfoldHeading(block);
    const length = getBlockTextLength(block);
    const rest = offset > 0 && offset < length ? editor.splitTextBlock(block, offset, { keepFormat: true }) : null;
    // An empty title waits for one: a note that is copied whole brings its own.
    const keepsHeading = Boolean(first.heading) && !(isTitle && length === 0);
    const joinsFirst = rest !== null || (offset === length && !keepsHeading && !(isBlankLine && isFormatted(first)));
    if (joinsFirst && isParagraph(first)) {
      insertText(editor, target, first);
      blocks.shift();
      index = getBlockIndex(block) + 1;
    }
    const isBeforeText = offset === 0 && length > 0 && !isTitle && !endsWithBreak;
    if (isParagraph(last) && (rest || (isBeforeText && !isFormatted(last)))) {
      caret = insertText(editor, { block: rest ?? block, offset: 0 }, last);
      blocks.pop();
    }
  }
  const inserted = insertBlocks(editor, doc, blocks, getParentContainer(block), index).at(-1);
  // The item that was begun for a list would stay empty below it.
  if (inserted && isList(inserted) && begunItem && isEmptyTextBlock(block))
    editor.deleteBlock(block, { localAction: true, noFixEmptyContainer: true });
  return caret ?? (inserted && { block: inserted, offset: -1 });
}

function replaceBlankLine(editor: Editor, line: HTMLElement, source: DocBlock): InsertPosition {
  const padding = getBlockPadding(line);
  const data = docData2BlockData({ ...source, ...(padding && { padding }) });
  const [block = line] = editor.batchInsertBlocks(getParentContainer(line), getBlockIndex(line), [data]);
  unfoldHeading(line);
  editor.deleteBlock(line, { localAction: true, noFixEmptyContainer: true });
  return { block, offset: -1 };
}

/** Items that are pasted beside one of their kind go on with its numbers, not with those of the list that they come from. */
function joinList(item: HTMLElement, blocks: DocBlock[]): void {
  noteListChange(item);
  const { groupId, level, ordered } = getListItem(item);
  for (const block of blocks)
    if (isListDocBlock(block) && (block.level || 1) === level && Boolean(block.ordered) === ordered)
      block.groupId = groupId;
}

/** A list that is pasted into an indented line or item becomes a list of its own at that depth. */
function indentLeadingList(blocks: DocBlock[], padding: number): void {
  const [first] = blocks;
  if (!padding || !first || !isListDocBlock(first)) return;
  const shift = padding + 1 - (first.level || 1);
  const groups = new Map<string, string>();
  for (const item of blocks) {
    if (!isListDocBlock(item)) break;
    const groupId = groups.get(item.groupId) ?? genId();
    groups.set(item.groupId, groupId);
    Object.assign(item, { groupId, level: Math.max(1, Math.min((item.level || 1) + shift, LEVEL_MAX)) });
  }
}

function insertBlocks(
  editor: Editor,
  doc: DocData,
  blocks: DocBlock[],
  container: HTMLElement,
  index: number,
): HTMLElement[] {
  const containers: Record<string, DocBlock[]> = {};
  for (const id of flattenBlocks(doc, blocks).flatMap(({ children }) => children ?? [])) {
    const content = getContainerBlocks(doc, id);
    assert(content, `the document has no container ${id}`);
    containers[id] = content;
  }
  if (Object.keys(containers).length > 0) editor.submitInsertContainersAction(containers);
  const inserted = editor.batchInsertBlocks(container, index, blocks.map(docData2BlockData));
  for (const block of inserted) {
    if (isList(block) && isOrdered(block)) fixBrotherListStart(editor, block);
  }
  return inserted;
}
