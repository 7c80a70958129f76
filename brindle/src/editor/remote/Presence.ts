import { isEqual } from "es-toolkit";
import { getBlockId } from "../../blocks/blockElement.ts";
import { isTextTypeBlock } from "../../blocks/blockKinds.ts";
import { getBlockTextLength } from "../../blocks/blockText.ts";
import { getContainerId, getFirstBlock, getLastBlock, getParentContainer } from "../../blocks/container/navigation.ts";
import { RemoteCaretLayer } from "../../blocks/remote-caret/RemoteCaretLayer.ts";
import { RemoteCaretPos } from "../../blocks/remote-caret/RemoteCaretPos.ts";
import { hasBlocks } from "../../blocks/selection/SelectionDetail.ts";
import { getBlockClass } from "../../blocks/blockRegistry.ts";
import type { CaretPos } from "../../interface/CaretPos.ts";
import { EDITOR_EVENT } from "../../interface/enums.ts";
import type { OnlineUser, OnlineUsersMessage, PresenceMessage } from "../../ot/presenceMessages.ts";
import { RichTextOperations } from "../../text/RichTextOperations.ts";
import type { Editor } from "../Editor.ts";
import { ExclusiveBlocks } from "./ExclusiveBlocks.ts";

const CARET_DEBOUNCE_MS = 200;

type UserColorKind = "flag" | "selection";

/** Messages come from other people's programs. */
function isCaretPos(value: Partial<CaretPos> | undefined): boolean {
  return typeof value?.blockId === "string" && Number.isSafeInteger(value.offset);
}

function caretPosOf(block: HTMLElement, offset: number): CaretPos {
  const containerId = getContainerId(getParentContainer(block));
  return { containerId, blockId: getBlockId(block), offset: offset < 0 ? getBlockTextLength(block) : offset };
}

/** A reader may ask for the note as it was loaded. */
export function ignoresOthers(editor: Editor): boolean {
  return Boolean(editor.options.disableRealTime) && editor.isReadOnly();
}

/** Who else is in the note, where their carets are, and what this editor tells them of its own. */
export class Presence {
  onlineUsers: readonly OnlineUser[] = [];
  readonly remoteCaretPos: RemoteCaretPos;
  readonly caretLayer: RemoteCaretLayer;
  readonly exclusiveBlocks: ExclusiveBlocks;
  private wasAmongOthers = false;
  private lastSent: [CaretPos, CaretPos] | undefined;
  /** The others may not have had the text in which the caret stands, and its arrival moves the caret once more. */
  private wasSentEarly = false;
  private readonly sendCaretSoon: () => void;
  /** Blocks whose carets changed while they could not be redrawn. */
  private readonly staleBlockIds = new Set<string>();

  constructor(private readonly editor: Editor) {
    this.remoteCaretPos = new RemoteCaretPos(editor.options);
    this.caretLayer = new RemoteCaretLayer(editor, this.remoteCaretPos);
    this.exclusiveBlocks = new ExclusiveBlocks(editor);
    this.sendCaretSoon = editor.debounced(() => this.sendCaret(), CARET_DEBOUNCE_MS);
    editor.own(
      this.remoteCaretPos.on("remoteCaretPosChanged", (blockIds, typistId) => this.redrawCarets(blockIds, typistId)),
    );
    editor.own(editor.events.on(EDITOR_EVENT.RESIZE, () => this.caretLayer.updateRemoteCaret()));
  }

  /**
   * Call for each letter: whether others may write beside it. For the first one after the link was lost, those may who were
   * here before. The next ones go out together with it.
   */
  isAmongOthers(): boolean {
    const wasAmongOthers = this.wasAmongOthers;
    this.wasAmongOthers = this.onlineUsers.length > 1;
    return wasAmongOthers || this.wasAmongOthers;
  }

  /** The selection is read only when the user pauses, so this costs a key next to nothing. */
  broadcastCaretPos(): void {
    if (this.onlineUsers.length > 0) this.sendCaretSoon();
  }

  /** Call when the service has every edit. */
  handleEditsSent(): void {
    if (!this.wasSentEarly) return;
    this.lastSent = undefined;
    this.broadcastCaretPos();
  }

  handleMessage(message: PresenceMessage | null): void {
    const { editor } = this;
    if (message?.type === "remoteCaretPos") {
      if (ignoresOthers(editor)) return;
      const user = this.findUser(message.userId);
      if (!user || !isCaretPos(message.caretPos) || !isCaretPos(message.endCaretPos)) return;
      this.remoteCaretPos.setCaretPos(user, message.caretPos, message.endCaretPos, message.keyPressed);
    } else if (message?.type === "exclusiveBlock") {
      this.exclusiveBlocks.handleRemoteExclusiveBlockMessage(message);
    } else if (message?.type === "onlineUsers") {
      this.handleRemoteUserChanged(message);
    } else if (message?.type === "custom") {
      editor.callbacks.onCustomMessage?.(editor, message.data);
    }
  }

  /** Without a link nobody is known to be here, and a block that somebody held would stay locked for as long. */
  handleDisconnected(): void {
    if (this.onlineUsers.length > 0)
      this.handleRemoteUserChanged({ type: "onlineUsers", users: [], change: { reason: "leave" } });
  }

  /** Call when all blocks have been drawn anew. */
  showOnPage(): void {
    this.exclusiveBlocks.showOnPage();
    this.redrawCarets(
      this.remoteCaretPos.carets.flatMap((caret) => [caret.blockId, caret.endBlockId]),
      null,
    );
  }

  reset(): void {
    this.onlineUsers = [];
    this.lastSent = undefined;
    this.remoteCaretPos.clear();
    this.exclusiveBlocks.reset();
  }

  /** "" for a user who is not online. */
  getOnlineUserColor(userId: string, kind: UserColorKind): string {
    const user = this.findUser(userId);
    return user ? this.colorAt(user.rainbowIndex, kind) : "";
  }

  /** The same in every editor, whoever is online. */
  getFixedUserColor(userId: string, kind: UserColorKind): string {
    let sum = 0;
    for (const char of userId) sum += char.charCodeAt(0);
    return this.colorAt(sum % this.editor.options.colors.length, kind);
  }

  private colorAt(index: number, kind: UserColorKind): string {
    return kind === "flag" ? this.remoteCaretPos.getColor(index) : this.remoteCaretPos.getSelectionColor(index);
  }

  private findUser(userId: string): OnlineUser | undefined {
    return this.onlineUsers.find((user) => user.userId === userId);
  }

  private handleRemoteUserChanged({ users, change }: OnlineUsersMessage): void {
    const { editor } = this;
    this.onlineUsers = users;
    this.exclusiveBlocks.releaseAbsentHolders(users);
    // Of somebody's devices any may have left, so the others say again where they are.
    const leftId = change.reason === "leave" ? change.userId : undefined;
    if (change.reason === "join") this.exclusiveBlocks.announce();
    if (change.reason === "join" || leftId === editor.auth.userId) {
      this.lastSent = undefined;
      this.broadcastCaretPos();
    }
    if (ignoresOthers(editor)) return;
    this.remoteCaretPos.updateOnlineUsers(users.filter(({ userId }) => userId !== leftId));
    editor.callbacks.onRemoteUserChanged?.(editor, structuredClone([...users]), change);
  }

  private readSelection(): [CaretPos, CaretPos] | undefined {
    const detail = this.editor.getSelectionDetail();
    if (hasBlocks(detail))
      return [caretPosOf(detail.startBlock, detail.startOffset), caretPosOf(detail.endBlock, detail.endOffset)];
    const selector = this.editor.getAgentSelector();
    const [cell] = selector.isSelected() ? selector.getSelectedSubContainers() : [];
    return cell && [caretPosOf(getFirstBlock(cell), 0), caretPosOf(getLastBlock(cell), -1)];
  }

  private sendCaret(): void {
    const { editor } = this;
    const { userId } = editor.auth;
    if (editor.isReadOnly() || editor.isLockedForComposition() || !this.findUser(userId)) return;
    const selection = this.readSelection();
    if (!selection || isEqual(selection, this.lastSent)) return;
    const [caretPos, endCaretPos] = (this.lastSent = selection);
    this.wasSentEarly = editor.isDirty();
    void editor.doc?.broadcastMessage({
      type: "remoteCaretPos",
      userId,
      caretPos,
      endCaretPos,
      keyPressed: editor.keyPressed,
    });
    editor.keyPressed = false;
  }

  private redrawCarets(blockIds: string[], typistId: string | null): void {
    const { editor, staleBlockIds } = this;
    for (const id of blockIds) staleBlockIds.add(id);
    if (editor.isLockedForComposition() || ignoresOthers(editor)) return;
    for (const id of staleBlockIds) {
      const block = editor.getBlockById(id);
      if (block && isTextTypeBlock(block)) getBlockClass(block).updateBlockText?.(block, RichTextOperations.from());
    }
    staleBlockIds.clear();
    this.caretLayer.updateRemoteCaret();
    if (typistId) this.caretLayer.highlightRemoteCaret(typistId);
  }
}
