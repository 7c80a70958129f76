import { sumBy } from "es-toolkit";
import { constants, isBodyId } from "../core/constants.ts";
import { Code, Extern, OrvSdkError } from "../core/OrvSdkError.ts";
import { OrvTools, type Bytes } from "../core/OrvTools.ts";
import { type DataRow, newData, type NewData, type NoteKey } from "../data/DataEntity.ts";
import { withNoteLock } from "../data/withNoteLock.ts";
import { DocComponent } from "./DocComponent.ts";
import { DocEncryption } from "./DocEncryption.ts";
import { DocEntity, type NewDocFields } from "./DocEntity.ts";

interface NoteResource {
  name: string;
  buffer: Bytes | ArrayBuffer;
}

export interface CreateDocParams extends NewDocFields {
  /** Required unless the note is co-edited. */
  html?: string;
  /** Source of the abstract. */
  plainText?: string;
  /** A function is called when its turn comes, so that not all resources are in memory at once. */
  resources?: (NoteResource | (() => NoteResource | Promise<NoteResource>))[];
  /** For text that its own note doesn't take any more: two devices may have filled that one beyond the limit. */
  mayBeOverfull?: boolean;
}

export interface InfoChanges {
  title?: string;
  tags?: string;
  category?: string;
  markers?: string;
  type?: string | null;
  url?: string | null;
}

export interface DocChanges extends InfoChanges {
  protected?: number;
  /** The certificate's password; needed when `protected` changes. */
  password?: string;
}

export interface SaveHtmlOptions {
  /** The certificate's password; needed for a protected note, but only checked when that is locked. */
  password?: string;
  /** Keep the note's time of modification. */
  ignoreDataModified?: boolean;
  /** A new note kind; not applied to a protected note. */
  type?: string | null;
  /** The `dataMd5` of the body that the new one was made from. */
  basedOn?: string | undefined;
  /** Source of the abstract, which stays as it is without one. */
  plainText?: string;
  /** New files of the page. What has been stored since `saveResource` may have dropped one that no page named yet. */
  files?: ReadonlyMap<string, Blob> | undefined;
}

/** A new picture may belong to a view that is about to save it, or to what a closed window has left. */
const LONGEST_UNNAMED_MS = 24 * 3_600_000;

function checkPageSize(doc: DocEntity, pageBytes: number): void {
  if (pageBytes > constants.HtmlSizeLimit) {
    throw OrvSdkError.tooLarge(`doc: ${doc.title}, html size: ${pageBytes}`, constants.HtmlSizeLimit);
  }
}

function checkTotalSize(doc: DocEntity, totalBytes: number): void {
  if (totalBytes > constants.SizeLimit) {
    throw OrvSdkError.tooLarge(`doc: ${doc.title}, size: ${totalBytes}`, constants.SizeLimit);
  }
}

/** Creates and saves notes. Each change checks all that could refuse it, and then stores body and record together. */
export class DocWriter extends DocComponent {
  private readonly encryption = this.container.get(DocEncryption);

  /** @param password Makes the note a protected one before the sync can see it. */
  async createDoc(params: CreateDocParams, password?: string): Promise<DocEntity> {
    if (!this.kb.canCreate) throw OrvSdkError.forbid("can not create");
    const doc = DocEntity.fromParam(this.userId, password === undefined ? params : { ...params, protected: 1 });
    if (doc.protected && doc.isCollaboration) throw OrvSdkError.forbid("can not encrypt collaboration doc");
    OrvSdkError.checkParam(!doc.protected || password, "no password");
    OrvSdkError.checkParam(params.html !== undefined || doc.isCollaboration, "need html for old type doc");

    const objects: NewData[] = [];
    if (params.html !== undefined) {
      const bytes = OrvTools.stringToArrayBuffer(params.html);
      checkPageSize(doc, bytes.length);
      let totalBytes = bytes.length;
      for (const entry of params.resources ?? []) {
        const { name, buffer } = typeof entry === "function" ? await entry() : entry;
        totalBytes += buffer.byteLength;
        objects.push(newData(doc, "resource", name, new Blob([buffer])));
      }
      const page = newData(doc, "html", constants.IndexHtml, bytes);
      if (!params.mayBeOverfull) checkTotalSize(doc, totalBytes);
      if (password) objects.push(await this.encryption.seal(page, objects, password));
      objects.push(page);
      doc.updateAbstract(params.plainText);
    }
    await this.data.change(["docs"], () => this.docs.put(doc), objects);
    return doc;
  }

  async updateDocInfo(note: NoteKey, changes: DocChanges): Promise<DocEntity> {
    const apply = (doc: DocEntity) => this.changeInfo(doc, changes);
    if (changes.protected === undefined) return this.docs.modify(note, apply);

    const doc = await this.docs.ensure(note.kbGuid, note.docGuid);
    if (!changes.protected && this.kb.isEncrypt) throw OrvSdkError.forbid("can not decrypt note in encrypted kb");
    if (changes.protected === doc.protected) return this.docs.modify(note, apply);
    if (doc.isCollaboration) throw OrvSdkError.forbid("can not encrypt collaboration doc");
    OrvSdkError.checkParam(changes.password, "no password");
    return changes.protected
      ? this.encryption.encryptDoc(note, changes.password, apply)
      : this.encryption.unprotectDoc(note, changes.password, apply);
  }

  updateDocInfos(kbGuid: string, docGuids: string[], changesOf: (doc: DocEntity) => InfoChanges): Promise<DocEntity[]> {
    const notes = docGuids.map((docGuid) => ({ kbGuid, docGuid }));
    return this.docs.modifyMany(notes, (doc) => this.changeInfo(doc, changesOf(doc)));
  }

  /**
   * @param resourceNames The resources that the page uses. All others are deleted.
   * @returns The record as it was stored with the page.
   * @throws OrvSdkError Conflict when another body is stored than the one that `basedOn` names.
   */
  saveHtml(note: NoteKey, html: string, resourceNames: string[], options: SaveHtmlOptions): Promise<DocEntity> {
    // The lock is asked for before anything is awaited, so saves take effect in the order of their calls.
    return withNoteLock(note.docGuid, async () => {
      const doc = await this.checkPermission(note.kbGuid, note.docGuid);
      OrvSdkError.checkParam(!doc.isCollaboration, "save html collaboration doc");
      const bytes = OrvTools.stringToArrayBuffer(html);
      checkPageSize(doc, bytes.length);
      const named = new Set(resourceNames);
      const stored = await this.data.openResources(note);
      const again = resourceNames.flatMap((name) => {
        const file = stored.some(({ dataId }) => dataId === name) ? undefined : options.files?.get(name);
        return file ? { ...newData(note, "resource", name, file), data: file } : [];
      });
      const resources = [...stored.filter(({ dataId }) => named.has(dataId)), ...again];

      const page = newData(note, "html", constants.IndexHtml, bytes);
      const objects = [page, ...again, ...(await this.copyBase(doc))];
      const absent = resourceNames.filter((name) => !resources.some(({ dataId }) => dataId === name));
      // The page was read on a full disk. Without places for them, the upload would take its pictures from the server.
      if (!doc.protected && !(await this.data.rows.get(note.kbGuid, note.docGuid, constants.IndexHtml)))
        for (const name of absent)
          objects.push(newData(note, "resource", name, new Uint8Array(), "serverDataModified"));
      if (doc.protected) {
        if (!options.password) throw OrvSdkError.invalidParams("no password", Extern.Encrypt);
        const unpacked = await this.encryption.unpackResources(note, absent, options.password);
        const isUnlocked = Boolean(await this.data.open(note, constants.IndexHtml));
        const password = isUnlocked ? undefined : options.password;
        objects.push(...unpacked, await this.encryption.seal(page, [...resources, ...unpacked], password));
      }

      return this.data.change(
        ["docs"],
        async (drop) => {
          const rows = await this.dataRows(note);
          const isLeftOver = ({ dataType, dataId, newSince = 0 }: DataRow) =>
            dataType === "resource" && !named.has(dataId) && newSince < Date.now() - LONGEST_UNNAMED_MS;
          await drop(rows.filter(isLeftOver));
          // A view also names those that undo may bring back.
          const settled = rows.filter(({ dataId, newSince }) => newSince && html.includes(dataId));
          await this.data.rows.putDirect(settled.map(({ newSince: _, ...row }) => row));
          return this.docs.modify(note, (current) => {
            // Records are merged without the lock.
            if (options.basedOn !== undefined && options.basedOn !== current.dataMd5)
              throw OrvSdkError.error(Code.Conflict, "another body is stored");
            // What goes up must be what was stored here, even if a sync has just brought another body or protection.
            current.dataMd5 = doc.dataMd5;
            current.protected = doc.protected;
            if (!doc.protected && options.type !== undefined) current.setInfo(this.kb, { type: options.type ?? "" });
            current.dataChanged(!doc.protected && options.ignoreDataModified);
            if (options.plainText !== undefined) current.updateAbstract(options.plainText);
          });
        },
        objects,
      );
    });
  }

  /** The note counts as changed only with the next `saveHtml`. */
  saveResource(note: NoteKey, name: string, file: Blob): Promise<void> {
    return withNoteLock(note.docGuid, async () => {
      const doc = await this.checkPermission(note.kbGuid, note.docGuid);
      // A newer page may have been announced, and not been read yet. But of a locked note nothing readable is stored.
      const page = await this.data.open(note, constants.IndexHtml);
      if (!page && doc.protected) throw OrvSdkError.notFound(constants.IndexHtml);
      OrvSdkError.checkParam(!isBodyId(name), `invalid name: ${name}`);
      const others = (await this.data.openResources(note)).filter(({ dataId }) => dataId !== name);
      checkTotalSize(doc, (page?.data.size ?? 0) + file.size + sumBy(others, ({ data }) => data.size));
      await this.data.put({ ...newData(note, "resource", name, file), newSince: Date.now() });
    });
  }

  private changeInfo(doc: DocEntity, changes: InfoChanges): void {
    const { type, url } = changes;
    doc.setInfo(this.kb, { ...changes, type: type === null ? "" : type, url: url === null ? "" : url });
    doc.infoChanged();
  }
}
