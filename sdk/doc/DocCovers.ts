import { compact } from "es-toolkit";
import { constants } from "../core/constants.ts";
import { OrvSdkError } from "../core/OrvSdkError.ts";
import {
  newData,
  type NoteKey,
  toDataEntity,
  type DataEntity,
  type DataRow,
  type NewData,
} from "../data/DataEntity.ts";
import { withNoteLock, withNoteLocks } from "../data/withNoteLock.ts";
import { freshMark } from "./changeState.ts";
import { DocComponent } from "./DocComponent.ts";
import type { DocEntity } from "./DocEntity.ts";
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

  async saveCoverImage(kbGuid: string, docGuid: string, file: Blob): Promise<void> {
    await this.changeCovers([{ kbGuid, docGuid }], file, "localDataModified");
  }

  /**
   * Leaves rows for the sync to act on, also where the picture was never fetched. All in one step.
   * @returns The notes.
   */
  deleteCoverImage(kbGuid: string, ...docGuids: string[]): Promise<DocEntity[]> {
    const notes = docGuids.map((docGuid) => ({ kbGuid, docGuid }));
    return this.changeCovers(notes, new Uint8Array(), "delete");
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

  /** @throws OrvSdkError NotFound when none of the notes is stored. */
  private changeCovers(notes: NoteKey[], file: NewData["data"], status: DataRow["status"]): Promise<DocEntity[]> {
    const guids = notes.map(({ docGuid }) => docGuid);
    return withNoteLocks(guids, async () => {
      const stored = compact(await this.docs.getMany(notes.map(({ kbGuid, docGuid }) => [kbGuid, docGuid])));
      if (stored.length === 0) throw OrvSdkError.notFound("no local doc");
      const count = () =>
        this.docs.modifyMany(stored, (doc) => {
          doc.coverImage = status === "delete" ? 0 : doc.coverImage + 1;
        });
      const toCover = (note: NoteKey) => ({
        ...newData(note, "cover", constants.DocCover, file, status),
        mark: freshMark(),
      });
      return this.data.change(["docs"], count, stored.map(toCover));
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
