/** The selection as a document of its own, and as plain text. Only what is selected is copied. */
import {
  type DocBlock,
  type DocData,
  docData2Text,
  getContainerBlocks,
  type PlainTextOptions,
  removeComments,
  resetListStart,
} from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { BLOCK_TYPE } from "../../interface/enums.ts";
import { blockData2DocBlock, readBlockText, saveData, saveSelectionData } from "../blockData.ts";
import { isEntireSelected } from "../blockElement.ts";
import { isComplexBlock, isEmbedBlock, isTextTypeBlock } from "../blockKinds.ts";
import { withFoldedSection } from "../HeadingBlock.ts";
import { getSelectionDetail } from "./readSelection.ts";
import { getBlockPoint } from "./selectBlocks.ts";
import { getSelectedBlocksInComplexBlock, getSelectedRootBlocks } from "./selectedBlocks.ts";
import { type BlockSelection, hasBlocks, type SelectionDetail } from "./SelectionDetail.ts";

export function selectionToDoc(
  editor: Editor,
  detail: SelectionDetail,
  options: { keepComments?: boolean } = {},
): DocData {
  const copy = hasBlocks(detail) ? copySelection(editor, detail) : editor.getAgentSelector().selectionToDoc();
  const doc = options.keepComments ? copy : removeComments(copy);
  doc.meta = {
    ...doc.meta,
    appId: editor.auth.appId,
    docId: editor.docId(),
    title: editor.titleFromEditor() || editor.options.initTitle || "",
    ...(detail.startBlock && { firstBlockId: detail.startBlock.id }),
  };
  return doc;
}

export function getSelectedText(editor: Editor, options?: PlainTextOptions): string {
  const detail = getSelectionDetail(editor);
  if (detail.collapsed) return "";
  if (detail.startBlock === detail.endBlock) return detail.range.toString();
  return docData2Text(selectionToDoc(editor, detail, { keepComments: true }), false, options);
}

export function isComplexBlockSelectedAll(block: HTMLElement, range: Range): boolean {
  return startsAtStartOf(block, range) && endsAtEndOf(block, range);
}

function copySelection(editor: Editor, detail: BlockSelection): DocData {
  const { startBlock, endBlock } = detail;
  const showsPicture = () => editor.getFocusedImage() ?? startBlock.querySelector("div.editor-image-error");
  const whole = editor.getEntireSelectedBlock() ?? (startBlock === endBlock && showsPicture() ? startBlock : null);
  if (whole) return createDoc(editor, copyWithSection(whole).with(0, blockData2DocBlock(saveSelectionData(whole))));
  if (detail.collapsed) {
    return createDoc(
      editor,
      isEmbedBlock(startBlock) || isEntireSelected(startBlock) ? copyWithSection(startBlock) : [],
    );
  }

  const doc = createDoc(editor, copySelectedBlocks(detail));
  for (const block of doc.blocks) {
    for (const field of ["lock", "markerData", "markerExpired", "markerWidth"]) delete block[field];
    if (block.type === BLOCK_TYPE.CODE_LINE) block.type = BLOCK_TYPE.TEXT;
  }
  resetListStart(doc);
  return doc;
}

function copySelectedBlocks(detail: BlockSelection): DocBlock[] {
  const { startBlock, endBlock, startOffset, endOffset, range } = detail;
  // Selected words are only these, also in a folded heading: what it hides stays when they are cut.
  if (startBlock === endBlock) return [copyPart(startBlock, startOffset, endOffset)];
  const blocks = getSelectedRootBlocks(detail);
  return blocks.flatMap((block, index) => {
    const [isFirst, isLast] = [index === 0, index === blocks.length - 1];
    if (isComplexBlock(block)) {
      if ((!isFirst || startsAtStartOf(block, range)) && (!isLast || endsAtEndOf(block, range)))
        return copyBlock(block);
      return getSelectedBlocksInComplexBlock(block, range).flatMap(({ selectedBlocks }) =>
        selectedBlocks.map((part) => copyPart(part.block, part.start, part.end)),
      );
    }
    const [start, end] = [isFirst ? startOffset : 0, isLast ? endOffset : -1];
    return isTextTypeBlock(block) || (start === 0 && end !== 0) ? copyPart(block, start, end) : [];
  });
}

/** A part of a text becomes a plain paragraph; a whole block keeps its fields. */
function copyPart(block: HTMLElement, start: number, end: number): DocBlock {
  if (!isTextTypeBlock(block) || coversText(block, start, end)) return copyBlock(block);
  const text = readBlockText(block).sub(start, end === -1 ? -1 : end - start);
  return { id: block.id, type: BLOCK_TYPE.TEXT, text: text.toOps() };
}

function copyBlock(block: HTMLElement): DocBlock {
  return blockData2DocBlock(saveData(block));
}

/** A folded heading brings the blocks that it hides. */
function copyWithSection(block: HTMLElement): DocBlock[] {
  return withFoldedSection(block).map(copyBlock);
}

/** A document of the blocks and their child containers, at any depth. It shares nothing with the editor's. */
function createDoc(editor: Editor, blocks: DocBlock[]): DocData {
  const doc: DocData = { blocks, comments: {}, meta: {} };
  const addContainers = ({ children }: DocBlock) => {
    for (const id of Array.isArray(children) ? children : []) {
      // A damaged block may name a container that it is in.
      const container = !Object.hasOwn(doc, id) && getContainerBlocks(editor.data(), id);
      if (!container) continue;
      doc[id] = container;
      container.forEach(addContainers);
    }
  };
  blocks.forEach(addContainers);
  return structuredClone(doc);
}

function coversText(block: HTMLElement, start: number, end: number): boolean {
  return start === 0 && (end === -1 || end === readBlockText(block).getLength());
}

function startsAtStartOf(block: HTMLElement, range: Range): boolean {
  const [node, offset] = getBlockPoint(block, 0);
  return range.startContainer === node && range.startOffset === offset;
}

function endsAtEndOf(block: HTMLElement, range: Range): boolean {
  const [node, offset] = getBlockPoint(block, -1);
  return range.endContainer === node && range.endOffset === offset;
}
