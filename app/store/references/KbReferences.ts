import { createAtom } from "mobx";
import { delay, Logger } from "../../../base/index.ts";
import type { DocApi, DocEntity } from "../../../sdk/index.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import type { OfflineDocs } from "../notes/OfflineDocs.ts";
import { BlockRefIndex, NO_VERSION } from "./BlockRefIndex.ts";
import { type ChangedDoc, loadDatumFromDb, readChangedDocs, saveDatumToDb } from "./referenceStorage.ts";

const DB_VERSION = 3;
/** The index is stored whole, so a large one rests between two stores: a second for each million characters. */
const REST_MS_PER_CHAR = 0.001;
const TITLES_FRESH_MS = 5000;

const whenIdle = () => new Promise((resolve) => requestIdleCallback(resolve));
const listAllNotes = (docApi: DocApi) => docApi.getCategoryDocs("", 0, Number.MAX_SAFE_INTEGER);

/** Keeps one knowledge base's reference index loaded, up to date and stored, for the life of the window. */
export class KbReferences {
  private current = new BlockRefIndex();
  private readonly changes = createAtom("references");
  private readonly loaded: Promise<void>;
  private rebuilding: Promise<void> | undefined;
  private titles: { readAt: number; done: Promise<void> } | undefined;
  private isPersisting = false;
  private hasUnstoredChanges = false;

  constructor(private readonly kbGuid: string) {
    this.loaded = loadDatumFromDb(kbGuid).then((stored) => {
      this.current = stored ?? this.current;
      this.changes.reportChanged();
    });
  }

  /** For queries. Observable, and empty until the stored one has been read. */
  get index(): BlockRefIndex {
    this.changes.reportObserved();
    return this.current;
  }

  /** Indexes all notes, unless that has been done before. */
  reIndexAllDocs(docs: OfflineDocs, docApi: DocApi): Promise<void> {
    this.rebuilding ??= this.rebuildIfOutdated(docs, docApi).finally(() => (this.rebuilding = undefined));
    return this.rebuilding;
  }

  /**
   * Makes the index know every note by its title. No notice tells of a note that was made or renamed on this device
   * outside the block editor, nor of a collaborative one that is not kept for reading offline.
   */
  catchUpTitles(docs: OfflineDocs, docApi: DocApi): Promise<void> {
    if (!this.titles || Date.now() - this.titles.readAt > TITLES_FRESH_MS) {
      const done = this.reIndexAllDocs(docs, docApi)
        .then(async () => this.indexTitles(await listAllNotes(docApi)))
        .catch((err: unknown) => Logger.error("Failed to index the titles", { err }));
      this.titles = { readAt: Date.now(), done };
    }
    return this.titles.done;
  }

  /** Indexes a collaborative note from its offline copy. */
  async onDocIdChanged(docs: OfflineDocs, docGuid: string): Promise<void> {
    for await (const doc of readChangedDocs(docs, this.kbGuid, [docGuid])) await this.updateDatumByDoc(doc);
  }

  async updateDatumByDoc(doc: ChangedDoc): Promise<void> {
    await this.loaded;
    if (this.indexDoc(doc)) this.changed();
  }

  async onNormalDocChanged(docGuid: string, title: string, version: number): Promise<void> {
    await this.loaded;
    if (this.indexNormalDoc(docGuid, title, version)) this.changed();
  }

  async onDeleteDoc(docGuid: string): Promise<void> {
    await this.loaded;
    if (!this.current.getDocVersion(docGuid)) return;
    this.current.deleteDoc(docGuid);
    this.changed();
  }

  private async rebuildIfOutdated(docs: OfflineDocs, docApi: DocApi): Promise<void> {
    await this.loaded;
    if (this.current.dbVersion === DB_VERSION) return;
    const startedAt = Date.now();
    if (this.current.dbVersion !== NO_VERSION) this.current = new BlockRefIndex();
    const notes = await listAllNotes(docApi);
    const coEdited = notes.filter((note) => note.isCollaboration).map((note) => note.docGuid);
    for await (const doc of readChangedDocs(docs, this.kbGuid, coEdited)) this.indexDoc(doc);
    this.indexTitles(notes);
    this.current.dbVersion = DB_VERSION;
    this.changes.reportChanged();
    await saveDatumToDb(this.kbGuid, this.current);
    const counts = `${coEdited.length} new docs, ${notes.length - coEdited.length} normal docs`;
    Logger.info(`datum rebuild done, took ${Date.now() - startedAt}ms, totally ${counts}`);
  }

  /** Like the next one, it answers whether the index has changed. */
  private indexDoc({ docId, data, ver, syncVer }: ChangedDoc): boolean {
    if (!data) Logger.warn(`${this.kbGuid}:${docId} gives null data`);
    const known = this.current.getDocVersion(docId);
    if (!data || (known?.ver === ver && known.syncVer === syncVer)) return false;
    this.current.upsertDoc(docId, data, ver, syncVer);
    return true;
  }

  private indexNormalDoc(docGuid: string, title: string, version: number, syncVer = 0): boolean {
    const index = this.current;
    // A note that has not been uploaded has no version yet, but it does exist.
    const ver = Math.max(version, 0);
    if (index.getDocVersion(docGuid)?.ver === ver && index.getDocTitleByDocId(docGuid) === title) return false;
    index.upsertTitle(docGuid, title, ver, syncVer);
    return true;
  }

  private indexTitles(notes: readonly DocEntity[]): void {
    const indexed = notes.filter(({ docGuid, title, version, isCollaboration }) => {
      if (!isCollaboration) return this.indexNormalDoc(docGuid, title, version);
      const hasBlocks = (this.current.getDocVersion(docGuid)?.syncVer ?? NO_VERSION) !== NO_VERSION;
      return !hasBlocks && this.indexNormalDoc(docGuid, title, 0, NO_VERSION);
    });
    if (indexed.length > 0) this.changed();
  }

  private changed(): void {
    this.changes.reportChanged();
    this.hasUnstoredChanges = true;
    if (!this.isPersisting) logFailure(this.persist(), "persistDb");
  }

  /** Changes that arrive during a store share the next one. */
  private async persist(): Promise<void> {
    this.isPersisting = true;
    try {
      while (this.hasUnstoredChanges) {
        await whenIdle();
        this.hasUnstoredChanges = false;
        await delay((await saveDatumToDb(this.kbGuid, this.current)) * REST_MS_PER_CHAR);
      }
    } finally {
      this.isPersisting = false;
    }
  }
}

const byKb = new Map<string, KbReferences>();

/** The first call for a knowledge base starts to load its index. */
export function getKbReferences(kbGuid: string): KbReferences {
  const references = byKb.get(kbGuid) ?? new KbReferences(kbGuid);
  byKb.set(kbGuid, references);
  return references;
}
