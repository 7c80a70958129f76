import type { DocBlock } from "../../../commons/index.ts";
import type { UndoHost } from "./UndoHost.ts";

/** Empty for a container of blank lines. */
function describe(blocks: readonly DocBlock[]): string {
  return blocks
    .map(({ type, text }) => text?.map((run) => run.insert).join("") ?? type)
    .join("\n")
    .trim();
}

/** The child containers of a block on the page in which nothing is written. */
export function getBlankCells(host: UndoHost, { children = [] }: DocBlock): Set<string> {
  return new Set(children.filter((id) => describe(host.readContainer(id)) === ""));
}

/**
 * What the cells of a table, or the lines of a code block, held when a step brought them onto the page. By the time the
 * step is taken back so are the user's own later edits, and whatever differs then is somebody else's.
 */
export class ChildContent {
  readonly contents: readonly [containerId: string, blocks: readonly DocBlock[]][];

  /** Of the containers that the block has now and `earlier` had not. */
  constructor(host: UndoHost, block: DocBlock, earlier?: DocBlock) {
    const idsOf = (record?: DocBlock) => (Array.isArray(record?.children) ? record.children : []);
    const old = new Set(idsOf(earlier));
    this.contents = idsOf(block).flatMap((id) => (old.has(id) ? [] : [[id, host.readContainer(id)]]));
  }

  getWrittenByOthers(host: UndoHost): Set<string> {
    const isOthers = ([id, blocks]: (typeof this.contents)[number]) =>
      ![describe(blocks), ""].includes(describe(host.readContainer(id)));
    return new Set(this.contents.filter(isOthers).map(([id]) => id));
  }
}
