import { delay, Owner } from "../../base/index.ts";
import { AttachmentRepository } from "../attachment/AttachmentRepository.ts";
import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import { Action } from "../core/EventMessageEntity.ts";
import { RendererMessageClient } from "../core/RendererMessageClient.ts";
import { DeletedRepository } from "../deleted/DeletedRepository.ts";
import { DocRepository } from "../doc/DocRepository.ts";
import { DocParamRepository } from "../param/DocParamRepository.ts";
import { TagRepository } from "../tag/TagRepository.ts";
import { KbVersionRepository } from "./KbVersionRepository.ts";
import { LIST_CHANGED } from "./KbVersionEntity.ts";

const CHECK_EVERY_MS = 100;

interface SyncActions {
  request: string;
  start: string;
  end: string;
}

const { User, Worker } = Action;
const KB_SYNC: SyncActions = { request: Worker.StartSyncKb, start: User.SyncOneKbStart, end: User.SyncOneKbEnd };
const FULL_SYNC: SyncActions = { request: Worker.StartSync, start: User.SyncStart, end: User.SyncEnd };

/** What was changed here and the server lacks, in all of the user's knowledge bases. */
export class UnsentChanges extends BaseInjectClass {
  private readonly docs = this.container.get(DocRepository);
  private readonly attachments = this.container.get(AttachmentRepository);
  private readonly tags = this.container.get(TagRepository);
  private readonly params = this.container.get(DocParamRepository);
  private readonly deletions = this.container.get(DeletedRepository);
  private readonly versions = this.container.get(KbVersionRepository);
  private readonly messageClient = this.container.get(RendererMessageClient);

  /** Resolves when the server has them, when a sync has tried in vain, or when the time is over. */
  async send(patienceMs: number): Promise<void> {
    const end = Date.now() + patienceMs;
    const hasFavorites = async () => (await this.versions.get(this.account.kbGuid))?.favoriteVersion === LIST_CHANGED;
    const kbs = await this.container.get("kb.service").getKbs();
    await Promise.all([
      ...kbs.map(({ kbGuid }) => this.sync(() => this.isWaiting(kbGuid), KB_SYNC, end, kbGuid)),
      // They go with a full sync only.
      this.sync(hasFavorites, FULL_SYNC, end),
    ]);
  }

  private async isWaiting(kbGuid: string): Promise<boolean> {
    const [dataChanged, infoChanged] = [
      { kbGuid, status: "localDataModified" },
      { kbGuid, status: "localInfoModified" },
    ] as const;
    const rows = await Promise.all([
      this.docs.query(dataChanged),
      this.docs.query(infoChanged),
      this.attachments.query(dataChanged),
      this.attachments.query(infoChanged),
      this.tags.query(dataChanged),
      this.params.query(dataChanged),
      this.deletions.query(kbGuid, 1),
    ]);
    const lists = await this.versions.get(kbGuid);
    return rows.flat().length > 0 || [lists?.folderVersion, lists?.folderPositionVersion].includes(LIST_CHANGED);
  }

  private async sync(isWaiting: () => Promise<boolean>, actions: SyncActions, end: number, kbGuid?: string) {
    if (!(await isWaiting())) return;
    // A sync that is under way may have begun before the last change.
    let [hasBegun, hasEnded] = [false, false];
    const listeners = new Owner();
    const hear = (action: string, note: () => void) =>
      listeners.own(this.messageClient.on(action, ({ data }) => data.kbGuid === kbGuid && note()));
    hear(actions.start, () => (hasBegun = true));
    hear(actions.end, () => (hasEnded = hasBegun));
    this.messageClient.request(actions.request, { kbGuid, delay: 0 });
    while (!hasEnded && Date.now() < end && (await isWaiting())) await delay(CHECK_EVERY_MS);
    listeners.dispose();
  }
}
