import { isLiteNote } from "../../base/index.ts";
import { constants, isBodyId } from "../core/constants.ts";
import { Code, OrvSdkError, ServerCode } from "../core/OrvSdkError.ts";
import { OrvTools } from "../core/OrvTools.ts";
import { type DataRow, newData, type NewData, type NoteKey, toBytes } from "../data/DataEntity.ts";
import type { StoredData } from "../data/DataRepository.ts";
import { withNoteLock } from "../data/withNoteLock.ts";
import { mergePages } from "../merge/mergePages.ts";
import { goesOnFrom } from "../merge/readWords.ts";
import { DocComponent } from "./DocComponent.ts";
import { DocEncryption, isReadable } from "./DocEncryption.ts";
import type { DocEntity } from "./DocEntity.ts";
import type { DownloadedDoc, ResourceInfo } from "./DocServer.ts";

/** How many uploads without an answer a note remembers. */
const MAX_TRIED = 20;

/** A record and the body that belongs to it, read at one moment. */
interface Outgoing {
  doc: DocEntity;
  body?: StoredData;
  resources: StoredData[];
}

async function textOf({ data }: Pick<NewData, "data">): Promise<string> {
  return OrvTools.arrayBufferToString(await toBytes(data));
}

/** Placeholders for the resources of a note that the server has. */
function listAbsent(note: NoteKey, resources: Pick<ResourceInfo, "name">[]): StoredData[] {
  return resources
    .filter(({ name }) => !isBodyId(name))
    .map(({ name }) => ({ ...newData(note, "resource", name, new Blob(), "serverDataModified"), data: new Blob() }));
}

/** The bodies that wait for upload, and what they become when others have changed the note meanwhile. */
export class OutgoingBodies extends DocComponent {
  /** Reads the note anew: while it waited for its turn it may have been changed, encrypted or deleted. */
  read(queued: DocEntity, bodyWanted: boolean, isDeleted: boolean): Promise<Outgoing | undefined> {
    return withNoteLock(queued.docGuid, async () => {
      const doc = isDeleted ? queued.clone() : await this.docs.get(queued.kbGuid, queued.docGuid);
      if (!doc?.localModified) return undefined;
      if (doc.isCollaboration) doc.status = "localInfoModified";
      else if (bodyWanted) doc.status = "localDataModified";
      if (doc.status === "localInfoModified") return { doc, resources: [] };
      const body = await this.data.ensure(doc, this.bodyId(doc));
      if (doc.basedOn) {
        // The answer may be lost, and then the next one replaces this one.
        const [first, ...tried] = new Set([...doc.basedOn, doc.dataMd5]);
        doc.basedOn = [first ?? doc.dataMd5, ...tried.slice(-MAX_TRIED)];
        await this.docs.update(doc.kbGuid, doc.docGuid, { basedOn: doc.basedOn });
      }
      return { doc, body, resources: doc.protected ? [] : await this.listResources(doc) };
    });
  }

  async sendPackage(doc: DocEntity, sealed: Pick<NewData, "data">): Promise<void> {
    const { key = "" } = await this.docServer.uploadDocInfo(doc.kbGuid, doc);
    const data = new Blob([sealed.data]);
    await this.dataServer.uploadFile(doc.kbGuid, doc.docGuid, doc.docGuid, "document", key, data, constants.IndexQmz);
  }

  /**
   * Another device has encrypted the note since this page was written. Packing it needs no password, and leaves the note
   * locked.
   * @param queued Changed too: of a deleted note it is the only record.
   */
  protect(queued: DocEntity): Promise<void> {
    return withNoteLock(queued.docGuid, async () => {
      const stored = await this.docs.get(queued.kbGuid, queued.docGuid);
      if ((stored ?? queued).protected) return;
      const page = await this.data.ensure(queued, constants.IndexHtml);
      const sealed = await this.seal(page, await this.listResources(queued));
      const protect = (doc: DocEntity) => {
        doc.setProtected(1);
        doc.updateAbstract();
      };
      await this.data.change(
        ["docs"],
        async (drop) => {
          await drop((await this.dataRows(queued)).filter(isReadable));
          if (stored) await this.docs.modify(queued, protect);
        },
        [sealed],
      );
      protect(queued);
    });
  }

  /**
   * Others have written in the note since this device had its body from the server. Puts both texts together here, for the
   * next upload. Where that can't be done, as with encrypted texts, the next upload replaces theirs.
   * @param queued Changed too: of a deleted note it is the only record.
   */
  async takeInNewer(queued: DocEntity): Promise<void> {
    const server = await this.docServer.downloadDocData(queued.kbGuid, queued.docGuid);
    if (server.doc.protected) {
      if (await this.giveWay(queued, server.doc)) return;
      // The encryption was taken off here. Only an encrypted note can go back to an encrypted text.
      await this.protect(queued);
    }
    await withNoteLock(queued.docGuid, async () => {
      const stored = await this.docs.get(queued.kbGuid, queued.docGuid);
      const merged = await this.merge(stored ?? queued, server);
      if (!merged && (stored ?? queued).protected) await this.keepInHistory(server);
      const change = (doc: DocEntity) => {
        // By its new mark the views that show the note know that there is more to read.
        const { hasServerText } = doc;
        if (merged?.hasTheirs) doc.dataChanged(true);
        doc.hasServerText = hasServerText;
        doc.basedOn = merged && [server.doc.dataMd5];
        doc.keepKind(server.doc);
      };
      await this.data.change(
        ["docs"],
        async (drop) => {
          await drop((await this.dataRows(queued)).filter(({ dataId }) => dataId === constants.SentHtml));
          if (stored) await this.docs.modify(queued, change);
        },
        merged?.objects,
      );
      change(queued);
    });
  }

  /** For a newer text that is encrypted, when this device has written none: then there is nothing to send but the record. */
  private giveWay(queued: DocEntity, { dataMd5 }: DocEntity): Promise<boolean> {
    return withNoteLock(queued.docGuid, async () => {
      const stored = await this.docs.get(queued.kbGuid, queued.docGuid);
      if (!(stored ?? queued).hasServerText) return false;
      const change = (doc: DocEntity) => {
        const changedFields = doc.changedFields?.filter((name) => name !== "protected");
        const settled = { basedOn: undefined, hasServerText: undefined, status: "localInfoModified" } as const;
        Object.assign(doc, { protected: 1, dataMd5, changedFields, ...settled });
        doc.updateAbstract();
      };
      await this.data.change(["docs"], async (drop) => {
        await drop((await this.dataRows(queued)).filter((row) => isReadable(row) || row.dataType === "document"));
        if (stored) await this.docs.modify(queued, change);
      });
      change(queued);
      return true;
    });
  }

  async fetchIfStillThere({ kbGuid, docGuid, dataId }: StoredData): Promise<Blob | undefined> {
    try {
      return new Blob([(await this.dataServer.downloadFile(kbGuid, docGuid, dataId, "resource")).data]);
    } catch (error) {
      const codes: number[] = [ServerCode.NotExistError, Code.NotFound];
      if (error instanceof OrvSdkError && codes.includes(error.code)) return undefined;
      throw error;
    }
  }

  private async merge(
    doc: DocEntity,
    { doc: theirs, htmlEntity, resources = [] }: DownloadedDoc,
  ): Promise<{ objects: NewData[]; hasTheirs: boolean } | undefined> {
    const page = await this.data.open(doc, constants.IndexHtml);
    if (!htmlEntity || isLiteNote(theirs.type) !== isLiteNote(doc.type)) return undefined;
    // The server was put back to a backup, and nobody has deleted what it lacks.
    if (theirs.version < doc.version) return undefined;
    if (!page) {
      if (!doc.hasServerText) return undefined;
      return { objects: [await this.seal(htmlEntity, listAbsent(doc, resources))], hasTheirs: true };
    }

    const [mine, others] = [await textOf(page), await textOf(htmlEntity)];
    const html = doc.hasServerText ? others : mergePages(doc.type, await this.findBase(doc, others), others, mine);
    const next = newData(doc, "html", constants.IndexHtml, new Blob([html]));
    const listed = await this.listResources(doc);
    const lacking = listAbsent(doc, resources).filter(
      ({ dataId }) => !listed.some((resource) => resource.dataId === dataId),
    );
    // An encrypted note's files are nowhere else, and the next save packs them from here.
    const added = doc.protected ? await this.fetchAbsent(lacking) : lacking;
    const objects = [next, newData(doc, "html", constants.BaseHtml, htmlEntity.data), ...added];
    if (doc.protected) objects.push(await this.seal(next, [...listed, ...added]));
    return { objects, hasTheirs: html !== mine };
  }

  /** An encrypted note has no readable history: a text that gives way to one would be gone. So it is encrypted first. */
  private async keepInHistory({ doc, htmlEntity, resources = [] }: DownloadedDoc): Promise<void> {
    if (!htmlEntity) return;
    const sealed = await this.seal(htmlEntity, listAbsent(doc, resources));
    const record = doc.clone();
    record.setProtected(1);
    await this.sendPackage(record, sealed);
  }

  /** What the server's page and ours were both made from, if it is still known. */
  private async findBase(doc: DocEntity, others: string): Promise<string | undefined> {
    const [base, sent] = await Promise.all(
      [constants.BaseHtml, constants.SentHtml].map(async (dataId) => {
        const page = await this.data.open(doc, dataId);
        return page && textOf(page);
      }),
    );
    return sent !== undefined && goesOnFrom(sent, base ?? "", others) ? sent : base;
  }

  private async seal(page: NewData, listed: StoredData[]): Promise<NewData> {
    return this.container.get(DocEncryption).seal(page, await this.fetchAbsent(listed), undefined);
  }

  /** Another device may have removed some of the resources that this one has only listed. */
  private async fetchAbsent(listed: StoredData[]): Promise<StoredData[]> {
    const resources: StoredData[] = [];
    for (const resource of listed) {
      const data = resource.status === "normal" ? resource.data : await this.fetchIfStillThere(resource);
      if (data) resources.push({ ...resource, status: "normal", data });
    }
    return resources;
  }

  /** A resource whose bytes the browser has evicted is listed as a placeholder, or the server would drop it too. */
  private async listResources({ kbGuid, docGuid }: DocEntity): Promise<StoredData[]> {
    const open = async (row: DataRow): Promise<StoredData> =>
      (await this.data.open(row, row.dataId)) ?? { ...row, status: "serverDataModified", data: new Blob() };
    return Promise.all((await this.data.rows.query({ kbGuid, docGuid, dataType: "resource" })).map(open));
  }
}
