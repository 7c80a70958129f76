import { Emitter } from "../../../../base/index.ts";
import type { CaretPos } from "../../interface/CaretPos.ts";
import type { OnlineUser } from "../../ot/presenceMessages.ts";
import type { RichTextOperations } from "../../text/RichTextOperations.ts";

/** Another user's selection, from `blockId` and `offset` to `endBlockId` and `endOffset`. */
export interface RemoteCaret extends CaretPos {
  userId: string;
  displayName: string;
  avatarUrl: string;
  /** In ms since 1970. */
  lastUpdated: number;
  color: string;
  selectionColor: string;
  endBlockId: string;
  endOffset: number;
}

/** One end of a selection; `blockId` and `offset` are that end's. */
export interface RemoteCaretEnd extends RemoteCaret {
  caretType: "start" | "end";
}

interface Palettes {
  colors: readonly string[];
  selectionColors?: readonly string[];
}

interface RemoteCaretEvents {
  /** `typistId` is given when the change came with typing. */
  remoteCaretPosChanged: [blockIds: string[], typistId: string | null];
}

/** Where the other users' carets are. It knows nothing of the page. */
export class RemoteCaretPos extends Emitter<RemoteCaretEvents> {
  private readonly caretPosMap = new Map<string, RemoteCaret>();

  constructor(private readonly palettes: Palettes) {
    super();
  }

  get carets(): RemoteCaret[] {
    return [...this.caretPosMap.values()];
  }

  get isEmpty(): boolean {
    return this.caretPosMap.size === 0;
  }

  getColor(rainbowIndex: number): string {
    const { colors } = this.palettes;
    return colors[rainbowIndex % colors.length] ?? "";
  }

  getSelectionColor(rainbowIndex: number): string {
    const { selectionColors = [] } = this.palettes;
    return (
      selectionColors[rainbowIndex % selectionColors.length] ??
      `color-mix(in srgb, ${this.getColor(rainbowIndex)} 20%, transparent)`
    );
  }

  clear(): void {
    this.caretPosMap.clear();
  }

  setCaretPos(
    { userId, displayName, avatarUrl, rainbowIndex }: OnlineUser,
    start: CaretPos,
    end: CaretPos,
    keyPressed: boolean,
  ): void {
    if (!start.blockId) {
      console.debug(`${displayName} lost caret`);
      return;
    }
    const old = this.caretPosMap.get(userId);
    const caret: RemoteCaret = {
      userId,
      displayName,
      avatarUrl,
      lastUpdated: Date.now(),
      color: this.getColor(rainbowIndex),
      selectionColor: this.getSelectionColor(rainbowIndex),
      containerId: start.containerId,
      blockId: start.blockId,
      offset: start.offset,
      endBlockId: end.blockId,
      endOffset: end.offset,
    };
    this.caretPosMap.set(userId, caret);
    this.report(old ? [old, caret] : [caret], keyPressed ? userId : null);
  }

  /** Keeps carets with their text until their users say where they are, which they do only when they pause. */
  followTextChange(blockId: string, change: RichTextOperations): void {
    for (const caret of this.caretPosMap.values()) {
      if (caret.blockId === blockId && caret.offset >= 0) caret.offset = change.delta.transformPosition(caret.offset);
      if (caret.endBlockId === blockId && caret.endOffset >= 0)
        caret.endOffset = change.delta.transformPosition(caret.endOffset);
    }
  }

  getCaretPosesInBlock(blockId: string): RemoteCaretEnd[] {
    const ends: RemoteCaretEnd[] = [];
    for (const caret of this.caretPosMap.values()) {
      const isCollapsed = caret.endBlockId === caret.blockId && caret.endOffset === caret.offset;
      if (caret.blockId === blockId) ends.push({ ...caret, caretType: "start" });
      if (caret.endBlockId === blockId && !isCollapsed)
        ends.push({ ...caret, blockId, offset: caret.endOffset, caretType: "end" });
    }
    return ends;
  }

  /** Drops the carets of users who have left. */
  updateOnlineUsers(users: readonly OnlineUser[]): void {
    const gone = this.carets.filter((caret) => !users.some(({ userId }) => userId === caret.userId));
    for (const { userId } of gone) this.caretPosMap.delete(userId);
    if (gone.length > 0) this.report(gone, null);
  }

  hasRemoteCaret(block: HTMLElement): boolean {
    return this.getRemoteCaretOfBlock(block) !== null;
  }

  getRemoteCaretOfBlock(block: HTMLElement): RemoteCaret | null {
    return this.carets.find((caret) => caret.blockId === block.id) ?? null;
  }

  private report(carets: RemoteCaret[], typistId: string | null): void {
    const blockIds = new Set(carets.flatMap((caret) => [caret.blockId, caret.endBlockId]));
    this.emit("remoteCaretPosChanged", [...blockIds], typistId);
  }
}
