import { omit } from "es-toolkit";
import { genId } from "../../../commons/index.ts";
import { getBlockId } from "../blocks/blockElement.ts";
import { isHeadingBlock } from "../blocks/blockFields.ts";
import { deleteNotAllowed, isComplexBlock } from "../blocks/blockKinds.ts";
import {
  getBlockIndex,
  getNextBlock,
  getParentContainer,
  getPreviousBlock,
  isMainContainer,
} from "../blocks/container/navigation.ts";
import {
  collapseHeadingBlock,
  expandHeadingBlock,
  getHeadingChildren,
  isCollapsed,
  isCollapsedChild,
  withFoldedSection,
} from "../blocks/HeadingBlock.ts";
import { keepingListsNumbered, noteListChange } from "../blocks/list/pageLists.ts";
import { selectBlocksWithDirect } from "../blocks/selection/selectBlocks.ts";
import { hasBlocks } from "../blocks/selection/SelectionDetail.ts";
import { BLOCK_TYPE } from "../interface/enums.ts";
import type { BlockData } from "../text/BlockData.ts";
import { RichTextDocument } from "../text/RichTextDocument.ts";
import type { Editor } from "./Editor.ts";
import { requireWritable } from "./permissions.ts";

/** The first position that a block may take in the container. */
function firstFreeIndex(editor: Editor, container: HTMLElement): number {
  return editor.options.titleInEditor && isMainContainer(container) ? 1 : 0;
}

/** A copy would share its child containers with the original. That goes for a placeholder of a complex block too. */
function hasChildren(editor: Editor, block: HTMLElement): boolean {
  return isComplexBlock(block) || editor.getBlockData(block).children !== undefined;
}

function withNewBoxIds(text: RichTextDocument): RichTextDocument {
  const runs = text.toOps();
  for (const { attributes } of runs) {
    if (attributes?.box) attributes.id = genId();
  }
  return new RichTextDocument(runs);
}

/** Blocks that follow each other, with the sections that folded headings among them hide. */
function toRun(blocks: HTMLElement | readonly HTMLElement[]): HTMLElement[] {
  return [...new Set([blocks].flat().flatMap(withFoldedSection))];
}

/** What of the run is selected becomes so in the copies. @returns false when nothing of it is. */
function selectInCopies(editor: Editor, run: HTMLElement[], copies: HTMLElement[]): boolean {
  const detail = editor.getSelectionDetail();
  if (!hasBlocks(detail)) return false;
  const { startOffset, endOffset, direction } = detail;
  const [start, end] = [copies[run.indexOf(detail.startBlock)], copies[run.indexOf(detail.endBlock)]];
  const [first, last] = [start ?? copies[0], end ?? copies.at(-1)];
  if ((!start && !end) || !first || !last) return false;
  selectBlocksWithDirect(first, start ? startOffset : 0, last, end ? endOffset : -1, direction);
  return true;
}

/** Copies one block, or several that follow each other as one run. */
export function cloneBlock(
  editor: Editor,
  blocks: HTMLElement | readonly HTMLElement[],
  options: { type: "above" | "below"; focusToNewBlock?: boolean },
): boolean {
  const run = toRun(blocks);
  const [first] = run;
  if (!first || run.some((block) => hasChildren(editor, block))) return false;
  const container = getParentContainer(first);
  const index = getBlockIndex(first);
  if (index < firstFreeIndex(editor, container)) return false;

  const records = run.map((block) => {
    const source = editor.getBlockData(block);
    const fields = omit(source, ["lock", "markerData", "markerExpired", "markerWidth", "headingCollapsed"]);
    const data: BlockData = { ...fields, id: genId(), type: source.type };
    if (source.text) data.text = withNewBoxIds(source.text);
    return data;
  });
  const target = options.type === "above" ? index : index + run.length;
  const copies = editor.inUndoGroup(() =>
    keepingListsNumbered(() => {
      run.forEach(noteListChange);
      return records.map((data, at) => editor.insertBlock(container, target + at, data.type, data));
    }),
  );
  if (options.focusToNewBlock && !selectInCopies(editor, run, copies) && copies[0]) editor.selectBlock(copies[0], 0);
  return true;
}

/** Where a run goes that moves past the next block that shows. */
function findMoveTarget(first: HTMLElement, last: HTMLElement, type: "up" | "down"): number | null {
  if (type === "down") {
    const next = getNextBlock(last);
    return next && getBlockIndex(withFoldedSection(next).at(-1) ?? next) + 1;
  }
  let previous = getPreviousBlock(first);
  while (previous && isCollapsedChild(previous)) previous = getPreviousBlock(previous);
  return previous && getBlockIndex(previous);
}

/**
 * Moves one block, or several that follow each other as one run. The document knows no move: each block is inserted
 * under a new id and deleted at its old place.
 */
export function moveBlock(
  editor: Editor,
  blocks: HTMLElement | readonly HTMLElement[],
  options: { type: "up" | "down" },
): boolean {
  const run = toRun(blocks);
  const [first, last] = [run[0], run.at(-1)];
  const target = first && last ? findMoveTarget(first, last, options.type) : null;
  if (!first || target === null) return false;
  const container = getParentContainer(first);
  if (Math.min(getBlockIndex(first), target) < firstFreeIndex(editor, container)) return false;
  // A block that cannot be deleted would end up there twice.
  const isMovable = (block: HTMLElement) =>
    !hasChildren(editor, block) && !deleteNotAllowed(block) && editor.isBlockWritable(block);
  if (!run.every(isMovable)) return false;

  editor.inUndoGroup(() => {
    const folds = run.map((block) => isHeadingBlock(block) && isCollapsed(block));
    // Deleting a folded heading takes its section along.
    for (const heading of run.filter((_, at) => folds[at])) expandHeadingBlock(heading);
    const copies = keepingListsNumbered(() => {
      run.forEach(noteListChange);
      const records = run.map((block) => ({ ...editor.getBlockData(block), id: genId() }));
      const inserted = records.map((data, at) => editor.insertBlock(container, target + at, data.type, data));
      selectInCopies(editor, run, inserted);
      for (const block of run.toReversed()) editor.deleteBlock(block, { localAction: false });
      return inserted;
    });
    // A section that now goes on behind the run would hide blocks that have not moved.
    const headings = copies.filter((_, at) => folds[at]);
    for (const heading of headings.toReversed())
      if (getHeadingChildren(heading).every((child) => copies.includes(child))) collapseHeadingBlock(heading);
  });
  return true;
}

export function replaceBlockToText(editor: Editor, block: HTMLElement, text: string): HTMLElement {
  requireWritable(editor, block);
  const data = editor.createBlockData(BLOCK_TYPE.TEXT, { text: RichTextDocument.fromText(text) }, getBlockId(block));
  return editor.replaceBlock(block, data, { focusToBlock: true });
}
