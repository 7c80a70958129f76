import { BaseInjectClass } from "./BaseInjectClass.ts";
import { Action, type MessageData } from "./EventMessageEntity.ts";
import { RendererMessageClient } from "./RendererMessageClient.ts";

/** Base of the API classes through which a page changes one knowledge base. */
export abstract class KbScopedApi extends BaseInjectClass {
  protected readonly messageClient = this.container.get(RendererMessageClient);

  /** Until its first sync has ended, the local store holds only a part of the knowledge base. */
  protected get neverSynced(): boolean {
    return !this.kb.lastSync;
  }

  /** Asks the worker to sync this knowledge base; without a `delay` it takes its own. */
  protected requestSync(data: Pick<MessageData, "docGuid" | "delay"> = {}): Promise<void> {
    return this.messageClient.send2worker(Action.Worker.StartSyncKb, this.userGuid, { kbGuid: this.kbGuid, ...data });
  }
}
