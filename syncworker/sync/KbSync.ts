import { toErrorMessage } from "../../base/index.ts";
import { Action, type Container, type KbEntity, type KbVersionEntity } from "../../sdk/index.ts";
import { FolderSync, KbMemberSync } from "./listSyncs.ts";
import { AttachmentSync, DeletedSync, DocParamSync, DocumentSync, type KbRun, TagSync } from "./pagedSyncs.ts";
import { SyncComponent } from "./SyncComponent.ts";

interface ObjectSync {
  sync(kbGuid: string, local: KbVersionEntity, server: KbVersionEntity, run: KbRun): Promise<void>;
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

/** The sync of one knowledge base, kind by kind, and the count of its notes. */
export class KbSync extends SyncComponent {
  /** Stops at the first step that fails. After a success the notes are counted in the background. */
  async syncKbCore(
    kbGuid: string,
    local: KbVersionEntity,
    server: KbVersionEntity,
    report: (percent: number) => Promise<void>,
  ): Promise<void> {
    const kb = await this.ensureKb(kbGuid);
    const container = this.context.getKbContainer(this.account, kb);
    try {
      await this.upgradeOnce(kb, container, local);
      this.debug(`sync kb start, kbGuid: ${kbGuid}, name: ${kb.name}`);
      await report(0);
      const run: KbRun = { serverMoved: false };
      for (const { name, service, notice, progress } of STEPS) {
        this.debug(`begin ${name}`);
        await container.get(service).sync(kbGuid, local, server, run);
        this.debug(`end ${name}`);
        if (notice) await this.notifyKb(notice, kbGuid);
        if (progress) await report(progress);
      }
      await this.updateKb(kbGuid, { lastSync: Date.now() });
      await report(100);
    } catch (failure) {
      this.debug(`sync kb end, kbGuid: ${kbGuid}, err: ${toErrorMessage(failure)}`);
      this.error(`sync kb error: ${kbGuid}`, failure);
      throw failure;
    }
    this.debug(`sync kb end, kbGuid: ${kbGuid}, err: `);
    void this.count(kbGuid);
  }

  /** Counts the notes of each folder, each tag and the whole knowledge base. It never fails. */
  async count(kbGuid: string): Promise<void> {
    try {
      const start = Date.now();
      const kb = await this.ensureKb(kbGuid);
      const container = this.context.getKbContainer(this.account, kb);
      if (kb.personal) {
        const repaired = await container.get("folder.service").recount(kbGuid);
        for (const category of repaired) this.info(`repair category: ${category}`);
        await this.notifyKb(Action.Kb.RefreshFolderList, kbGuid);
      }
      await container.get("tag.service").recount(kbGuid);
      await this.notifyKb(Action.Kb.RefreshTagList, kbGuid);

      const noteCount = await container.get("doc.service").countDocs(kbGuid);
      await this.updateKb(kbGuid, { noteCount });
      this.debug(`count ${kb.name} ${noteCount} docs took ${Date.now() - start} ms`);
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
