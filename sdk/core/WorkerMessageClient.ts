import type { MessageData } from "./EventMessageEntity.ts";
import { MessageClient } from "./MessageClient.ts";

/** The worker's end of the messaging. */
export class WorkerMessageClient extends MessageClient {
  /** Posts the notice to every page; there only the client named `receiver` hands it on. */
  async send2renderer(action: string, receiver: string, data: MessageData = {}): Promise<void> {
    if (this.containerType === "account") return;
    const message = this.buildMessage(action, receiver, data);
    this.logger.debug(`send message to renderer, ${message.toString()}`, { class: "WorkerMessageClient" });
    await this.context.platform.postToPages(message.toPlain());
  }
}
