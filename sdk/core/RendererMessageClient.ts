import type { Container } from "./Container.ts";
import type { EventMessageEntity, MessageData } from "./EventMessageEntity.ts";
import { MessageClient } from "./MessageClient.ts";

type MessageListener = (message: EventMessageEntity) => unknown;

const LOG_CLASS = { class: "RendererMessageClient" };

/** A page's end of the messaging, one for the user and one for each knowledge base. */
export class RendererMessageClient extends MessageClient {
  private readonly eventListeners = new Map<string, Set<MessageListener>>();

  constructor(container: Container) {
    super(container);
    this.context.addRenderClientCallback((message) => this.onmessage(message));
  }

  actionListeners(action: string): Set<MessageListener> {
    const listeners = this.eventListeners.get(action) ?? new Set();
    this.eventListeners.set(action, listeners);
    return listeners;
  }

  /** @returns A function that removes the listener. */
  on(action: string, listener: MessageListener): () => void {
    this.actionListeners(action).add(listener);
    return () => this.off(action, listener);
  }

  off(action: string, listener: MessageListener): void {
    this.actionListeners(action).delete(listener);
  }

  disconnect(): void {
    for (const listeners of this.eventListeners.values()) listeners.clear();
    this.eventListeners.clear();
  }

  onmessage(message: EventMessageEntity): void {
    this.logger.debug(`${this.name} receive message from worker, ${message.toString()}`, LOG_CLASS);
    if (message.receiver === this.name) this.deliver(message);
  }

  /** Resolves once the request is posted; the worker doesn't acknowledge it. */
  async send2worker(action: string, receiver: string, data: MessageData = {}): Promise<void> {
    const message = this.buildMessage(action, receiver, data);
    this.logger.debug(`send message to worker, ${message.toString()}`, LOG_CLASS);
    await this.context.platform.postToWorker(message.toPlain());
  }

  /** Like `send2worker`, for callers that don't wait. What a lost request asked for, the next periodic sync does. */
  request(action: string, data?: MessageData): void {
    this.send2worker(action, this.userGuid, data).catch((err: unknown) => {
      this.logger.warn(`failed to send ${action} to worker`, { ...LOG_CLASS, err });
    });
  }

  /** Tells this client's own listeners; nothing leaves the page. */
  async send2renderer(action: string, receiver: string, data: MessageData = {}): Promise<void> {
    const message = this.buildMessage(action, receiver, data);
    this.logger.debug(`send message to renderer, ${message.toString()}`, LOG_CLASS);
    this.deliver(message);
  }

  private deliver(message: EventMessageEntity): void {
    for (const listener of this.actionListeners(message.action)) void this.call(listener, message);
  }

  private async call(listener: MessageListener, message: EventMessageEntity): Promise<void> {
    try {
      await listener(message);
    } catch (err) {
      this.logger.error(`listener failed, ${message.toString()}`, { ...LOG_CLASS, err });
    }
  }
}
