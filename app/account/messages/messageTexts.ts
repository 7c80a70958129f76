import { MessageType } from "../../../sdk/index.ts";
import type { MessageId } from "../../texts/AppMessages.ts";
import type { Text } from "../../texts/intl.ts";
import type { KbList } from "../../store/KbList.ts";
import type { ShownMessage } from "../../store/slices/MessagesSlice.ts";

type Message = Pick<ShownMessage, "type" | "title" | "body" | "kbGuid" | "senderId" | "senderAlias" | "noteData">;

const LABELS: Record<number, MessageId> = {
  [MessageType.USER_APPLY]: "messageList.labelVerificationMessageSender",
  [MessageType.ADMIN_PROCESS]: "messageList.labelVerifiedMessageSender",
  [MessageType.AT]: "messageList.labelMentionYou",
  [MessageType.EDIT]: "messageList.labelModifiedNote",
  [MessageType.COMMENT]: "messageList.labelComment",
  [MessageType.AT_IN_COMMENT]: "messageList.labelMentionInComment",
  [MessageType.REPLY_COMMENT]: "messageList.labelReplyComment",
  [MessageType.FAVOR]: "messageList.labelLike",
  [MessageType.REMIND_EXPIRE]: "messageList.labelRemind",
  [MessageType.REMIND_CREATE]: "messageList.labelCreateRemind",
};

/** What the sender has done. */
export function getMessageLabel({ type, body }: Message, text: Text): string {
  if (type === MessageType.SYSTEM) return "";
  const id = LABELS[type];
  return id ? text(id) : body;
}

export function getMessageSender({ type, senderAlias, senderId }: Message, text: Text): string {
  if (type === MessageType.SYSTEM) return text("messageList.labelSystemMessageSender");
  return senderAlias || senderId.slice(0, Math.max(senderId.indexOf("@"), 0));
}

export function getMessageTitle(message: Message, text: Text, kbs: Pick<KbList, "getKbName"> | null): string {
  const { type, title, kbGuid = "" } = message;
  const group = kbs?.getKbName(text, kbGuid) ?? title;
  if (type === MessageType.ADMIN_PROCESS) return `${text("messageList.labelAgreedToJoinGroup")} "${group}"`;
  if (type !== MessageType.USER_APPLY) return title || message.body;
  return message.noteData.permission
    ? `${text("messageList.labelMessageAppliedToJoinNote")} "${title}"`
    : `${text("messageList.labelMessageAppliedToJoinGroup")} "${group}"`;
}
