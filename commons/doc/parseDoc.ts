import { assert } from "../support/assert.ts";
import { CellGrid } from "./CellGrid.ts";
import { getContainerBlocks, type DocBlock, type DocData, type TableDocBlock, type TextAttributes } from "./DocData.ts";

/** `parent` is the table or code block that holds the block, null in the root container. */
export type BlockVisitor = (doc: DocData, id: string, type: string, block: DocBlock, parent: DocBlock | null) => void;

export interface DocVisitor {
  onBeginBlock?: BlockVisitor;
  onText?: (doc: DocData, blockId: string, text: string, attributes: TextAttributes) => void;
  onEndBlock?: (doc: DocData, blockId: string) => void;
  onChild?: (doc: DocData, containerId: string, blocks: DocBlock[]) => void;
  onBeginTable?: (doc: DocData, tableId: string, cols: number, rows: number, table: TableDocBlock) => void;
  /** Called once per slot, so several times for a cell with a span; `virtual` is false the first time. */
  onTableCell?: (doc: DocData, col: number, row: number, cellId: string, virtual: boolean, blocks: DocBlock[]) => void;
  onEndTable?: (doc: DocData, tableId: string) => void;
}

function childBlocks(doc: DocData, containerId: string): DocBlock[] {
  const blocks = getContainerBlocks(doc, containerId);
  assert(blocks, `no child container ${containerId}`);
  return blocks;
}

export function parseBlocks(doc: DocData, blocks: DocBlock[], parent: DocBlock | null, visitor: DocVisitor): void {
  for (const block of blocks) {
    visitor.onBeginBlock?.(doc, block.id, block.type, block, parent);
    if (visitor.onText && block.text) {
      assert(Array.isArray(block.text), "the text of a block is not a list");
      for (const op of block.text) visitor.onText(doc, block.id, op.insert, op.attributes ?? {});
    }
    visitor.onEndBlock?.(doc, block.id);
  }
}

/** Walks the root container only. */
export function parseDoc(doc: DocData, visitor: DocVisitor): void {
  assert(doc.blocks, "no blocks");
  assert(doc.comments, "no comments");
  parseBlocks(doc, doc.blocks, null, visitor);
}

export function parseComplexBlock(doc: DocData, block: DocBlock, visitor: DocVisitor): void {
  assert(Array.isArray(block.children), "the children of a block are not a list");
  for (const containerId of block.children) visitor.onChild?.(doc, containerId, childBlocks(doc, containerId));
}

export function parseTable(doc: DocData, table: TableDocBlock, visitor: DocVisitor): void {
  assert(table.cols >= 2, "a table needs two columns");
  assert(table.rows >= 1, "a table needs a row");
  visitor.onBeginTable?.(doc, table.id, table.cols, table.rows, table);
  new CellGrid(table).forEach((cells, row) => {
    cells.forEach(({ cellId, virtual }, col) => {
      const blocks = childBlocks(doc, cellId);
      visitor.onTableCell?.(doc, col, row, cellId, virtual, blocks);
    });
  });
  visitor.onEndTable?.(doc, table.id);
}

/** Like `parseDoc`, but the blocks inside a table or code block come between that block's start and its text. */
export function parseAllText(doc: DocData, visitor: DocVisitor): void {
  parseDoc(doc, {
    ...visitor,
    onBeginBlock(_doc, id, type, block, parent) {
      visitor.onBeginBlock?.(doc, id, type, block, parent);
      if (!block.children) return;
      parseComplexBlock(doc, block, { onChild: (_, _id, blocks) => parseBlocks(doc, blocks, block, visitor) });
    },
  });
}

/** For whoever only reads: a damaged document without the names of containers that it lacks, which would end a walk. */
export function dropLostContainers(doc: DocData): DocData {
  const isPresent = (id: string) => getContainerBlocks(doc, id) !== undefined;
  const blocks = doc.blocks?.map((block) =>
    Array.isArray(block.children) ? { ...block, children: block.children.filter(isPresent) } : block,
  );
  return { ...doc, blocks };
}

export function enumAllBlocks(doc: DocData, visit: BlockVisitor): void {
  parseAllText(doc, { onBeginBlock: visit });
}
