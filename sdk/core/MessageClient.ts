import { BaseInjectClass } from "./BaseInjectClass.ts";
import { EventMessageEntity, type MessageData } from "./EventMessageEntity.ts";

/** What the two ends of the messaging share: a name, and how a message is made. */
export abstract class MessageClient extends BaseInjectClass {
  protected readonly logger = this.container.get("common.logger");

  /** What a message must name as its receiver to reach this client. */
  get name(): string {
    const { type, owner } = this.container;
    return type === "account" ? "account" : (owner.kbGuid ?? owner.userGuid ?? "");
  }

  protected buildMessage(action: string, receiver: string, data: MessageData): EventMessageEntity {
    const { userGuid, userId } = this.account;
    return EventMessageEntity.fromPlain({ sender: this.name, receiver, action, account: { userGuid, userId }, data });
  }
}
