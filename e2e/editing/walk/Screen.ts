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
    this.showCells();
  }

  /** A cell comes onto the page with its table, as the document has it at that moment, and leaves with it. */
  showCells(): void {
    const shown = new Map<string, DocBlock[]>();
    const show = (key: string) => {
      if (shown.has(key)) return;
      const blocks = this.containers.get(key) ?? structuredClone(getContainerBlocks(this.readDoc(), key) ?? []);
      shown.set(key, blocks);
      for (const { children = [] } of blocks) children.forEach(show);
    };
    show("blocks");
    this.containers = shown;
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
        onInsertBlocks: (blocks, index, added) => {
          blocks.splice(index, 0, ...added);
          this.showCells();
        },
        onDeleteBlocks: (blocks, indexes) => {
          for (const index of indexes) blocks.splice(index, 1);
          this.showCells();
        },
        onUpdateBlockText(blocks, index, change) {
          at(blocks, index).text = RichTextType.apply(
            at(blocks, index).text ?? [],
            change.ops as TextChangeOp[],
          ) as TextOp[];
        },
        onUpdateBlockData: (blocks, index, fields) => {
          const block = Object.assign(at(blocks, index), structuredClone(fields));
          for (const field of Object.keys(fields)) if (fields[field] === undefined) delete block[field];
          this.showCells();
        },
        onUpdateComment: ignore,
        onUpdateCommentText: ignore,
        onDeleteComment: ignore,
        onDeleteContainer: ignore,
      },
    );
  }
}
