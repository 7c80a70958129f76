import { getBlockId, setBlockExclusive } from "../../blocks/blockElement.ts";
import { EMBED_TYPE } from "../../interface/enums.ts";
import type { ExclusiveBlockMessage, OnlineUser } from "../../ot/presenceMessages.ts";
import type { Editor } from "../Editor.ts";

/** For editors that missed the first message. */
const REPEAT_MS = 30_000;

/** Blocks that one user edits through a surface of their own, such as a diagram, and that the others must leave alone. */
export class ExclusiveBlocks {
  /** By id: an element does not outlive a redraw. */
  private readonly ours = new Set<string>();
  private readonly holders = new Map<string, { userId: string; displayName: string }>();
  private stopRepeating: (() => void) | undefined;

  constructor(private readonly editor: Editor) {}

  take(block: HTMLElement): void {
    const id = getBlockId(block);
    if (this.ours.has(id)) return;
    this.ours.add(id);
    this.broadcast([id], true);
    if (!this.stopRepeating) this.repeatLater();
  }

  release(block: HTMLElement): void {
    const id = getBlockId(block);
    if (!this.ours.delete(id)) return;
    this.broadcast([id], false);
    if (this.ours.size === 0) this.stop();
  }

  announce(): void {
    this.broadcast([...this.ours], true);
  }

  handleRemoteExclusiveBlockMessage({ userId, displayName, blockIds, exclusive }: ExclusiveBlockMessage): void {
    if (!Array.isArray(blockIds)) return;
    for (const id of blockIds.map(String)) {
      if (exclusive) this.holders.set(id, { userId, displayName });
      else this.holders.delete(id);
      this.mark(id, exclusive, userId, displayName);
    }
  }

  /** Somebody who leaves cannot release anything any more. */
  releaseAbsentHolders(users: readonly OnlineUser[]): void {
    for (const [id, { userId, displayName }] of this.holders) {
      if (users.some((user) => user.userId === userId)) continue;
      this.holders.delete(id);
      this.mark(id, false, userId, displayName);
    }
  }

  /** Marks the blocks whose messages came before they were drawn. */
  showOnPage(): void {
    for (const [id, { userId, displayName }] of this.holders) this.mark(id, true, userId, displayName);
  }

  reset(): void {
    this.ours.clear();
    this.holders.clear();
    this.stop();
  }

  private mark(id: string, exclusive: boolean, userId: string, displayName: string): void {
    const block = this.editor.getBlockById(id);
    // Whoever has left a text open on one device must get at it on another. Its field follows what arrives; a drawing's
    // surface doesn't.
    const isOwnText = userId === this.editor.auth.userId && !block?.classList.contains(`${EMBED_TYPE.DRAWIO}-embed`);
    if (block && !(exclusive && isOwnText)) setBlockExclusive(block, exclusive, userId, displayName);
  }

  /** A release is sent even by an editor that has become read-only since it took the block. */
  private broadcast(blockIds: string[], exclusive: boolean): void {
    const { editor } = this;
    if (blockIds.length === 0 || (exclusive && editor.isReadOnly())) return;
    const { userId, displayName } = editor.auth;
    void editor.doc?.broadcastMessage({ type: "exclusiveBlock", userId, displayName, blockIds, exclusive });
  }

  private repeatLater(): void {
    this.stopRepeating = this.editor.later(() => {
      this.announce();
      this.repeatLater();
    }, REPEAT_MS);
  }

  private stop(): void {
    this.stopRepeating?.();
    this.stopRepeating = undefined;
  }
}
