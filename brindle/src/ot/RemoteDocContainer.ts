import {
  assert,
  convertBlockOp,
  deleteBlockOp,
  editTextOp,
  getContainerBlocks,
  insertBlocksOp,
  insertContainerOp,
  updateBlockOp,
  type CommentData,
  type DocBlock,
  type DocData,
  type DocOp,
  type TextChangeOp,
} from "../../../commons/index.ts";
import { commentsMapToCommentArray } from "./commentsMapToCommentArray.ts";
import type { DocContainer, LocalDataUpdate } from "./DocContainer.ts";
import type { OfflineDoc } from "./OfflineDoc.ts";
import type { OfflinePresence } from "./OfflinePresence.ts";
import type { PresenceListener, PresenceMessage } from "./presenceMessages.ts";

/** Runs the work at once and reports its outcome as a promise. */
function settle(work: () => void): Promise<void> {
  return new Promise((resolve) => resolve(work()));
}

/** A document of the editing service: each edit of the editor becomes one operation on the offline document. */
export class RemoteDocContainer implements DocContainer {
  private simplePresence: OfflinePresence | undefined;

  constructor(
    private readonly doc: OfflineDoc,
    private readonly onMessage: PresenceListener,
  ) {}

  data(): DocData {
    assert(this.doc.data, "the document has no data");
    return this.doc.data;
  }

  version(): number {
    return this.doc.version;
  }

  /** The offline document follows the service by itself from the moment it is opened. */
  subscribe(callback: (error: null) => void): void {
    callback(null);
  }

  insertBlocks(key: string, index: number, blocks: readonly DocBlock[]): Promise<void> {
    return this.submitOp(insertBlocksOp(key, index, blocks));
  }

  deleteObject(key: string, index: number): Promise<void> {
    return this.submitOp(deleteBlockOp(key, index));
  }

  replaceObject(key: string, index: number, block: DocBlock): Promise<void> {
    return this.submitOp(convertBlockOp(key, index, this.storedBlock(key, index), block));
  }

  updateObject(key: string, index: number, block: DocBlock): boolean {
    const op = updateBlockOp(key, index, this.storedBlock(key, index), block);
    this.doc.submitOp(op);
    return op !== null;
  }

  submitRichTextBlockOps(key: string, index: number, change: TextChangeOp[]): Promise<void> {
    assert(this.storedBlock(key, index).text, "the block has no text");
    // A change that does not fit is thrown at once, so that the caller records no undo step for it.
    this.doc.submitOp(editTextOp(key, index, change));
    return Promise.resolve();
  }

  insertRootObject(key: string, blocks: DocBlock[]): Promise<void> {
    return this.submitOp(insertContainerOp(key, blocks));
  }

  submitOp(op: DocOp): Promise<void> {
    return settle(() => this.doc.submitOp(op));
  }

  applyOps(): never {
    assert(false, "a remote document changes only by submission");
  }

  createDoc(data: DocData): Promise<void> {
    return settle(() => this.doc.create(data));
  }

  delDoc(): Promise<void> {
    return settle(() => this.doc.del());
  }

  createComment(
    id: string,
    groupId: string,
    userId: string,
    displayName: string,
    avatarUrl: string,
    content: DocData,
    abstract: string,
    created = Date.now(),
  ): Promise<void> {
    const comment = {
      id,
      groupId,
      userId,
      abstract,
      displayName,
      avatarUrl,
      ...content,
      created,
      modified: Date.now(),
    };
    return this.submitOp(["comments", id, { i: JSON.parse(JSON.stringify(comment)) as CommentData }]);
  }

  async updateComment(id: string, content: DocData): Promise<void> {
    const { groupId, userId, displayName, avatarUrl, abstract, created } = this.getComment(id);
    await Promise.all([
      this.deleteComment(id),
      this.createComment(id, groupId, userId, displayName, avatarUrl, content, abstract, created),
    ]);
  }

  deleteComment(id: string): Promise<void> {
    return this.submitOp(["comments", id, { r: true }]);
  }

  getComment(id: string): CommentData {
    const comment = this.data().comments[id];
    assert(comment, `no comment ${id}`);
    return comment;
  }

  getComments(): CommentData[][] {
    return commentsMapToCommentArray(this.data());
  }

  getGroupComments(groupId: string): CommentData[] {
    return Object.values(this.data().comments ?? {}).filter((comment) => comment.groupId === groupId);
  }

  onOp(listener: (op: DocOp, source: boolean) => void): void {
    this.doc.on("op", listener);
  }

  onNothingPending(listener: () => void): void {
    this.doc.on("nothing pending", listener);
  }

  onCreate(listener: () => void): void {
    this.doc.on("create", listener);
  }

  /** Never called: the offline document keeps its copy while the service's is deleted. */
  onDelete(): void {}

  onLocalDataUpdated(listener: (update: LocalDataUpdate) => void): void {
    this.doc.on("local doc updated", listener);
  }

  onCreatedOnlineDoc(listener: () => void): void {
    this.doc.on("created online doc", listener);
  }

  whenStored(timeoutMs: number): Promise<void> {
    return this.doc.whenStored(timeoutMs);
  }

  whenConfirmed(timeoutMs: number): Promise<boolean> {
    return this.doc.whenConfirmed(timeoutMs);
  }

  initPresence(): Promise<void> {
    if (!this.simplePresence) {
      this.simplePresence = this.doc.connection.getPresence(this.doc.dbId);
      this.simplePresence.on("receive", (value) => this.onMessage(value as PresenceMessage | null));
    }
    return Promise.resolve();
  }

  broadcastMessage(message: PresenceMessage): Promise<void> {
    return settle(() => this.simplePresence?.submit(message, message.type === "remoteCaretPos"));
  }

  destroy(): void {
    this.simplePresence?.disconnet();
    void this.doc.destroy();
  }

  private storedBlock(key: string, index: number): DocBlock {
    const block = getContainerBlocks(this.data(), key)?.[index];
    assert(block, `no block ${index} in ${key}`);
    return block;
  }
}
