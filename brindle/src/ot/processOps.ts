import {
  assert,
  RichTextType,
  ROOT_CONTAINER,
  type DocBlock,
  type DocOp,
  type TextChangeOp,
} from "../../../commons/index.ts";
import { RichTextOperations } from "../text/RichTextOperations.ts";

/** How an operation's keys and indexes are found on the page. */
export interface PageLookups<Container, Block> {
  /** Null when the page does not show that container. */
  getContainer(key: string): Container | null;
  getBlock(container: Container, index: number): Block;
  getParentContainer(block: Block): Container;
  getBlockIndex(block: Block): number;
}

export interface RemoteOpHandlers<Container> {
  /** Neighbours, of which the first comes to stand at `index`. */
  onInsertBlocks(container: Container, index: number, blocks: readonly DocBlock[]): void;
  /** From the last to the first. All of them are still there. */
  onDeleteBlocks(container: Container, indexes: readonly number[]): void;
  onUpdateBlockText(container: Container, index: number, change: RichTextOperations): void;
  /** A removed field is there with the value undefined. */
  onUpdateBlockData(container: Container, index: number, fields: Record<string, unknown>): void;
  onUpdateComment(commentId: string): void;
  onUpdateCommentText(commentId: string): void;
  onDeleteComment(commentId: string): void;
  onDeleteContainer(key: string): void;
  onCreateContainer?(key: string, blocks: DocBlock[]): void;
  onNoContainer?(key: string): void;
}

/** What an operation does at one place of the document and below it. */
interface OpNode {
  /** Removes; addressed in the document before the operation. */
  r?: unknown;
  /** Inserts; like `e` addressed in the document after the operation. */
  i?: unknown;
  /** Edits a text. */
  e?: TextChangeOp[];
  children: Map<string | number, OpNode>;
}

function readOp(op: readonly unknown[], start: OpNode = { children: new Map() }): OpNode {
  let node = start;
  for (const part of op) {
    if (Array.isArray(part)) {
      readOp(part, node);
    } else if (typeof part === "string" || typeof part === "number") {
      const child = node.children.get(part) ?? { children: new Map() };
      node.children.set(part, child);
      node = child;
    } else {
      const { r, i, e, et, ...others } = part as OpNode & { et?: string };
      assert(
        Object.keys(others).length === 0 && (!e || et === RichTextType.name),
        `unknown op: ${JSON.stringify(part)}`,
      );
      Object.assign(node, { r, i, e });
    }
  }
  return start;
}

function removesAnything(node: OpNode): boolean {
  return node.r !== undefined || [...node.children.values()].some(removesAnything);
}

function writesAnything(node: OpNode): boolean {
  return node.i !== undefined || node.e !== undefined || [...node.children.values()].some(writesAnything);
}

/** A value as it stands after the inserts and edits that a composed operation makes inside it. */
function finalValue(node: OpNode, base?: unknown): unknown {
  let value = node.i === undefined ? base : structuredClone(node.i);
  for (const [key, child] of node.children) {
    if (!writesAnything(child)) continue;
    const parent = value as Record<string | number, unknown>;
    if (Array.isArray(parent) && child.i !== undefined) parent.splice(Number(key), 0, finalValue(child));
    else parent[key] = finalValue(child, parent[key]);
  }
  if (node.e) value = RichTextType.apply((value ?? []) as TextChangeOp[], node.e);
  return value;
}

function processComments(comments: OpNode, handlers: RemoteOpHandlers<unknown>): void {
  for (const [key, comment] of comments.children) {
    const id = String(key);
    if (comment.i !== undefined) handlers.onUpdateComment(id);
    else if (comment.r !== undefined) handlers.onDeleteComment(id);
    else handlers.onUpdateCommentText(id);
  }
}

/**
 * Turns an operation into the steps that bring a page from the document before it to the one after it: removals from
 * last to first, then inserts and text edits from first to last, and at the end each block's changed fields at once.
 * A shape that the editor never writes fails an assertion.
 */
export function processOps<Container, Block>(
  page: PageLookups<Container, Block>,
  op: DocOp,
  handlers: RemoteOpHandlers<Container>,
): void {
  const branches = readOp(op ?? []).children;
  const comments = branches.get("comments");
  if (comments) processComments(comments, handlers);

  const changedFields = new Map<Block, Record<string, unknown>>();
  const setField = (container: Container, index: number, field: string | number, value: unknown) => {
    const block = page.getBlock(container, index);
    changedFields.set(block, { ...changedFields.get(block), [field]: value });
  };

  const remove = (container: Container, node: OpNode) => {
    const removed: number[] = [];
    for (const [key, block] of [...node.children].reverse()) {
      const index = Number(key);
      if (block.r !== undefined) {
        removed.push(index);
        continue;
      }
      for (const [field, change] of block.children) {
        if (change.r !== undefined) setField(container, index, field, undefined);
        else assert(!removesAnything(change), `unknown op inside "${field}"`);
      }
    }
    if (removed.length > 0) handlers.onDeleteBlocks(container, removed);
  };

  const upsert = (container: Container, node: OpNode) => {
    let added: DocBlock[] = [];
    for (const [key, block] of node.children) {
      const index = Number(key);
      if (block.i !== undefined) {
        const inserted = finalValue(block) as DocBlock;
        assert(inserted.id && inserted.type, "a block without id or type");
        added.push(inserted);
        if (node.children.get(index + 1)?.i !== undefined) continue;
        handlers.onInsertBlocks(container, index + 1 - added.length, added);
        added = [];
        continue;
      }
      for (const [field, change] of block.children) {
        if (change.i !== undefined) setField(container, index, field, finalValue(change));
        else if (change.e) handlers.onUpdateBlockText(container, index, new RichTextOperations(change.e));
        else assert(!writesAnything(change), `unknown op inside "${field}"`);
      }
    }
  };

  // Child containers go first: a table that the root inserts is built from the document, changes and all.
  for (const [name, node] of branches) {
    const key = String(name);
    if (!key.startsWith("_")) continue;
    if (node.r !== undefined) handlers.onDeleteContainer(key);
    if (node.i !== undefined) handlers.onCreateContainer?.(key, finalValue(node) as DocBlock[]);
    const container = page.getContainer(key);
    if (!container) {
      handlers.onNoContainer?.(key);
    } else if (node.r === undefined && node.i === undefined) {
      remove(container, node);
      upsert(container, node);
    }
    flushFields();
  }

  const root = branches.get(ROOT_CONTAINER);
  const rootContainer = root && page.getContainer(ROOT_CONTAINER);
  if (!root || !rootContainer) return;
  assert(root.r === undefined && root.i === undefined, "the root container was replaced");
  remove(rootContainer, root);
  upsert(rootContainer, root);
  flushFields();

  function flushFields(): void {
    for (const [block, fields] of changedFields)
      handlers.onUpdateBlockData(page.getParentContainer(block), page.getBlockIndex(block), fields);
    changedFields.clear();
  }
}
