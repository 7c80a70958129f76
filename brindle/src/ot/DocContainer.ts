import type { CommentData, DocBlock, DocData, DocOp, TextChangeOp } from "../../../commons/index.ts";

/** What the host learns when the offline copy of a document has been written. */
export interface LocalDataUpdate {
  ver: number;
  syncVer: number;
  id: string;
  data: DocData;
}

/**
 * The document behind an editor, in memory or shared through the editing service. Every edit shows in `data()` before
 * the call returns; its promise only says when it has been passed on. `key` is "blocks" or a child container's id.
 */
export interface DocContainer {
  /** Never change the result or anything in it. */
  data(): DocData;
  /** Null for a document that no service holds. */
  version(): number | null;
  subscribe(callback: (error?: Error | null) => void): void;

  insertBlocks(key: string, index: number, blocks: readonly DocBlock[]): Promise<void>;
  deleteObject(key: string, index: number): Promise<void>;
  replaceObject(key: string, index: number, block: DocBlock): Promise<void>;
  /** `block` is the whole new record: a field that it lacks is removed. Answers whether anything was submitted. */
  updateObject(key: string, index: number, block: DocBlock): boolean;
  submitRichTextBlockOps(key: string, index: number, change: TextChangeOp[]): Promise<void>;
  insertRootObject(key: string, blocks: DocBlock[]): Promise<void>;
  submitOp(op: DocOp): Promise<void>;
  /** Local documents only. */
  applyOps(op: DocOp): void;
  createDoc(data: DocData): Promise<void>;
  delDoc(): Promise<void>;

  createComment(
    id: string,
    groupId: string,
    userId: string,
    displayName: string,
    avatarUrl: string,
    content: DocData,
    abstract: string,
  ): Promise<void>;
  updateComment(id: string, content: DocData): Promise<void>;
  deleteComment(id: string): Promise<void>;
  getComment(id: string): CommentData | undefined;
  /** The threads that have an anchor, in the order of the document. */
  getComments(): CommentData[][];
  getGroupComments(groupId: string): CommentData[];

  /** `source` is true for this editor's own operations. */
  onOp(listener: (op: DocOp, source: boolean) => void): void;
  onNothingPending(listener: () => void): void;
  /** The document was created anew, or all of it was loaded again. */
  onCreate(listener: () => void): void;
  onDelete(listener: () => void): void;
  onLocalDataUpdated(listener: (update: LocalDataUpdate) => void): void;
  onCreatedOnlineDoc(listener: () => void): void;

  /** Ends when every edit is on disk, and at the latest after that time. */
  whenStored(timeoutMs: number): Promise<void>;
  /** Whether the service has every edit, after that time at the latest. */
  whenConfirmed(timeoutMs: number): Promise<boolean>;
  initPresence(): Promise<void>;
  broadcastMessage(message: object): Promise<void>;
  destroy(): void;
}
