import { delay } from "../../base/index.ts";
import { AttachmentRepository } from "../attachment/AttachmentRepository.ts";
import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import { Action } from "../core/EventMessageEntity.ts";
import { RendererMessageClient } from "../core/RendererMessageClient.ts";
import { DocRepository } from "../doc/DocRepository.ts";

const LONGEST_UPLOAD_MS = 5000;

/** Notes and files that were changed here and that the server lacks, in all of the user's knowledge bases. */
export class UnsentChanges extends BaseInjectClass {
  private readonly docs = this.container.get(DocRepository);
  private readonly attachments = this.container.get(AttachmentRepository);
  private readonly messageClient = this.container.get(RendererMessageClient);

  /** Resolves when the worker has tried to send them, or after five seconds. What couldn't be sent stays here. */
  async send(): Promise<void> {
    const syncs = Array.from(await this.findKbs(), (kbGuid) => this.sync(kbGuid));
    if (syncs.length > 0) await Promise.race([Promise.all(syncs), delay(LONGEST_UPLOAD_MS)]);
  }

  private async findKbs(): Promise<Set<string>> {
    const found = new Set<string>();
    for (const table of [this.docs, this.attachments])
      for (const kbGuid of await table.kbGuids())
        for (const status of ["localInfoModified", "localDataModified"] as const)
          if ((await table.query({ kbGuid, status })).length > 0) found.add(kbGuid);
    return found;
  }

  private sync(kbGuid: string): Promise<void> {
    const { messageClient } = this;
    return new Promise((resolve) => {
      // A sync that is under way may have begun before the last change.
      let hasBegun = false;
      messageClient.on(Action.User.SyncOneKbStart, ({ data }) => (hasBegun ||= data.kbGuid === kbGuid));
      messageClient.on(Action.User.SyncOneKbEnd, ({ data }) => hasBegun && data.kbGuid === kbGuid && resolve());
      messageClient.request(Action.Worker.StartSyncKb, { kbGuid, delay: 0 });
    });
  }
}
