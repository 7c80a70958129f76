import type { CaretPos } from "../interface/CaretPos.ts";

export interface OnlineUser {
  userId: string;
  displayName: string;
  avatarUrl: string;
  /** Picks the user's colour; the service keeps it the same for one user and note. */
  rainbowIndex: number;
}

interface RemoteCaretPosMessage {
  type: "remoteCaretPos";
  userId: string;
  /** Placed by block and offset only: container ids differ from page to page. */
  caretPos: CaretPos;
  endCaretPos: CaretPos;
  /** The user has typed since the last message. */
  keyPressed: boolean;
}

export interface ExclusiveBlockMessage {
  type: "exclusiveBlock";
  userId: string;
  displayName: string;
  blockIds: string[];
  /** True takes the blocks, false releases them. */
  exclusive: boolean;
}

/** Sent by the service whenever somebody joins or leaves. */
export interface OnlineUsersMessage {
  type: "onlineUsers";
  users: OnlineUser[];
  change: { reason: string; userId?: string };
}

interface CustomMessage {
  type: "custom";
  data: unknown;
}

export type PresenceMessage = RemoteCaretPosMessage | ExclusiveBlockMessage | OnlineUsersMessage | CustomMessage;

/** Null stands for a member who has left. */
export type PresenceListener = (message: PresenceMessage | null) => void;
