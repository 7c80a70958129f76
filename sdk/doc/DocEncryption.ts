import type { CertEntity } from "../cert/CertEntity.ts";
import { openNote, sealNote, type NoteContent, type PackageLog } from "../cert/notePackage.ts";
import { constants, isBodyId } from "../core/constants.ts";
import { OrvCrypto, type RsaKey } from "../core/OrvCrypto.ts";
import { OrvSdkError } from "../core/OrvSdkError.ts";
import { newData, toBytes, type DataRow, type NewData, type NoteKey } from "../data/DataEntity.ts";
import type { DropData } from "../data/DataRepository.ts";
import { withNoteLock } from "../data/withNoteLock.ts";
import { DocComponent } from "./DocComponent.ts";
import { DocDownloader } from "./DocDownloader.ts";
import type { DocEntity } from "./DocEntity.ts";

/** What stands for a page while the note is locked. */
const SEALED_BASES = [
  [constants.BaseHtml, constants.BaseQmz],
  [constants.SentHtml, constants.SentQmz],
] as const;

export const isReadable = (row: DataRow) => row.dataType === "html" || row.dataType === "resource";

/**
 * Protected notes. One is locked while only its package is stored, and unlocked while its page is stored too.
 * The methods that take a password check it before they store anything.
 */
export class DocEncryption extends DocComponent {
  private readonly downloader = this.container.get(DocDownloader);
  private readonly log: PackageLog = {
    debug: (message) => this.debug(message),
    error: (message) => this.logger.error(message),
  };

  /**
   * Packs a page and its resources into the note's package, and stores nothing.
   * @param password Of a note that is unlocked there is nothing to check: the password may have been changed since.
   */
  async seal(page: NewData, resources: NewData[], password: string | undefined): Promise<NewData> {
    this.debug("start encrypt");
    const { n, e } = await (password === undefined
      ? this.container.get("cert.service").ensureCert(this.kb.bizGuid)
      : this.checkedCert(password));
    const html = await toBytes(page.data);
    this.debug("html pass");
    const files = new Map(resources.map(({ dataId, data }) => [dataId, data]));
    const sealed = await sealNote(html, files, { n, e }, this.log);
    this.debug("end encrypt");
    return newData(page, "document", constants.IndexQmz, sealed);
  }

  /** Store this when the readable copies of a note go while its text is unsent: it may have to be joined with another. */
  async sealBases(note: NoteKey): Promise<NewData[]> {
    const bases: NewData[] = [];
    for (const [pageId, dataId] of SEALED_BASES) {
      const page = await this.data.open(note, pageId);
      if (page) bases.push({ ...page, ...(await this.seal(page, [], undefined)), dataId });
    }
    return bases;
  }

  /**
   * Builds the package from the stored page and resources, which stay readable, and marks the note as protected.
   * @param change Further changes of the record, stored in the same transaction.
   */
  async encryptDoc(note: NoteKey, password: string, change?: (doc: DocEntity) => void): Promise<DocEntity> {
    await this.readServerRecord(note);
    const doc = await this.docs.ensure(note.kbGuid, note.docGuid);
    if (doc.isCollaboration) throw OrvSdkError.forbid("can not encrypt collaboration doc");
    await this.checkedCert(password);
    // Another device has been faster.
    if (doc.protected && !(await this.data.open(note, constants.IndexHtml)))
      return this.data.change(["docs"], () => this.docs.modify(note, (stored) => change?.(stored)));
    // The package becomes the only copy, so whatever is still on the server must be in it.
    if (!doc.protected) await this.fetchBodyIfMissing(doc);
    await this.downloader.completeResources(note);

    return withNoteLock(note.docGuid, async () => {
      const page = await this.data.ensure(note, constants.IndexHtml);
      const current = await this.docs.ensure(note.kbGuid, note.docGuid);
      const sealed = await this.seal(page, await this.data.openResources(note), password);
      const protect = () =>
        this.docs.modify(note, (stored) => {
          // A sync may have announced another text just now, which this one must not pass for.
          stored.dataMd5 = current.dataMd5;
          stored.setProtected(1);
          stored.updateAbstract();
          change?.(stored);
        });
      return this.data.change(["docs"], protect, [sealed, ...(await this.copyBase(current))]);
    });
  }

  /**
   * Also puts the text together with that of another device, if one has waited for the password.
   * @returns False when the note was unlocked already.
   */
  async decryptDoc(note: NoteKey, password: string): Promise<boolean> {
    const doc = await this.docs.ensure(note.kbGuid, note.docGuid);
    if (doc.isCollaboration) throw OrvSdkError.forbid("can not decrypt collaboration doc");
    if (!doc.protected) throw OrvSdkError.forbid("not protected doc");
    OrvSdkError.checkParam(password, "no password");
    this.debug("start decrypt");
    const privateKey = await this.privateKey(password);
    const isLocked = async () => !(await this.data.open(note, constants.IndexHtml));
    if (await isLocked()) await this.fetchBodyIfMissing(doc);

    return withNoteLock(note.docGuid, async () => {
      const wasLocked = await isLocked();
      if (wasLocked) await this.unpack(note, privateKey);
      try {
        await this.unpackBases(note, privateKey);
        await this.joinOther(note, privateKey);
      } catch (err) {
        // What others have sent must not keep the note from being read.
        this.logger.error("can't join the texts", { err });
      }
      return wasLocked;
    });
  }

  private async unpack(note: NoteKey, privateKey: Required<RsaKey>): Promise<void> {
    const sealed = await this.data.ensure(note, constants.IndexQmz);
    this.debug("qmz pass");
    const { page, resources } = await openNote(await toBytes(sealed.data), privateKey, this.log);
    resources.delete(constants.IndexQmz);
    const objects = Array.from(resources, ([name, bytes]) => newData(note, "resource", name, bytes));
    objects.push(newData(note, "html", constants.IndexHtml, page));
    // A sync may have found the package outdated meanwhile; its page must not pass for the current one.
    await this.data.change([], () => this.ensureRow(note, constants.IndexQmz), objects);
    this.debug("end decrypt");
  }

  /** Nothing for a package that the browser has evicted, or that was made for another certificate. */
  private async tryToOpen(note: NoteKey, dataId: string, key: Required<RsaKey>): Promise<NoteContent | undefined> {
    const sealed = await this.data.open(note, dataId);
    try {
      return sealed && (await openNote(await toBytes(sealed.data), key, this.log));
    } catch (err) {
      this.logger.error(`can't open ${dataId}`, { err });
      return undefined;
    }
  }

  private async unpackBases(note: NoteKey, privateKey: Required<RsaKey>): Promise<void> {
    for (const [pageId, dataId] of SEALED_BASES) {
      const row = await this.data.rows.get(note.kbGuid, note.docGuid, dataId);
      if (!row) continue;
      const base = await this.tryToOpen(note, dataId, privateKey);
      const objects = base ? [{ ...row, ...newData(note, "html", pageId, base.page) }] : [];
      await this.data.change([], (drop) => drop([row]), objects);
    }
  }

  /** Another device has written in the note, too, and its package has waited here for the password. */
  private async joinOther(note: NoteKey, privateKey: Required<RsaKey>): Promise<void> {
    if (!(await this.data.rows.get(note.kbGuid, note.docGuid, constants.OtherQmz))) return;
    const isEvicted = !(await this.data.open(note, constants.OtherQmz));
    const other = await this.tryToOpen(note, constants.OtherQmz, privateKey);
    const objects: NewData[] = [];
    if (other) {
      const doc = await this.docs.ensure(note.kbGuid, note.docGuid);
      const page = await this.data.ensure(note, constants.IndexHtml);
      const { next, base } = await this.joinPage(doc, page, { data: other.page });
      const resources = await this.data.openResources(note);
      const isKnown = (name: string) => isBodyId(name) || resources.some(({ dataId }) => dataId === name);
      const added = [...other.resources].flatMap(([name, bytes]) =>
        isKnown(name) ? [] : newData(note, "resource", name, bytes),
      );
      objects.push(next, base, ...added, await this.seal(next, [...resources, ...added], undefined));
    }
    const join = async (drop: DropData) => {
      await drop((await this.dataRows(note)).filter(({ dataId }) => dataId === constants.OtherQmz));
      await this.docs.modify(note, (stored) => {
        stored.dataChanged(true);
        // The server refuses ours once more, and the package is fetched again.
        if (isEvicted) stored.basedOn = [];
      });
    };
    await this.data.change(["docs"], join, objects);
  }

  /**
   * The content of the stored package. Stores nothing.
   * @param bizGuid Of the team whose certificate it was sealed for.
   */
  async unseal(note: NoteKey, password: string, bizGuid = this.kb.bizGuid): Promise<NoteContent> {
    const privateKey = await this.privateKey(password, bizGuid);
    const sealed = await this.data.ensure(note, constants.IndexQmz);
    return openNote(await toBytes(sealed.data), privateKey, this.log);
  }

  /**
   * The named resources from the stored package, for a save that arrives after another window has locked the note.
   * Stores nothing.
   */
  async unpackResources(note: NoteKey, names: string[], password: string): Promise<NewData[]> {
    if (names.length === 0 || (await this.data.open(note, constants.IndexHtml))) return [];
    if (!(await this.data.open(note, constants.IndexQmz))) return [];
    const { resources } = await this.unseal(note, password);
    return [...resources].flatMap(([name, bytes]) =>
      names.includes(name) ? newData(note, "resource", name, bytes) : [],
    );
  }

  /** Unlocks the note and gives up its package, so that it is uploaded as a page with resources again. */
  async unprotectDoc(note: NoteKey, password: string, change: (doc: DocEntity) => void): Promise<DocEntity> {
    await this.readServerRecord(note);
    // Another device has been faster.
    if (!(await this.docs.ensure(note.kbGuid, note.docGuid)).protected)
      return this.data.change(["docs"], () => this.docs.modify(note, change));
    await this.decryptDoc(note, password);
    const privateKey = await this.privateKey(password);
    return withNoteLock(note.docGuid, async () => {
      // A sync may have brought another device's text just now.
      await this.joinOther(note, privateKey);
      const base = await this.copyBase(await this.docs.ensure(note.kbGuid, note.docGuid));
      const unprotect = async (drop: DropData) => {
        await this.ensureRow(note, constants.IndexHtml);
        await drop((await this.dataRows(note)).filter((row) => row.dataType === "document"));
        return this.docs.modify(note, (stored) => {
          stored.setProtected(0);
          change(stored);
        });
      };
      return this.data.change(["docs"], unprotect, base);
    });
  }

  /** Locks the note again. */
  clearEncryptedDocCache(note: NoteKey): Promise<void> {
    this.debug("clear encrypted doc cache");
    return withNoteLock(note.docGuid, async () => {
      const doc = await this.docs.ensure(note.kbGuid, note.docGuid);
      if (!doc.protected) throw OrvSdkError.forbid("not protected doc");
      const bases = await this.sealBases(note).catch((err: unknown) => {
        // The note is locked all the same.
        this.logger.error("can't encrypt the page from which the text was made", { err });
        return [];
      });
      await this.data.change([], async (drop) => drop((await this.dataRows(note)).filter(isReadable)), bases);
    });
  }

  private async checkedCert(password: string, bizGuid = this.kb.bizGuid): Promise<CertEntity> {
    const cert = await this.container.get("cert.service").getAndCheck(password, bizGuid);
    this.debug("cert pass");
    return cert;
  }

  private async privateKey(password: string, bizGuid?: string): Promise<Required<RsaKey>> {
    const { n, e, d } = await this.checkedCert(password, bizGuid);
    const key = { n, e, d: await OrvCrypto.decryptD(d, password) };
    this.debug("cert d pass");
    return key;
  }

  /**
   * Another device may have written in the note since the last sync. Without a network, what this one has is encrypted, and
   * meets the other text when it goes up.
   */
  private async readServerRecord({ kbGuid, docGuid }: NoteKey): Promise<void> {
    try {
      await this.downloader.saveServerDocs([await this.docServer.getDoc(kbGuid, docGuid)]);
    } catch (error) {
      if (!OrvSdkError.isNetworkError(error) && !OrvSdkError.isRefusal(error)) throw error;
    }
  }

  private async fetchBodyIfMissing(doc: DocEntity): Promise<void> {
    if (doc.status !== "serverDataModified" && (await this.data.open(doc, this.bodyId(doc)))) return;
    await this.downloader.downloadDocumentData(doc.kbGuid, doc.docGuid, true);
  }

  private async ensureRow({ kbGuid, docGuid }: NoteKey, dataId: string): Promise<void> {
    if (!(await this.data.rows.get(kbGuid, docGuid, dataId))) throw OrvSdkError.notFound(dataId);
  }
}
