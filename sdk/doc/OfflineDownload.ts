import { Code, OrvSdkError, ServerCode } from "../core/OrvSdkError.ts";
import { DocComponent } from "./DocComponent.ts";
import { DocDownloader } from "./DocDownloader.ts";
import type { DocEntity } from "./DocEntity.ts";
import { selectOfflineDocs, type OfflineDocs } from "./offlineRange.ts";
import type { OfflineProgress, SyncEditorDoc } from "./syncCallbacks.ts";

const MAX_ERRORS = 20;
/** Failures that concern one note only. */
const TOLERATED_CODES = new Set<number>([
  ServerCode.InvalidParams,
  ServerCode.NotExistError,
  ServerCode.UnzipError,
  Code.Internal,
  // How a download of bytes is refused.
  Code.NotFound,
]);

/** Fetches ahead the bodies that the user wants at hand without a network. */
export class OfflineDownload extends DocComponent {
  private readonly downloader = this.container.get(DocDownloader);

  async select(kbGuid: string, syncSetting: string): Promise<OfflineDocs> {
    return selectOfflineDocs(await this.docs.query({ kbGuid }), syncSetting);
  }

  async run(
    kbGuid: string,
    syncSetting: string,
    syncEditorDoc: SyncEditorDoc,
    progress: OfflineProgress,
  ): Promise<OfflineDocs> {
    const lists = await this.select(kbGuid, syncSetting);
    const { shouldDownloadDocs: selected, downloadedDocs: done } = lists;
    let errors = 0;
    const tolerate = (err: unknown, docGuid: string) => {
      if (!(err instanceof OrvSdkError && TOLERATED_CODES.has(err.code))) throw err;
      this.logger.error(`download doc data error: ${kbGuid} | ${docGuid}`, { class: "Sync", err });
      errors++;
    };

    for (const doc of lists.needDownloadDocs) {
      try {
        if (!(await this.download(doc, syncEditorDoc))) continue;
        done.push(doc);
        if (await progress(done.length, selected.length, false, doc)) return lists;
      } catch (err) {
        tolerate(err, doc.docGuid);
      }
      if (errors >= MAX_ERRORS) return lists;
    }
    await progress(done.length, selected.length, true);

    const selectedGuids = new Set(selected.map((doc) => doc.docGuid));
    for (const { docGuid, dataId } of await this.data.rows.query({ kbGuid, status: "serverDataModified" })) {
      if (!selectedGuids.has(docGuid)) continue;
      await this.downloader.downloadResource(kbGuid, docGuid, dataId).catch((err: unknown) => tolerate(err, docGuid));
      if (errors >= MAX_ERRORS) break;
    }
    return lists;
  }

  /** @returns Whether the note's body is now on the device. */
  private async download({ kbGuid, docGuid }: DocEntity, syncEditorDoc: SyncEditorDoc): Promise<boolean> {
    // The list may be minutes old by now.
    const doc = await this.docs.get(kbGuid, docGuid);
    if (doc?.status !== "serverDataModified") return true;
    if (!doc.isCollaboration) {
      await this.downloader.downloadDocumentData(kbGuid, docGuid, false);
      return true;
    }

    if (!(await syncEditorDoc(this.kb.kbServer, kbGuid, docGuid, false))) return false;
    await this.docs.transaction(async () => {
      const stored = await this.docs.get(kbGuid, docGuid);
      const unchanged = stored?.status === "serverDataModified" && stored.dataMd5 === doc.dataMd5;
      if (unchanged) await this.docs.update(kbGuid, docGuid, { status: "normal" });
    });
    return true;
  }
}
