import { toErrorMessage } from "../../base/index.ts";
import { Action, ConcurrentExecutor, type DocEntity, type KbEntity, stopDownloadKey } from "../../sdk/index.ts";
import { DocRelays } from "../editor/DocRelays.ts";
import { KBS_AT_ONCE, SyncComponent } from "./SyncComponent.ts";

const { User } = Action;

/** Downloads the note bodies that the user's settings want at hand offline. It runs beside the executor's tasks. */
export class OfflineSync extends SyncComponent {
  private running = false;
  private isInterrupted = false;

  get downloadingData(): boolean {
    return this.running;
  }

  /** It never fails. Asked for while it runs, it only tells the pages so. */
  async downloadData(): Promise<void> {
    try {
      if (this.running) await this.notifyUser(User.OfflineStart);
      else await this.downloadAll();
    } catch (failure) {
      this.error("sync data error", failure);
    }
  }

  private async downloadAll(): Promise<void> {
    this.running = true;
    try {
      await this.notifyUser(User.OfflineStart);
      this.debug("begin ks data");
      do {
        this.isInterrupted = false;
        const kbs = (await this.kbService.getKbs()).filter((kb) => !kb.isOnlineOnly);
        // A flag from before now is about a range that this download doesn't follow.
        for (const { kbGuid } of kbs) await this.takeStopFlag(kbGuid);
        const personalRange = await this.settingsService.getPersonalSyncSettings();
        const groupRange = await this.settingsService.getGroupSyncSettings();
        const jobs = kbs.map((kb) => () => this.downloadKb(kb, kb.personal ? personalRange : groupRange));
        await new ConcurrentExecutor(jobs, KBS_AT_ONCE).start();
      } while (this.isInterrupted);
      this.debug("end ks data");
    } finally {
      this.running = false;
      await this.notifyUser(User.OfflineEnd);
      // The texts of all notes come first.
      void this.context.getGlobalContainer().get(DocRelays).wantedFiles?.fetch();
    }
  }

  private async downloadKb(kb: KbEntity, range: string): Promise<void> {
    const { kbGuid } = kb;
    const label = `${kbGuid}-sync kb data`;
    const docs = this.context.getKbContainer(this.account, kb).get("doc.service");
    let lastPercent: number | undefined;

    const showPercent = async (percent: number): Promise<void> => {
      if (percent === lastPercent) return;
      lastPercent = percent;
      await this.updateKb(kbGuid, { dataProgress: percent });
      await this.notifyUser(User.RefreshKbList);
    };

    const step = async (done: number, total: number, _finished: boolean, doc?: DocEntity): Promise<boolean> => {
      const percent = done === total ? 100 : Math.floor((done * 100) / total);
      this.debug(`${label} progress: ${percent}${doc ? `, doc: ${doc.docGuid}, title: ${doc.title}` : ""}`);
      if (await this.takeStopFlag(kbGuid)) {
        this.debug(`${label} interrupted`);
        this.isInterrupted = true;
        return true;
      }
      await this.notifyUser(User.OfflineUpdate, { kbGuid, downloadedCount: done, shouldDownloadCount: total });
      await showPercent(percent);
      return false;
    };

    this.debug(`${label} start, name: ${kb.name}, settings: ${range}`);
    try {
      const { syncEditorDoc } = this.context.getGlobalContainer().get(DocRelays);
      const lists = await docs.downloadDocumentsData(kbGuid, range, syncEditorDoc, step);
      const { shouldDownloadDocs: should, needDownloadDocs: need, downloadedDocs: done } = lists;
      this.debug(`${label} end, success: should: ${should.length}, need: ${need.length}, done: ${done.length}`);
    } catch (failure) {
      this.debug(`${label} end, fail: ${toErrorMessage(failure)}`);
      this.error(`sync kb data error: ${kbGuid}`, failure);
    }
    // Not one note could be fetched, and the figure may be from before they were in the list.
    if (lastPercent === undefined && !this.isInterrupted)
      await showPercent(await docs.getDownloadDataProgress(kbGuid, range));
  }

  /** A page sets the flag when the offline range changes, since this download follows the old one. */
  private async takeStopFlag(kbGuid: string): Promise<boolean> {
    const key = stopDownloadKey(kbGuid);
    if ((await this.settingsService.getSettings(key))?.value !== "true") return false;
    await this.settingsService.delSettings(key);
    return true;
  }
}
