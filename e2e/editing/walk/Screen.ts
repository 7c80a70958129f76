import { processOps } from "../../../brindle/src/ot/processOps.ts";
import {
  getContainerBlocks,
  RichTextType,
  type DocBlock,
  type DocData,
  type DocOp,
  type TextChangeOp,
  type TextOp,
} from "../../../commons/index.ts";

/** What an editor would have on its page: a copy of its own that follows the others only through `processOps`. */
export class Screen {
  private containers = new Map<string, DocBlock[]>();

  constructor(private readonly readDoc: () => DocData) {
    this.redraw();
  }

  get keys(): string[] {
    return [...this.containers.keys()];
  }

  blocks(key: string): DocBlock[] {
    return this.containers.get(key) ?? [];
  }

  redraw(): void {
    this.containers = new Map();
    this.show("blocks");
  }

  /** A container comes onto the page with its table, as the document has it at that moment. */
  show(key: string): void {
    if (this.containers.has(key)) return;
    const blocks = structuredClone(getContainerBlocks(this.readDoc(), key) ?? []);
    this.containers.set(key, blocks);
    for (const block of blocks) this.showCells(block);
  }

  showCells(block: DocBlock): void {
    for (const cell of block.children ?? []) this.show(cell);
  }

  follow(op: DocOp): void {
    const at = (blocks: DocBlock[], index: number) => {
      const block = blocks[index];
      if (!block) throw new Error(`The screen has no block ${index}`);
      return block;
    };
    const parentOf = (block: DocBlock) => [...this.containers.values()].find((blocks) => blocks.includes(block)) ?? [];
    const ignore = () => {};
    processOps<DocBlock[], DocBlock>(
      {
        getContainer: (key) => this.containers.get(key) ?? null,
        getBlock: at,
        getParentContainer: parentOf,
        getBlockIndex: (block) => parentOf(block).indexOf(block),
      },
      op,
      {
        onInsertBlock: (blocks, index, block) => {
          blocks.splice(index, 0, block);
          this.showCells(block);
        },
        onDeleteBlock: (blocks, index) => void blocks.splice(index, 1),
        onUpdateBlockText(blocks, index, change) {
          at(blocks, index).text = RichTextType.apply(
            at(blocks, index).text ?? [],
            change.ops as TextChangeOp[],
          ) as TextOp[];
        },
        onUpdateBlockData: (blocks, index, fields) => {
          const block = Object.assign(at(blocks, index), structuredClone(fields));
          for (const field of Object.keys(fields)) if (fields[field] === undefined) delete block[field];
          this.showCells(block);
        },
        onUpdateComment: ignore,
        onUpdateCommentText: ignore,
        onDeleteComment: ignore,
        onDeleteContainer: ignore,
      },
    );
  }
}
