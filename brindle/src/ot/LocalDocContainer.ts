import { cloneDeep } from "es-toolkit";
import {
  assert,
  type CommentData,
  type DocBlock,
  type DocData,
  type DocOp,
  DocType,
  getContainerBlocks,
  RichTextType,
  type TextChangeOp,
  type TextOp,
} from "../../../commons/index.ts";
import { commentsMapToCommentArray } from "./commentsMapToCommentArray.ts";
import type { DocContainer } from "./DocContainer.ts";

/** As a service would store it: out of the caller's reach, and without fields that have no value. */
function toStored(block: DocBlock): DocBlock {
  const fields = Object.entries(block).filter(([, value]) => value !== null);
  return JSON.parse(JSON.stringify(Object.fromEntries(fields))) as DocBlock;
}

/**
 * A document that lives in one editor only: nothing is sent and no event fires. The lists of blocks change in place, so
 * that a key costs the same however long they are; a block's record is replaced, never changed.
 */
export class LocalDocContainer implements DocContainer {
  private doc: DocData;

  constructor(data: DocData) {
    assert(Array.isArray(data.blocks) && data.blocks.length > 0, "a local document needs at least one block");
    this.doc = structuredClone(data);
  }

  data(): DocData {
    return this.doc;
  }

  version(): null {
    return null;
  }

  subscribe(callback: (error: null) => void): void {
    callback(null);
  }

  insertBlocks(key: string, index: number, added: readonly DocBlock[]): Promise<void> {
    const blocks = this.blocks(key);
    const below = blocks.splice(index);
    for (const block of added) blocks.push(toStored(block));
    for (const block of below) blocks.push(block);
    return Promise.resolve();
  }

  deleteObject(key: string, index: number): Promise<void> {
    this.blocks(key).splice(index, 1);
    return Promise.resolve();
  }

  replaceObject(key: string, index: number, block: DocBlock): Promise<void> {
    this.updateObject(key, index, block);
    return Promise.resolve();
  }

  updateObject(key: string, index: number, block: DocBlock): boolean {
    this.blocks(key)[index] = toStored(block);
    return true;
  }

  submitRichTextBlockOps(key: string, index: number, change: TextChangeOp[]): Promise<void> {
    const blocks = this.blocks(key);
    const block = blocks[index];
    assert(block?.text, "the block has no text");
    blocks[index] = { ...block, text: RichTextType.apply(block.text, cloneDeep(change)) as TextOp[] };
    return Promise.resolve();
  }

  insertRootObject(key: string, blocks: DocBlock[]): Promise<void> {
    this.doc[key] = blocks.map(toStored);
    return Promise.resolve();
  }

  submitOp(op: DocOp): Promise<void> {
    this.applyOps(op);
    return Promise.resolve();
  }

  applyOps(op: DocOp): void {
    this.doc = DocType.apply(this.doc, op);
  }

  createDoc(data: DocData): Promise<void> {
    this.doc = structuredClone(data);
    return Promise.resolve();
  }

  delDoc(): Promise<void> {
    return Promise.resolve();
  }

  createComment(
    id: string,
    groupId: string,
    userId: string,
    displayName: string,
    avatarUrl: string,
    content: DocData,
    abstract: string,
  ): Promise<void> {
    const now = Date.now();
    const author = { id, userId, displayName, abstract, avatarUrl };
    const comment = { ...author, ...cloneDeep(content), created: now, modified: now, groupId };
    this.doc.comments = { ...this.doc.comments, [id]: comment };
    return Promise.resolve();
  }

  updateComment(id: string, content: DocData): Promise<void> {
    const comment = this.getComment(id);
    assert(comment, `no comment ${id}`);
    this.doc.comments[id] = { ...comment, ...cloneDeep(content), modified: Date.now() };
    return Promise.resolve();
  }

  deleteComment(id: string): Promise<void> {
    assert(this.doc.comments, "the document has no comments");
    delete this.doc.comments[id];
    return Promise.resolve();
  }

  getComment(id: string): CommentData | undefined {
    assert(this.doc.comments, "the document has no comments");
    return this.doc.comments[id];
  }

  getComments(): CommentData[][] {
    return commentsMapToCommentArray(this.doc);
  }

  getGroupComments(groupId: string): CommentData[] {
    return Object.values(this.doc.comments ?? {}).filter((comment) => comment.groupId === groupId);
  }

  onOp(): void {}
  onNothingPending(): void {}
  onCreate(): void {}
  onDelete(): void {}
  onLocalDataUpdated(): void {}
  onCreatedOnlineDoc(): void {}

  whenStored(): Promise<void> {
    return Promise.resolve();
  }

  whenConfirmed(): Promise<boolean> {
    return Promise.resolve(true);
  }

  initPresence(): Promise<void> {
    return Promise.resolve();
  }

  broadcastMessage(): Promise<void> {
    return Promise.resolve();
  }

  destroy(): void {}

  private blocks(key: string): DocBlock[] {
    const blocks = getContainerBlocks(this.doc, key);
    assert(blocks, `no container ${key}`);
    return blocks;
  }
}
