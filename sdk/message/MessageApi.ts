import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import { Action } from "../core/EventMessageEntity.ts";
import { RendererMessageClient } from "../core/RendererMessageClient.ts";
import type { MessageEntity } from "./MessageEntity.ts";
import type { MessageDirection } from "./MessageServer.ts";

const SYNC_DELAY_MS = 5000;

/** What pages do with the user's messages. */
export class MessageApi extends BaseInjectClass {
  private readonly messages = this.container.get("message.service");
  private readonly messageClient = this.container.get(RendererMessageClient);

  /** Has this page read the list again, and the worker sync soon. */
  async refresh(): Promise<void> {
    await this.messageClient.send2renderer(Action.User.RefreshMessageList, this.userGuid);
    await this.messageClient.send2worker(Action.Worker.StartSync, this.userGuid, { delay: SYNC_DELAY_MS });
  }

  /** All stored messages. Only before the account's first sync, when the server is asked, do the arguments count. */
  async getMessages(_version: number, count: number, direction: MessageDirection = "up"): Promise<MessageEntity[]> {
    const messages = await this.messages.getMessages(count, direction, !this.account.lastAsSync);
    return messages.filter((message) => !message.deleteStatus);
  }

  getMessage(id: number): Promise<MessageEntity> {
    return this.messages.getMessage(id);
  }

  markAsRead(id: number): Promise<MessageEntity> {
    return this.change(() => this.messages.markAsRead(id));
  }

  deleteMessage(id: number): Promise<MessageEntity> {
    return this.change(() => this.messages.delete(id));
  }

  markAllRead(): Promise<void> {
    return this.change(() => this.messages.markAllRead());
  }

  /** Refreshes after a failure too: without a network the mark is stored, and only its report has failed. */
  private async change<Result>(action: () => Promise<Result>): Promise<Result> {
    this.checkAccount();
    try {
      return await action();
    } finally {
      await this.refresh();
    }
  }
}
