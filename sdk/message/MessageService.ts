import { partition } from "es-toolkit";
import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import { OrvSdkError } from "../core/OrvSdkError.ts";
import type { MessageEntity } from "./MessageEntity.ts";
import { MessageRepository } from "./MessageRepository.ts";
import { type MessageDirection, MessageServer } from "./MessageServer.ts";

/** The message centre. Reading and deleting are stored here first; the sync reports them. */
export class MessageService extends BaseInjectClass {
  private readonly messageRepository = this.container.get(MessageRepository);
  private readonly messageServer = this.container.get(MessageServer);

  /** Every stored message or, with `remote`, the server's newest ("down") or oldest ("up") without storing them. */
  async getMessages(count: number, direction: MessageDirection, remote: boolean): Promise<MessageEntity[]> {
    if (!remote) return this.getLocalMessages();
    const page = await this.messageServer.getMessagesByVersion(direction === "down" ? Date.now() : 0, count, direction);
    return page.filter((message) => !message.deleteStatus);
  }

  getLocalMessages(): Promise<MessageEntity[]> {
    return this.messageRepository.all();
  }

  getMessage(id: number): Promise<MessageEntity> {
    return this.messageServer.getMessageById(id);
  }

  async ensureMessage(id: number): Promise<MessageEntity> {
    const message = await this.messageRepository.get(id);
    if (!message) throw OrvSdkError.notFound("no message");
    return message;
  }

  /** Also reports it at once. If that fails, the mark stays and the next sync reports it. */
  async markAsRead(id: number): Promise<MessageEntity> {
    const message = await this.messageRepository.transaction(async () => {
      const stored = await this.ensureMessage(id);
      OrvSdkError.checkParam(stored.status === "normal", "not normal message");
      await this.messageRepository.putDirect(markedRead(stored));
      return stored;
    });
    await this.messageServer.markAsRead([message]);
    return message;
  }

  delete(id: number): Promise<MessageEntity> {
    return this.messageRepository.transaction(async () => {
      const message = await this.ensureMessage(id);
      message.deleteStatus = 1;
      message.status = "delete";
      await this.messageRepository.putDirect(message);
      return message;
    });
  }

  async markAllRead(): Promise<void> {
    const unread = await this.messageRepository.transaction(async () => {
      const rows = await this.messageRepository.query({ readStatus: 0 });
      await this.messageRepository.putDirect(rows.filter(({ status }) => status === "normal").map(markedRead));
      return rows;
    });
    await this.messageServer.markAsRead(unread);
  }

  maxVersion(): Promise<number> {
    return this.messageServer.getMaxVersion(this.userGuid);
  }

  async uploadMessages(): Promise<void> {
    const read = await this.messageRepository.query({ status: "read" });
    await this.messageServer.markAsRead(read);
    await this.messageRepository.transaction(async () => {
      // One that was deleted during the call keeps that mark.
      const rows = await this.messageRepository.getMany(read.map(({ id }) => [id]));
      const reported = rows.filter((row) => row !== undefined).filter(({ status }) => status === "read");
      for (const row of reported) row.status = "normal";
      await this.messageRepository.putDirect(reported);
    });

    const deleted = await this.messageRepository.query({ status: "delete" });
    await this.messageServer.deleteMessages(deleted);
    await this.messageRepository.delete(...deleted.map(({ id }) => id));
  }

  /** @returns The whole page, deleted messages too, so that the caller sees its highest version and its length. */
  async downloadMessages(version: number, count: number): Promise<MessageEntity[]> {
    const page = await this.messageServer.getMessagesByVersion(version, count, "up");
    const [deleted, present] = partition(page, ({ deleteStatus }) => Boolean(deleteStatus));
    await this.messageRepository.transaction(async () => {
      // A mark that a page made since this sync's upload is kept for the next one.
      const stored = await this.messageRepository.getMany(present.map(({ id }) => [id]));
      await this.messageRepository.putDirect(present.filter((_, at) => (stored[at]?.status ?? "normal") === "normal"));
      await this.messageRepository.delete(...deleted.map(({ id }) => id));
    });
    return page;
  }
}

function markedRead(message: MessageEntity): MessageEntity {
  message.readStatus = 1;
  message.status = "read";
  return message;
}
