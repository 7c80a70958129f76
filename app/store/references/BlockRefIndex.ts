import { uniqBy } from "es-toolkit";
import { type DocData, getDocTitle } from "../../../commons/index.ts";
import { analyzeBlock, type DocTarget } from "./analyzeBlock.ts";

/** The version of a note that is known only as the target of links. */
export const NO_VERSION = -1;

export interface DocRef {
  id: string;
  title: string;
  ver: number;
}

/** A block, with the note that holds it. */
export interface BlockRef extends DocRef {
  /** "noteGuid:blockId". */
  blockId: string;
  blockText: string;
}

/** The lists of links are absent when empty, as they mostly are. */
interface IndexedBlock {
  id: string;
  text: string;
  docLinks?: string[];
  blockLinks?: string[];
}

/** Replaced whole, never changed. */
export interface IndexedNote {
  id: string;
  /** As people see it: without a Markdown note's ending. */
  title: string;
  ver?: number;
  syncVer?: number;
  blocks: IndexedBlock[];
}

const notesLinkedWhole = (block: IndexedBlock) => block.docLinks ?? [];
const notesLinkedByBlock = (block: IndexedBlock) => (block.blockLinks ?? []).map((key) => key.split(":")[0] ?? "");
/** In the order in which every answer lists them. */
const LINK_KINDS = [notesLinkedWhole, notesLinkedByBlock];

function linkedNotes(note: IndexedNote | undefined): Set<string> {
  return new Set(LINK_KINDS.flatMap((targetsOf) => note?.blocks.flatMap(targetsOf) ?? []));
}

/** Also called for the texts of all blocks, at every key. */
function matchesAll(text: string, patterns: readonly RegExp[]): boolean {
  for (const pattern of patterns) if (!pattern.test(text)) return false;
  return true;
}

function toDocRef({ id, title, ver = NO_VERSION }: IndexedNote): DocRef {
  return { id, title, ver };
}

function toBlockRef(note: IndexedNote, block: IndexedBlock): BlockRef {
  return { ...toDocRef(note), blockId: `${note.id}:${block.id}`, blockText: block.text };
}

/** The titles of one knowledge base's notes, the texts of their blocks, and the links between them. */
export class BlockRefIndex {
  /** Of the stored layout; set once all notes have been indexed. */
  dbVersion = NO_VERSION;
  private readonly notes = new Map<string, IndexedNote>();
  /** By note: those that link to it or to its blocks. */
  private readonly referrers = new Map<string, Set<string>>();

  get(id: string): IndexedNote | undefined {
    return this.notes.get(id);
  }

  /**
   * Indexes a collaborative note. Notes that it links to and that are unknown take the link's name as their title.
   * @returns The guids of all notes whose entries have changed.
   */
  upsertDoc(id: string, doc: DocData, ver: number, syncVer: number): string[] {
    const blocks: IndexedBlock[] = [];
    const targets: DocTarget[] = [];
    // The first block is the title.
    for (const block of doc.blocks.slice(1)) {
      const found = analyzeBlock(block);
      if (!found) continue;
      const { text, docLinks, blockLinks, docTargets } = found;
      blocks.push({ id: block.id, text, ...(docLinks[0] && { docLinks }), ...(blockLinks[0] && { blockLinks }) });
      targets.push(...docTargets);
    }
    this.put({ id, title: getDocTitle(doc), ver, syncVer, blocks });
    const unknown = targets.filter(({ docId }) => !this.notes.has(docId));
    for (const { docId, title } of unknown) this.put({ id: docId, title, blocks: [] });
    return [id, ...unknown.map(({ docId }) => docId)];
  }

  /** Indexes a note whose blocks are not known. */
  upsertTitle(id: string, title: string, ver: number, syncVer: number): void {
    this.put({ id, title, ver, syncVer, blocks: [] });
  }

  /** The note stays known by its title, as a target of links. */
  deleteDoc(id: string): void {
    const note = this.notes.get(id);
    if (note) this.put({ id, title: note.title, blocks: [] });
  }

  getDocVersion(id: string): { ver: number; syncVer: number } | undefined {
    const { ver, syncVer = NO_VERSION } = this.notes.get(id) ?? {};
    return ver === undefined ? undefined : { ver, syncVer };
  }

  getDocTitleByDocId(id: string): string | undefined {
    return this.notes.get(id)?.title;
  }

  getBlockTextById(id: string, blockId: string): string | undefined {
    return this.notes.get(id)?.blocks.find((block) => block.id === blockId)?.text;
  }

  findDocByTitle(patterns: readonly RegExp[], limit = Infinity): DocRef[] {
    const found: DocRef[] = [];
    for (const note of this.notes.values()) {
      if (note.ver !== undefined && matchesAll(note.title, patterns) && found.push(toDocRef(note)) >= limit) break;
    }
    return found;
  }

  findBlockByText(patterns: readonly RegExp[], limit = Infinity): BlockRef[] {
    const found: BlockRef[] = [];
    for (const note of this.notes.values()) {
      for (const block of note.blocks) {
        if (matchesAll(block.text, patterns) && found.push(toBlockRef(note, block)) >= limit) return found;
      }
    }
    return found;
  }

  /** The notes that this one links to. */
  findDocRefs(id: string): DocRef[] {
    return this.known(linkedNotes(this.notes.get(id))).map(toDocRef);
  }

  /** The blocks that link to this note or to its blocks. */
  findRefedByWithDetail(id: string): BlockRef[] {
    const notes = this.known(this.referrers.get(id) ?? []);
    const refs = LINK_KINDS.flatMap((targetsOf) =>
      notes.flatMap((note) =>
        note.blocks.filter((block) => targetsOf(block).includes(id)).map((block) => toBlockRef(note, block)),
      ),
    );
    return uniqBy(refs, (ref) => ref.blockId);
  }

  /** The notes that link to this one. */
  findDocRefsBy(id: string): DocRef[] {
    return this.known(new Set(this.findRefedByWithDetail(id).map((ref) => ref.id))).map(toDocRef);
  }

  private known(ids: Iterable<string>): IndexedNote[] {
    return [...ids].flatMap((id) => this.notes.get(id) ?? []);
  }

  put(note: IndexedNote): void {
    for (const target of linkedNotes(this.notes.get(note.id))) this.referrers.get(target)?.delete(note.id);
    this.notes.set(note.id, note);
    for (const target of linkedNotes(note)) {
      this.referrers.set(target, (this.referrers.get(target) ?? new Set<string>()).add(note.id));
    }
  }
}
