/** What a message of the message centre is about. */
export const MessageType = {
  AT: 0,
  EDIT: 1,
  EDIT_AND_AT: 2,
  COMMENT: 10,
  AT_IN_COMMENT: 20,
  REPLY_COMMENT: 30,
  USER_APPLY: 40,
  ADMIN_PROCESS: 50,
  FAVOR: 60,
  WEBHOOK_COMMENT_AT_ALL: 70,
  WEBHOOK_AT_ALL: 80,
  REMIND_EXPIRE: 90,
  SYSTEM: 100,
  REMIND_CREATE: 110,
} as const;
export type MessageType = (typeof MessageType)[keyof typeof MessageType];
