import { chunk } from "es-toolkit";
import { createAtom } from "mobx";
import { Logger } from "../../../base/index.ts";
import type { DocApi, DocEntity, KbServices } from "../../../sdk/index.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { extractNoteTitle } from "../notes/noteKinds.ts";
import type { OfflineDocs } from "../notes/OfflineDocs.ts";
import { BlockRefIndex, type IndexedNote, NO_VERSION } from "./BlockRefIndex.ts";
import {
  type ChangedDoc,
  clearDatumInDb,
  loadDatumFromDb,
  readChangedDocs,
  ROWS_AT_ONCE,
  saveDbVersion,
  saveNotesToDb,
} from "./referenceStorage.ts";

const DB_VERSION = 3;

/** Safari doesn't tell, so there it is soon. */
export const whenIdle = () =>
  new Promise((resolve) => ("requestIdleCallback" in window ? requestIdleCallback(resolve) : setTimeout(resolve)));
const listAllNotes = (docApi: DocApi) => docApi.getCategoryDocs("", 0, Number.MAX_SAFE_INTEGER);

/** On it a window hands the others the entries that it has stored. */
const channel = new BroadcastChannel("orv-references");

interface StoredNotice {
  kbGuid: string;
  notes: IndexedNote[];
}

/**
 * Keeps one knowledge base's reference index loaded, up to date and stored, for the life of the window. All windows
 * share the stored one, in which each note has a row of its own.
 */
export class KbReferences {
  private current = new BlockRefIndex();
  private readonly changes = createAtom("references");
  private readonly loaded: Promise<void>;
  private rebuilding: Promise<void> | undefined;
  /** The last look at all titles; nothing once some may have changed since. */
  private titles: Promise<void> | undefined;
  private followed: KbServices["messageClient"] | undefined;
  private stopFollowing = () => {};
  private persisting: Promise<void> | undefined;
  private readonly unstored = new Set<string>();

  constructor(private readonly kbGuid: string) {
    this.loaded = loadDatumFromDb(kbGuid).then((stored) => {
      this.current = stored;
      this.changes.reportChanged();
    });
  }

  /** For queries. Observable, and empty until the stored one has been read. */
  get index(): BlockRefIndex {
    this.changes.reportObserved();
    return this.current;
  }

  /** Indexes all notes, unless that has been done before. */
  reIndexAllDocs(docs: OfflineDocs, kb: KbServices): Promise<void> {
    this.follow(kb);
    this.rebuilding ??= this.rebuildIfOutdated(docs, kb.docApi).finally(() => (this.rebuilding = undefined));
    return this.rebuilding;
  }

  /**
   * Makes the index know every note by its title, also those that were made while no window was open, and
   * collaborative ones that are not kept for reading offline.
   */
  catchUpTitles(docs: OfflineDocs, kb: KbServices): Promise<void> {
    this.titles ??= this.reIndexAllDocs(docs, kb)
      .then(async () => this.indexTitles(await listAllNotes(kb.docApi)))
      .catch((err: unknown) => Logger.error("Failed to index the titles", { err }));
    return this.titles;
  }

  /** Indexes a collaborative note from its offline copy. */
  async onDocIdChanged(docs: OfflineDocs, docGuid: string): Promise<void> {
    for await (const doc of readChangedDocs(docs, this.kbGuid, [docGuid])) await this.updateDatumByDoc(doc);
  }

  async updateDatumByDoc(doc: ChangedDoc): Promise<void> {
    await this.loaded;
    this.changed(this.indexDoc(doc));
  }

  async onNormalDocChanged(docGuid: string, title: string, version: number): Promise<void> {
    await this.loaded;
    // The notice doesn't say what kind of note it is.
    if (this.indexNormalDoc(docGuid, extractNoteTitle({ title }), version)) this.changed([docGuid]);
  }

  async onDeleteDoc(docGuid: string): Promise<void> {
    await this.loaded;
    if (!this.current.getDocVersion(docGuid)) return;
    this.current.deleteDoc(docGuid);
    this.changed([docGuid]);
  }

  /** Another window has stored these entries. */
  async takeOver(notes: readonly IndexedNote[]): Promise<void> {
    await this.loaded;
    for (const note of notes) if (!this.unstored.has(note.id)) this.current.put(note);
    this.changes.reportChanged();
  }

  /** Hears which records change, in this window, another one or a sync. */
  private follow({ docApi, messageClient }: KbServices): void {
    if (this.followed === messageClient) return;
    this.stopFollowing();
    this.followed = messageClient;
    this.titles = undefined;
    this.stopFollowing = messageClient.on("refreshDocList", ({ data: { docGuid } }) => {
      if (docGuid) logFailure(this.readTitle(docApi, docGuid), "Failed to index a title");
      else this.titles = undefined;
    });
  }

  private async readTitle(docApi: DocApi, docGuid: string): Promise<void> {
    await this.loaded;
    // A note that has just been deleted has none.
    const record = await docApi.getDoc(docGuid, "local").catch(() => undefined);
    if (record) this.indexTitles([record]);
  }

  private async rebuildIfOutdated(docs: OfflineDocs, docApi: DocApi): Promise<void> {
    await this.loaded;
    if (this.current.dbVersion === DB_VERSION) return;
    const startedAt = Date.now();
    if (this.current.dbVersion !== NO_VERSION) {
      this.current = new BlockRefIndex();
      await clearDatumInDb(this.kbGuid);
    }
    const notes = await listAllNotes(docApi);
    const coEdited = notes.filter((note) => note.isCollaboration).map((note) => note.docGuid);
    for await (const doc of readChangedDocs(docs, this.kbGuid, coEdited)) this.changed(this.indexDoc(doc));
    this.indexTitles(notes);
    this.current.dbVersion = DB_VERSION;
    await this.persisting;
    await saveDbVersion(this.kbGuid, DB_VERSION);
    const counts = `${coEdited.length} new docs, ${notes.length - coEdited.length} normal docs`;
    Logger.info(`datum rebuild done, took ${Date.now() - startedAt}ms, totally ${counts}`);
  }

  /** @returns The guids of the notes whose entries have changed. */
  private indexDoc({ docId, data, ver, syncVer }: ChangedDoc): string[] {
    if (!data) Logger.warn(`${this.kbGuid}:${docId} gives null data`);
    const known = this.current.getDocVersion(docId);
    // All edits that wait for the service are one version.
    const isKnown = ver === syncVer && known?.ver === ver && known.syncVer === syncVer;
    if (!data || isKnown) return [];
    return this.current.upsertDoc(docId, data, ver, syncVer);
  }

  /** @returns Whether the entry has changed. */
  private indexNormalDoc(docGuid: string, title: string, version: number, syncVer = 0): boolean {
    const index = this.current;
    // A note that has not been uploaded has no version yet, but it does exist.
    const ver = Math.max(version, 0);
    if (index.getDocVersion(docGuid)?.ver === ver && index.getDocTitleByDocId(docGuid) === title) return false;
    index.upsertTitle(docGuid, title, ver, syncVer);
    return true;
  }

  private indexTitles(notes: readonly DocEntity[]): void {
    const indexed = notes.filter((note) => {
      const { docGuid, version, isCollaboration } = note;
      const title = extractNoteTitle(note);
      if (!isCollaboration) return this.indexNormalDoc(docGuid, title, version);
      const hasBlocks = (this.current.getDocVersion(docGuid)?.syncVer ?? NO_VERSION) !== NO_VERSION;
      return !hasBlocks && this.indexNormalDoc(docGuid, title, 0, NO_VERSION);
    });
    this.changed(indexed.map(({ docGuid }) => docGuid));
  }

  private changed(docGuids: readonly string[]): void {
    if (docGuids.length === 0) return;
    this.changes.reportChanged();
    for (const docGuid of docGuids) this.unstored.add(docGuid);
    this.persisting ??= this.persist().finally(() => (this.persisting = undefined));
    logFailure(this.persisting, "persistDb");
  }

  /** Changes that arrive during a store share the next one. */
  private async persist(): Promise<void> {
    while (this.unstored.size > 0) {
      await whenIdle();
      const docGuids = [...this.unstored];
      this.unstored.clear();
      for (const batch of chunk(docGuids, ROWS_AT_ONCE)) {
        const notes = batch.flatMap((docGuid) => this.current.get(docGuid) ?? []);
        await saveNotesToDb(this.kbGuid, notes);
        channel.postMessage({ kbGuid: this.kbGuid, notes } satisfies StoredNotice);
      }
    }
  }
}

const byKb = new Map<string, KbReferences>();
channel.addEventListener("message", ({ data }: MessageEvent<StoredNotice>) => {
  const taking = byKb.get(data.kbGuid)?.takeOver(data.notes);
  if (taking) logFailure(taking, "Failed to follow another window's index");
});

/** The first call for a knowledge base starts to load its index. */
export function getKbReferences(kbGuid: string): KbReferences {
  const references = byKb.get(kbGuid) ?? new KbReferences(kbGuid);
  byKb.set(kbGuid, references);
  return references;
}
