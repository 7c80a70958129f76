import { chunk } from "es-toolkit";
import { endpoints } from "../core/endpoints.ts";
import { ServerCalls } from "../core/ServerCalls.ts";
import { MessageEntity } from "./MessageEntity.ts";

/** "up" asks for the messages after a version, "down" for those before it. */
export type MessageDirection = "up" | "down";

/** The ids of a deletion travel in the address, whose length servers limit. */
const IDS_PER_DELETE = 300;

/** The calls of the message service. */
export class MessageServer extends ServerCalls {
  async getMessagesByVersion(
    version: number,
    count: number,
    direction: MessageDirection = "up",
  ): Promise<MessageEntity[]> {
    const urlParams = { version, count, direction };
    const page = await this.http.request({ url: endpoints.message.getMessages, method: "GET", urlParams });
    return MessageEntity.fromPlainList(page);
  }

  async getMessageById(messageId: number): Promise<MessageEntity> {
    const url = endpoints.message.getMessage;
    return MessageEntity.fromPlain(await this.http.request({ url, method: "GET", urlParams: { messageId } }));
  }

  async deleteMessages(rows: MessageEntity[]): Promise<void> {
    for (const batch of chunk(rows, IDS_PER_DELETE)) {
      const urlParams = { ids: joinIds(batch) };
      await this.http.request({ url: endpoints.message.deleteMessages, method: "DELETE", urlParams });
    }
  }

  async markAsRead(rows: MessageEntity[]): Promise<void> {
    if (rows.length === 0) return;
    await this.http.request({
      url: endpoints.message.markAsRead,
      method: "PUT",
      data: { ids: joinIds(rows), status: 1 },
    });
  }

  getMaxVersion(userGuid: string): Promise<number> {
    return this.http.request({ url: endpoints.message.messageVersion, method: "GET", urlParams: { userGuid } });
  }
}

function joinIds(rows: MessageEntity[]): string {
  return rows.map(({ id }) => id).join(",");
}
