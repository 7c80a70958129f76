import { toErrorMessage } from "../../base/index.ts";
import {
  Action,
  type Container,
  type KbEntity,
  type KbVersionEntity,
  LIST_CHANGED,
  UnknownRecords,
} from "../../sdk/index.ts";
import { FolderSync, KbMemberSync } from "./listSyncs.ts";
import { AttachmentSync, DeletedSync, DocParamSync, DocumentSync, TagSync } from "./pagedSyncs.ts";
import { SyncComponent } from "./SyncComponent.ts";
import { SyncRun } from "./SyncRun.ts";

interface ObjectSync {
  sync(kbGuid: string, local: KbVersionEntity, server: KbVersionEntity, run: SyncRun): Promise<void>;
}

interface Step {
  name: string;
  service: new (container: Container) => ObjectSync;
  /** Sent to the knowledge base's listeners after the step. */
  notice?: string;
  /** Reported after the step. */
  progress?: number;
}

/** Deletions go first, so that nothing deleted is sent or fetched; what an object belongs to goes before the object. */
const STEPS: Step[] = [
  { name: "member", service: KbMemberSync, progress: 10 },
  { name: "deleted", service: DeletedSync, progress: 20 },
  { name: "folder", service: FolderSync, progress: 30 },
  { name: "tag", service: TagSync, progress: 40 },
  { name: "document", service: DocumentSync, notice: Action.Kb.RefreshDocList, progress: 70 },
  { name: "attachment", service: AttachmentSync, notice: Action.Kb.RefreshAttachmentList, progress: 90 },
  { name: "param", service: DocParamSync, notice: Action.Kb.RefreshParamList },
];

/** Notes can't be written while they are counted, and an import asks for a count with each file. */
const RESTS_PER_COUNT = 3;

/** The sync of one knowledge base, kind by kind, and the count of its notes. */
export class KbSync extends SyncComponent {
  /** By knowledge base. */
  private readonly countRestsUntil = new Map<string, number>();

  /**
   * Stops at the first step that can't read what others wrote. Something here that can't be sent fails the sync too, but
   * only when all else is done. The notes are then counted in the background.
   */
  async syncKbCore(kbGuid: string, server: KbVersionEntity, report: (percent: number) => Promise<void>): Promise<void> {
    const kb = await this.ensureKb(kbGuid);
    const container = this.context.getKbContainer(this.account, kb);
    const versions = container.get("kb.version.service");
    try {
      const local = await versions.getLocalKbVersion(kbGuid);
      await this.upgradeOnce(kb, container, local);
      this.debug(`sync kb start, kbGuid: ${kbGuid}, name: ${kb.name}`);
      await report(0);
      await this.releaseLost(kb, container, local);
      const run = new SyncRun();
      await this.runSteps(container, local, server, run, report);
      if (local.unknown) {
        await container.get(UnknownRecords).claim(kbGuid, local.unknown);
        await this.runSteps(container, await versions.getLocalKbVersion(kbGuid), server, run, report);
        await versions.updateKbVersion(kbGuid, { unknown: undefined });
      }
      await this.updateKb(kbGuid, { lastSync: Date.now() });
      await report(100);
      void this.count(kbGuid, !run.failure);
      if (run.failure) throw run.failure;
    } catch (failure) {
      this.debug(`sync kb end, kbGuid: ${kbGuid}, err: ${toErrorMessage(failure)}`);
      this.error(`sync kb error: ${kbGuid}`, failure);
      throw failure;
    }
    this.debug(`sync kb end, kbGuid: ${kbGuid}, err: `);
  }

  private async runSteps(
    container: Container,
    local: KbVersionEntity,
    server: KbVersionEntity,
    run: SyncRun,
    report: (percent: number) => Promise<void>,
  ): Promise<void> {
    const { kbGuid } = local;
    for (const { name, service, notice, progress } of STEPS) {
      this.debug(`begin ${name}`);
      await container.get(service).sync(kbGuid, local, server, run);
      this.debug(`end ${name}`);
      if (notice) await this.notifyKb(notice, kbGuid);
      if (progress) await report(progress);
    }
  }

  /**
   * The server may have been put back to a backup from before our last sync. Then all its records are read again, and
   * what it lacks goes up after that. A sync that is cut off in between goes on with it, for the range is stored.
   */
  private async releaseLost(
    { kbGuid, personal }: KbEntity,
    container: Container,
    local: KbVersionEntity,
  ): Promise<void> {
    const { lost: unknown } = local;
    if (!unknown) return;
    this.info(`the server was put back to an older state, kb: ${kbGuid}`);
    await container.get(UnknownRecords).release(kbGuid, unknown);
    const changes = {
      userVersion: 0,
      tagVersion: 0,
      docVersion: 0,
      attVersion: 0,
      paramVersion: 0,
      // Of the deletions only the new ones: a note that was recovered since has one among the old.
      deletedVersion: Math.min(local.deletedVersion, unknown.after),
      ...(personal && { folderVersion: LIST_CHANGED, favoriteVersion: LIST_CHANGED, exchanged: undefined }),
      lost: undefined,
      unknown,
      mayLackFiles: true,
    };
    await container.get("kb.version.service").updateKbVersion(kbGuid, changes);
    Object.assign(local, changes);
  }

  /** How long the next count should wait, in ms. */
  countRest(kbGuid: string): number {
    return Math.max(0, (this.countRestsUntil.get(kbGuid) ?? 0) - Date.now());
  }

  /**
   * Counts the notes of each folder, each tag and the whole knowledge base. It never fails.
   * @param hasSynced Right after a sync that went through.
   */
  async count(kbGuid: string, hasSynced = false): Promise<void> {
    try {
      const start = Date.now();
      const kb = await this.ensureKb(kbGuid);
      const container = this.context.getKbContainer(this.account, kb);
      if (kb.personal) {
        const repaired = await container.get("folder.service").recount(kbGuid, hasSynced);
        for (const category of repaired) this.info(`repair category: ${category}`);
        await this.notifyKb(Action.Kb.RefreshFolderList, kbGuid);
      }
      await container.get("tag.service").recount(kbGuid);
      await this.notifyKb(Action.Kb.RefreshTagList, kbGuid);

      const noteCount = await container.get("doc.service").countDocs(kbGuid);
      await this.updateKb(kbGuid, { noteCount });
      const tookMs = Date.now() - start;
      this.countRestsUntil.set(kbGuid, Date.now() + RESTS_PER_COUNT * tookMs);
      this.debug(`count ${kb.name} ${noteCount} docs took ${tookMs} ms`);
    } catch (failure) {
      this.error(`count doc count error, ${kbGuid}`, failure);
    }
  }

  /** What earlier releases stored of co-edited notes and of members is fetched once more. */
  private async upgradeOnce({ kbGuid, name }: KbEntity, container: Container, local: KbVersionEntity): Promise<void> {
    const coEditKey = `re.sync.co.data.flag.${kbGuid}`;
    await this.settingsService.upgrade(coEditKey, 1, () => {
      this.info(`${coEditKey}, kb: ${name}`);
      return container.get("doc.service").setCollaborationServerModified(kbGuid);
    });
    const memberKey = `re.sync.kb.member.flag.${kbGuid}`;
    await this.settingsService.upgrade(memberKey, 1, () => {
      this.info(`${memberKey}, kb: ${name || "personal notes"}`);
      local.userVersion = 0;
    });
  }
}
