import { union } from "es-toolkit";
import { isLiteNote } from "../../base/index.ts";
import { constants, isBodyId } from "../core/constants.ts";
import { Code, OrvSdkError, ServerCode, ServerExtern } from "../core/OrvSdkError.ts";
import { type DataRow, newData, type NewData, type NoteKey } from "../data/DataEntity.ts";
import type { StoredData } from "../data/DataRepository.ts";
import { withNoteLock } from "../data/withNoteLock.ts";
import { hasSameText } from "./changeState.ts";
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
  /** Its text can't go up before the note is unlocked here. */
  isLocked?: boolean;
}

/** An encrypted package, and its mark. */
interface OtherBody {
  sealed: NewData;
  dataMd5: string;
}

/** What becomes of a body that the server's has overtaken. */
interface Joined {
  objects: NewData[];
  basedOn: string[];
  hasTheirs: boolean;
}

/** @param queued As it was before the server was asked. Another sync may have brought a newer record than `theirs` since. */
function canJoin(queued: DocEntity, { type }: DocEntity, theirs: DocEntity): boolean {
  // The server may have been put back to a backup, and nobody has deleted what it lacks.
  return isLiteNote(theirs.type) === isLiteNote(type) && theirs.version >= queued.version;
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
      if (!isDeleted && (await this.data.rows.get(doc.kbGuid, doc.docGuid, constants.OtherQmz))) {
        doc.status = "localInfoModified";
        return { doc, resources: [], isLocked: true };
      }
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
    // Also for a package that is too large: the answer tells of what other devices have written.
    const { key = "" } = await this.docServer.uploadDocInfo(doc.kbGuid, doc);
    const data = new Blob([sealed.data]);
    // The server refuses it so, but only after its last part, and at each sync anew.
    if (data.size > constants.FileSizeLimit)
      throw new OrvSdkError(Code.LimitError, "The file is too large", ServerExtern.UploadFileExceedLimit, true);
    await this.dataServer.uploadFile(doc.kbGuid, doc.docGuid, doc.docGuid, "document", key, data, constants.IndexQmz);
  }

  /**
   * Another device has encrypted the note since this page was written, or decrypted it: then what was written here for an
   * encrypted note keeps it one. Packing the page needs no password, and leaves the note locked.
   * @param queued Changed too: of a deleted note it is the only record.
   */
  protect(queued: DocEntity): Promise<void> {
    return withNoteLock(queued.docGuid, async () => {
      const stored = await this.docs.get(queued.kbGuid, queued.docGuid);
      if ((stored ?? queued).protected) {
        const claim = (doc: DocEntity) => {
          // Without a list, all fields count as changed.
          if (doc.changedFields) doc.changedFields = union(doc.changedFields, ["protected"]);
        };
        if (stored) await this.docs.modify(queued, claim);
        return claim(queued);
      }
      const page = await this.data.ensure(queued, constants.IndexHtml);
      const listed = await this.listResources(queued);
      const resources = await this.fetchAbsent(listed);
      const sealed = await this.seal(page, resources);
      const bases = await this.container.get(DocEncryption).sealBases(queued);
      const protect = (doc: DocEntity) => {
        doc.setProtected(1);
        doc.updateAbstract();
        // What this device has never fetched is only in the other's package by now, which must not be replaced.
        if (resources.length < listed.length) doc.basedOn = [];
      };
      await this.data.change(
        ["docs"],
        async (drop) => {
          await drop((await this.dataRows(queued)).filter(isReadable));
          if (stored) await this.docs.modify(queued, protect);
        },
        [sealed, ...bases],
      );
      protect(queued);
    });
  }

  /**
   * There is another body on the server than this device had from it. Puts both texts together here, for the next upload. If
   * one of them is locked, they wait for the password. Where they can't be joined, the next upload replaces theirs.
   * @param queued Changed too: of a deleted note it is the only record.
   */
  async takeInNewer(queued: DocEntity): Promise<void> {
    const server = await this.docServer.downloadDocData(queued.kbGuid, queued.docGuid);
    // That of a server that was put back to a backup is only replaced, unless another device comes first.
    const isOlder = server.doc.version < queued.version;
    if (server.doc.protected && !isOlder) {
      if (await this.giveWay(queued, server.doc)) return;
      // The encryption was taken off here. Only an encrypted note can go back to an encrypted text.
      await this.protect(queued);
    }
    if (await this.goOn(queued, server.doc)) return;
    // Before the lock, for which each save waits.
    const other = isOlder ? undefined : await this.fetchOther(queued, server);
    await withNoteLock(queued.docGuid, async () => {
      const stored = await this.docs.get(queued.kbGuid, queued.docGuid);
      const doc = stored ?? queued;
      const joined = canJoin(queued, doc, server.doc) ? await this.join(doc, server, other) : undefined;
      const change = (doc: DocEntity) => {
        // By its new mark the views that show the note know that there is more to read.
        const { hasServerText } = doc;
        if (joined?.hasTheirs) {
          doc.dataChanged(true);
          doc.dataModified = Math.max(doc.dataModified, server.doc.dataModified);
          // The server's follows.
          doc.abstractText = undefined;
        }
        doc.hasServerText = hasServerText;
        doc.basedOn = joined?.basedOn ?? (isOlder ? [server.doc.dataMd5] : undefined);
        doc.keepKind(server.doc);
      };
      await this.data.change(
        ["docs"],
        async (drop) => {
          const isSettled = ({ dataId }: DataRow) => dataId === constants.SentHtml || dataId === constants.SentQmz;
          await drop((await this.dataRows(queued)).filter(isSettled));
          if (stored) await this.docs.modify(queued, change);
        },
        joined?.objects,
      );
      change(queued);
    });
  }

  /** For when others have only encrypted the note or decrypted it: their text is the one from which this one was made. */
  private goOn(queued: DocEntity, { dataMd5 }: DocEntity): Promise<boolean> {
    return withNoteLock(queued.docGuid, async () => {
      const stored = await this.docs.get(queued.kbGuid, queued.docGuid);
      if (!hasSameText(dataMd5, (stored ?? queued).basedOn ?? [])) return false;
      queued.basedOn = [dataMd5];
      if (stored) await this.docs.update(queued.kbGuid, queued.docGuid, { basedOn: [dataMd5] });
      return true;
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

  /** What can't be read here, and what must not stay readable beside an encrypted text. */
  private async fetchOther(queued: DocEntity, server: DownloadedDoc): Promise<OtherBody | undefined> {
    const { kbGuid, docGuid, dataMd5 } = server.doc;
    if (!server.htmlEntity)
      return { sealed: await this.dataServer.downloadFile(kbGuid, docGuid, constants.IndexQmz, "document"), dataMd5 };
    const doc = (await this.docs.get(kbGuid, docGuid)) ?? queued;
    if (!doc.protected) return undefined;
    const isReadable = doc.hasServerText || (await this.data.open(doc, constants.IndexHtml));
    return isReadable && canJoin(queued, doc, server.doc)
      ? undefined
      : this.encrypt(server.doc, server.htmlEntity, server.resources);
  }

  /**
   * Theirs may have been made from what went up from here last, though its answer was lost: then that takes the place of the
   * base. Where the server can't tell, a text may stand twice, but none passes for deleted.
   */
  private async findArrived(doc: DocEntity, lineage: string[] = []): Promise<NewData[]> {
    const { IndexHtml, SentHtml, BaseHtml, IndexQmz, SentQmz, BaseQmz } = constants;
    const page = await this.data.open(doc, IndexHtml);
    const [sentId, baseId] = page ? [SentHtml, BaseHtml] : [SentQmz, BaseQmz];
    const present = page ?? (await this.data.open(doc, IndexQmz));
    const bodies = [present && { ...present, mark: doc.dataMd5 }, await this.data.open(doc, sentId)];
    const isKnown = (mark = "") => lineage.some((other) => hasSameText(other, [mark]));
    const arrived = bodies.find((body) => body && isKnown(body.mark));
    return arrived ? [newData(doc, arrived.dataType, baseId, arrived.data)] : [];
  }

  /** @param other Theirs, if it is encrypted. */
  private async join(doc: DocEntity, server: DownloadedDoc, other?: OtherBody): Promise<Joined> {
    const { doc: theirs, htmlEntity, resources = [] } = server;
    const page = await this.data.open(doc, constants.IndexHtml);
    const basedOn = [other?.dataMd5 ?? theirs.dataMd5];
    if (htmlEntity && !page && doc.hasServerText)
      return { objects: [await this.seal(htmlEntity, listAbsent(doc, resources))], basedOn, hasTheirs: true };
    const arrived = await this.findArrived(doc, server.lineage);
    // Only who unlocks the note has the password, so `DocEncryption` joins the texts then.
    if (other && doc.protected && !(htmlEntity && page))
      return { objects: [...arrived, { ...other.sealed, dataId: constants.OtherQmz }], basedOn, hasTheirs: true };
    // It was locked just now, or its encryption cancelled. The server refuses it once more.
    if (!htmlEntity || !page) return { objects: arrived, basedOn: doc.basedOn ?? [], hasTheirs: false };

    const { next, base, hasTheirs } = await this.joinPage(doc, page, htmlEntity, arrived[0]);
    const listed = await this.listResources(doc);
    const lacking = listAbsent(doc, resources).filter(
      ({ dataId }) => !listed.some((resource) => resource.dataId === dataId),
    );
    // An encrypted note's files are nowhere else, and the next save packs them from here.
    const added = doc.protected ? await this.fetchAbsent(lacking) : lacking;
    const objects = [next, base, ...added];
    if (doc.protected) objects.push(await this.seal(next, [...listed, ...added]));
    return { objects, basedOn, hasTheirs };
  }

  /** The history of an encrypted note has no readable texts: one that gives way to it would be gone. */
  private async encrypt(doc: DocEntity, page: NewData, resources: DownloadedDoc["resources"] = []): Promise<OtherBody> {
    const sealed = await this.seal(page, listAbsent(doc, resources));
    const record = doc.clone();
    record.setProtected(1);
    await this.sendPackage(record, sealed);
    return { sealed, dataMd5: record.dataMd5 };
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
