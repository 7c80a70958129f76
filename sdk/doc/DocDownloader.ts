import { constants, isBaseId, isBodyId } from "../core/constants.ts";
import { OrvSdkError } from "../core/OrvSdkError.ts";
import { contentHash } from "../data/contentHash.ts";
import {
  newData,
  toDataEntity,
  type DataEntity,
  type DataRow,
  type NewData,
  type NoteKey,
} from "../data/DataEntity.ts";
import { withNoteLock } from "../data/withNoteLock.ts";
import { DeletedRepository } from "../deleted/DeletedRepository.ts";
import { copyParams } from "../param/copyParams.ts";
import { DocParamRepository } from "../param/DocParamRepository.ts";
import { DocComponent } from "./DocComponent.ts";
import type { DocEntity } from "./DocEntity.ts";
import type { DownloadedDoc, ResourceInfo } from "./DocServer.ts";
import { mergeDownloadedDoc, mergeServerDoc, type DocMerge } from "./mergeServerDoc.ts";
import type { AnnounceNote } from "./syncCallbacks.ts";

/** How often a body is fetched when the note keeps changing during the download. */
const MAX_BODY_DOWNLOADS = 3;

/** Ends the transaction of a body download that a newer body has overtaken. */
class OvertakenError extends Error {}

/** The object has arrived, but the device can't store it: its disk may be full. Who only shows it can take it from here. */
export class UnstorableError extends Error {
  constructor(
    readonly object: NewData,
    cause: unknown,
  ) {
    super(`The device can't store ${object.dataId}`, { cause });
  }

  static objectOf(error: unknown): NewData {
    if (error instanceof UnstorableError) return error.object;
    throw error;
  }
}

function isOutdated(row: DataRow, { record, bodyOutdated, coverOutdated }: DocMerge): boolean {
  if (row.dataType === "cover") return coverOutdated;
  if (row.dataType === "html" || row.dataType === "document") return bodyOutdated;
  // Resources keep their names from version to version, but those of a protected note must not stay readable.
  return row.dataType === "resource" && bodyOutdated && Boolean(record?.protected);
}

/** Brings note records, bodies and resources from the server, without ever replacing a change made here. */
export class DocDownloader extends DocComponent {
  private readonly deletions = this.container.get(DeletedRepository);
  private readonly params = this.container.get(DocParamRepository);

  async downloadDocuments(
    kbGuid: string,
    version: number,
    count: number,
    announceNote: AnnounceNote,
  ): Promise<DocEntity[]> {
    const start = Date.now();
    const page = await this.docServer.getDocsByVersion(kbGuid, version, count);
    const answered = Date.now();
    await this.saveServerDocs(page);
    for (const doc of page) if (!doc.isCollaboration) await announceNote(kbGuid, doc.docGuid, doc.title, doc.version);
    const times = `server: ${answered - start}, local: ${Date.now() - answered}`;
    this.logger.debug(`download docs, ${times}, count: ${page.length},`, { tag: "performance" });
    return page;
  }

  /** Merges records of the server in one transaction, with one bulk read and one bulk write of the notes. */
  async saveServerDocs(serverDocs: DocEntity[]): Promise<void> {
    if (serverDocs.length === 0) return;
    await this.data.change(["docs", "deleted", "docParams"], async (drop) => {
      const keys = serverDocs.map((doc): [string, string] => [doc.kbGuid, doc.docGuid]);
      const stored = await this.docs.getMany(keys);
      const deletedHere = await this.deletions.getMany(keys);
      const merges = new Map<string, DocMerge>();
      const added: DocEntity[] = [];
      for (const [index, server] of serverDocs.entries()) {
        if (deletedHere[index]) continue;
        const merge = mergeServerDoc(stored[index], server);
        merges.set(server.docGuid, merge);
        if (!stored[index] && merge.record) added.push(merge.record);
      }

      // A note that comes back from the trash finds its parameters already here.
      copyParams(await this.params.queryNotes(added), added);

      const changed = serverDocs.filter(({ docGuid }) => {
        const merge = merges.get(docGuid);
        return merge?.bodyOutdated || merge?.coverOutdated;
      });
      const outdated: DataRow[] = [];
      for (const row of await this.data.rows.queryNotes(changed)) {
        const merge = merges.get(row.docGuid);
        if (!merge || !isOutdated(row, merge)) continue;
        if (row.dataType !== "cover" || row.status === "normal") outdated.push(row);
        // The cover was changed here and is still to be sent: the record must go on saying whether there is one.
        else if (merge.record) merge.record.coverImage = row.status === "delete" ? 0 : merge.record.coverImage + 1;
      }
      await drop(outdated);
      await this.docs.putDirect([...merges.values()].flatMap(({ record }) => record ?? []));
    });
  }

  /** @param resourcesLater Leave placeholders for the resources, so that opening a note fetches only its page. */
  async downloadDocumentData(kbGuid: string, docGuid: string, resourcesLater: boolean): Promise<void> {
    const note = { kbGuid, docGuid };
    for (let attempt = 1; attempt <= MAX_BODY_DOWNLOADS; attempt++) {
      const before = await this.docs.get(kbGuid, docGuid);
      const answer = await this.docServer.downloadDocData(kbGuid, docGuid);
      const objects = await this.fetchBody(note, answer, resourcesLater);
      try {
        return await withNoteLock(docGuid, () => this.storeBody(note, before, answer, objects));
      } catch (error) {
        if (error instanceof OvertakenError) continue;
        throw answer.htmlEntity ? new UnstorableError(answer.htmlEntity, error) : error;
      }
    }
    throw OrvSdkError.internal(`doc keeps changing: ${docGuid}`);
  }

  /** Gives the stored resource unless it is missing or a placeholder. */
  async getResource(kbGuid: string, docGuid: string, name: string, remote = false): Promise<DataEntity> {
    const stored = remote ? undefined : await this.data.open({ kbGuid, docGuid }, name);
    // The name comes from the note's markup, and must not reach the note's page or packages.
    if (stored && stored.dataType !== "resource") throw OrvSdkError.notFound(name);
    if (stored?.status === "normal") return toDataEntity(stored);
    return toDataEntity(
      await this.downloadResource(kbGuid, docGuid, name, remote).catch((error: unknown) =>
        UnstorableError.objectOf(error),
      ),
    );
  }

  /** Fetches the bytes of a note's placeholders, and of resources that the browser has evicted. */
  async completeResources({ kbGuid, docGuid }: NoteKey): Promise<void> {
    const complete = async (row: DataRow) => {
      if (row.status === "normal" && (await this.data.open(row, row.dataId))) return;
      await this.downloadResource(kbGuid, docGuid, row.dataId);
    };
    await Promise.all((await this.data.rows.query({ kbGuid, docGuid, dataType: "resource" })).map(complete));
  }

  async downloadResource(kbGuid: string, docGuid: string, name: string, replace = false): Promise<NewData> {
    const resource = await this.dataServer.downloadFile(kbGuid, docGuid, name, "resource");
    return withNoteLock(docGuid, async () => {
      const stored = await this.data.open(resource, name);
      if (stored?.dataType === "resource" && stored.status === "normal" && !replace) return stored;
      const doc = await this.docs.get(kbGuid, docGuid);
      if (doc && !doc.protected && !isReserved(name, stored))
        await this.data.put(resource).catch((error: unknown) => {
          throw new UnstorableError(resource, error);
        });
      return resource;
    });
  }

  private async fetchBody(note: NoteKey, answer: DownloadedDoc, resourcesLater: boolean): Promise<NewData[]> {
    const { kbGuid, docGuid } = note;
    if (answer.url) return [await this.dataServer.downloadFile(kbGuid, docGuid, constants.IndexQmz, "document")];
    if (!answer.htmlEntity) throw OrvSdkError.internal("unknown result", "", true);

    const rows = new Map((await this.dataRows(note)).map((row) => [row.dataId, row]));
    const stored = new Map((await this.data.openResources(note)).map(({ dataId, data }) => [dataId, data]));
    const objects: NewData[] = [];
    for (const { name, ...listed } of answer.resources ?? []) {
      if (isReserved(name, rows.get(name)) || (await isSameContent(stored.get(name), listed))) continue;
      objects.push(
        resourcesLater
          ? newData(note, "resource", name, new Uint8Array(), "serverDataModified")
          : await this.dataServer.downloadFile(kbGuid, docGuid, name, "resource"),
      );
    }
    return [...objects, answer.htmlEntity];
  }

  /** @param before The stored record as it was when the download began. */
  private async storeBody(note: NoteKey, before: DocEntity | undefined, answer: DownloadedDoc, objects: NewData[]) {
    const current = await this.docs.get(note.kbGuid, note.docGuid);
    if (before && !current) return;
    if (current?.status === "localDataModified" && (await this.data.open(note, this.bodyId(current)))) return;

    const checkNotOvertaken = (doc: DocEntity | undefined) => {
      if (doc?.dataMd5 !== before?.dataMd5 && doc?.dataMd5 !== answer.doc.dataMd5) throw new OvertakenError();
    };
    checkNotOvertaken(current);

    const listed = answer.resources && new Set(answer.resources.map(({ name }) => name));
    const isLeftOver = (row: DataRow, stored: DocEntity | undefined) => {
      if (isBaseId(row.dataId) || row.dataId === constants.OtherQmz) return true;
      // Once the record is replaced, no merge can tell any more that the cover has changed.
      if (row.dataType === "cover") return row.status === "normal" && stored?.coverImage !== answer.doc.coverImage;
      const bodyChanged = stored?.dataMd5 !== answer.doc.dataMd5;
      if (answer.url) return bodyChanged && (row.dataType === "html" || row.dataType === "resource");
      if (row.dataType === "resource") return !row.newSince && listed?.has(row.dataId) === false;
      return row.dataType === "document";
    };
    await this.data.change(
      ["docs"],
      async (drop) => {
        // Merges and renames take no lock, so the record is read once more inside the transaction.
        const stored = await this.docs.get(note.kbGuid, note.docGuid);
        checkNotOvertaken(stored);
        await drop((await this.dataRows(note)).filter((row) => isLeftOver(row, stored)));
        await this.docs.put(mergeDownloadedDoc(stored, answer.doc));
      },
      objects,
    );
  }
}

/** False for a placeholder, and for a resource that was replaced under its name, as far as the server tells. */
async function isSameContent(stored: Blob | undefined, { size, hash }: Partial<ResourceInfo>): Promise<boolean> {
  if (!stored || (size !== undefined && size !== stored.size)) return false;
  return hash === undefined || hash === (await contentHash(stored));
}

/** Whether a resource of this name would take the place of another kind of object. */
function isReserved(name: string, stored?: DataRow): boolean {
  return isBodyId(name) || (stored !== undefined && stored.dataType !== "resource");
}
