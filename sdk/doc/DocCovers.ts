import { constants } from "../core/constants.ts";
import { newData, toDataEntity, type DataEntity, type DataRow, type NewData } from "../data/DataEntity.ts";
import { withNoteLock } from "../data/withNoteLock.ts";
import { freshMark } from "./changeState.ts";
import { DocComponent } from "./DocComponent.ts";
import { RefusedUploads } from "./RefusedUploads.ts";
import type { SendNotice } from "./syncCallbacks.ts";
import { uploadEach } from "./uploadEach.ts";

/** Cover pictures. They synchronise apart from their notes, whose change state they never touch. */
export class DocCovers extends DocComponent {
  async getCoverImage(kbGuid: string, docGuid: string, remote: boolean): Promise<DataEntity> {
    const note = { kbGuid, docGuid };
    const stored = remote ? undefined : await this.data.open(note, constants.DocCover);
    if (stored) return toDataEntity(stored);

    const cover = await this.dataServer.downloadDocCover(kbGuid, docGuid);
    await withNoteLock(docGuid, async () => {
      const unsent = await this.data.open(note, constants.DocCover);
      if (!unsent || unsent.status === "normal") await this.data.put(cover);
    });
    return toDataEntity(cover);
  }

  saveCoverImage(kbGuid: string, docGuid: string, file: Blob): Promise<void> {
    return this.changeCover(newData({ kbGuid, docGuid }, "cover", constants.DocCover, file, "localDataModified"));
  }

  /** Leaves a row for the sync to act on, also when the picture was never fetched. */
  deleteCoverImage(kbGuid: string, docGuid: string): Promise<void> {
    return this.changeCover(newData({ kbGuid, docGuid }, "cover", constants.DocCover, new Uint8Array(), "delete"));
  }

  async uploadCovers(kbGuid: string, send: SendNotice): Promise<void> {
    const rows = [
      ...(await this.data.rows.query({ kbGuid, status: "localDataModified" })),
      ...(await this.data.rows.query({ kbGuid, status: "delete" })),
    ];
    await uploadEach(rows, 1, async (row) => {
      try {
        await this.uploadCover(row);
      } catch (error) {
        const { title = "" } = (await this.docs.get(kbGuid, row.docGuid)) ?? {};
        const upload = { kind: "cover", note: row, guid: row.docGuid, title } as const;
        await this.container.get(RefusedUploads).skip(error, upload, send);
      }
    });
  }

  private changeCover(cover: NewData): Promise<void> {
    return withNoteLock(cover.docGuid, async () => {
      await this.docs.ensure(cover.kbGuid, cover.docGuid);
      const count = () =>
        this.docs.modify(cover, (doc) => {
          doc.coverImage = cover.status === "delete" ? 0 : doc.coverImage + 1;
        });
      await this.data.change(["docs"], count, [{ ...cover, mark: freshMark() }]);
    });
  }

  private async uploadCover({ kbGuid, docGuid, dataId }: DataRow): Promise<void> {
    const sent = await withNoteLock(docGuid, () => this.data.open({ kbGuid, docGuid }, dataId));
    if (!sent) return;
    let coverImage = 0;
    if (sent.status === "delete") await this.dataServer.deleteDocCover(kbGuid, docGuid);
    else coverImage = await this.dataServer.uploadDocCover(kbGuid, docGuid, sent.data, dataId);

    await this.data.change(["docs"], async (drop) => {
      const stored = await this.data.rows.get(kbGuid, docGuid, dataId);
      if (!stored || stored.mark !== sent.mark) return;
      if (sent.status === "delete") await drop([stored]);
      else await this.data.rows.update(kbGuid, docGuid, dataId, { status: "normal" });
      await this.docs.update(kbGuid, docGuid, { coverImage });
    });
  }
}
