import { makeAutoObservable, observableRef } from "mobx";
import { type MessageEntity, MessageType } from "../../../sdk/index.ts";
import type { AppStore } from "../AppStore.ts";
import { processMessageNote } from "../notes/processMessageNote.ts";
import type { NoticeHandlers, StoreSlice } from "../StoreSlice.ts";

const MESSAGES_SHOWN = 500;
/** The `code` in a message's note is its type plus this. */
const NOTE_CODE_BASE = 2100;

/** A message with the record that its `note` holds as text. */
export type ShownMessage = MessageEntity & { noteData: Record<string, unknown> };

function withNoteData(message: MessageEntity): ShownMessage {
  const noteData = processMessageNote(message);
  // In a reminder it only says that there is a link to open.
  if (typeof noteData.code !== "number" || message.type === MessageType.REMIND_EXPIRE)
    return Object.assign(message, { noteData });
  return Object.assign(message, { type: noteData.code - NOTE_CODE_BASE, noteData });
}

/** The messages that the user has received. */
export class MessagesSlice implements StoreSlice {
  /** Newest first. Replaced whole. */
  messages: readonly ShownMessage[] = [];
  selectedMessages: readonly ShownMessage[] = [];
  /** The left pane shows the messages item once the user has turned to the messages. */
  showMessagesItem = false;

  constructor(private readonly store: AppStore) {
    makeAutoObservable(this, { messages: observableRef, selectedMessages: observableRef }, { autoBind: true });
  }

  get unreadMessagesCount(): number {
    return this.messages.filter((message) => !message.readStatus).length;
  }

  /** Does nothing before the account's first full sync. */
  async refreshMessages(): Promise<void> {
    if (this.store.sync.lastSync !== 0) await this.readMessages();
  }

  setMessages(messages: MessageEntity[]): void {
    this.messages = messages.map(withNoteData).sort((a, b) => b.created - a.created);
  }

  setSelectedMessages(messages: readonly ShownMessage[]): void {
    this.selectedMessages = messages;
  }

  setShowMessagesItem(show: boolean): void {
    this.showMessagesItem = show;
  }

  resetUser(): void {
    this.messages = [];
    this.selectedMessages = [];
    this.showMessagesItem = false;
  }

  userNotices(): NoticeHandlers {
    return { refreshMessageList: this.readMessages };
  }

  private async readMessages(): Promise<void> {
    const { user } = this.store;
    if (!user) return;
    const messages = await user.messageApi.getMessages(0, MESSAGES_SHOWN, "down");
    if (this.store.user === user) this.setMessages(messages);
  }
}
