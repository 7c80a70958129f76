// What the editor asks about wiki links while somebody types one, and when it draws one.
import { uniqBy } from "es-toolkit";
import type { WikiLinkItem } from "../../../brindle/index.ts";
import { type DocEntity, type KbEntity, type KbServices, OrvCrypto } from "../../../sdk/index.ts";
import { FILE_ENDING, splitAtMatches, toPattern, toStartPattern, wordsOf } from "../../store/notes/matchTitles.ts";
import { OfflineDocs } from "../../store/notes/OfflineDocs.ts";
import { getKbReferences } from "../../store/references/KbReferences.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { getAppStore } from "../../store/useAppStore.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";

/** Of notes, and of blocks. One letter may match thousands, and the list is drawn whole at every key. */
const MOST_HITS = 50;

export interface WikiLink {
  name: string;
  /** The guid of a note, which may not exist yet. */
  linkId: string;
  blockId: string;
}

function icon(path: string): string {
  const look = 'fill="none" stroke="#7C889C" stroke-width="1.6" stroke-linecap="round" stroke-linejoin="round"';
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" ${look}><path d="${path}"/></svg>`;
  return `data:image/svg+xml,${encodeURIComponent(svg)}`;
}

const NOTE_ICON = icon("M6 4h8l4 4v12H6zM14 4v4h4M9 13h6M9 16h4");
const BLOCK_ICON = icon("M5 8h14M5 12h14M5 16h8");

/** The fields of a box as a link; a stored box may hold anything. */
export function toWikiLink(box: Record<string, unknown>): WikiLink {
  const field = (name: string) => (typeof box[name] === "string" ? box[name] : "");
  return { name: field("name"), linkId: field("linkId"), blockId: field("blockId") };
}

/** What matches all patterns of the first search comes first, and so on. */
function findFirst<Hit>(
  searches: readonly RegExp[][],
  find: (patterns: RegExp[], limit: number) => Hit[],
  idOf: (hit: Hit) => string,
): Hit[] {
  let hits: Hit[] = [];
  for (const patterns of searches) {
    hits = uniqBy([...hits, ...find(patterns, MOST_HITS)], idOf);
    if (hits.length >= MOST_HITS) break;
  }
  return hits.slice(0, MOST_HITS);
}

/** The notes whose title holds a word of the query, then the blocks that do. Those that hold all words come first. */
export async function getWikiLinks(services: KbServices, query: string): Promise<WikiLinkItem[]> {
  const references = getKbReferences(services.kb.kbGuid);
  const ready = references.catchUpTitles(new OfflineDocs(getAppStore().requireUser()), services);
  const words = wordsOf(query);
  if (words.length === 0) return [];
  await ready;

  const { index } = references;
  const highlight = (name: string) =>
    splitAtMatches(name, query).flatMap((text, place) => (text ? { text, highlight: place % 2 === 1 } : []));
  const whole = toStartPattern(wordsOf(query.replace(FILE_ENDING, "")));
  const start = toStartPattern(words);
  const patterns = words.map((word) => toPattern([word]));
  const each = patterns.map((pattern) => [pattern]);
  const notes = findFirst(
    [[new RegExp(`${whole.source}$`, "i")], [start], patterns, ...each],
    (wanted, limit) => index.findDocByTitle(wanted, limit),
    (note) => note.id,
  );
  const blocks = findFirst(
    words.length > 1 ? [patterns, ...each] : each,
    (wanted, limit) => index.findBlockByText(wanted, limit),
    (block) => block.blockId,
  );
  return [
    ...notes.map(({ id, title }) => ({ name: title, linkId: id, iconUrl: NOTE_ICON, parts: highlight(title) })),
    ...blocks.map(({ id, title, blockId, blockText }) => ({
      name: blockText,
      linkId: id,
      blockId: blockId.slice(id.length + 1),
      secondaryName: title,
      iconUrl: BLOCK_ICON,
      parts: highlight(blockText),
    })),
  ];
}

/** The same for the same text, on every device. */
export function toGuid(text: string): string {
  return OrvCrypto.md5(text).replace(/^(.{8})(.{4})(.{4})(.{4})/, "$1-$2-$3-$4-");
}

/** The title of a Markdown note ends like its file's name, and links to it mostly don't. */
export async function findNotesByName({ docApi }: KbServices, name: string): Promise<DocEntity[]> {
  const notes = await docApi.getDocByTitle(name);
  return notes.length > 0 ? notes : docApi.getDocByTitle(`${name}.md`);
}

/** The note of this guid that lies here in another knowledge base. */
export async function findNoteElsewhere(
  store: AppStore,
  kb: KbEntity,
  docGuid: string,
): Promise<DocEntity | undefined> {
  for (const kbGuid of store.kbs?.kbMap.keys() ?? []) {
    if (kbGuid === kb.kbGuid) continue;
    const found = await getNoteKbServices(store, { kbGuid })
      .docApi.getDoc(docGuid, "local")
      .catch(() => undefined);
    if (found) return found;
  }
  return undefined;
}

/** For the note of a name in one knowledge base: a private "Meeting" isn't the team's. */
export function toNameGuid({ kbGuid }: KbEntity, name: string): string {
  return toGuid(`${kbGuid}/${name}`);
}

/** The guid of the note with this title; without one, an id that all links to this name share in this knowledge base. */
export async function createWikiLinkIdByName(store: AppStore, services: KbServices, name: string): Promise<string> {
  if (!name) return "";
  const { kb, docApi } = services;
  const [note] = await findNotesByName(services, name);
  if (note) return note.docGuid;
  // Private links have always had this one. Those of a team did, too, and may have made a note of it there.
  const oldId = toGuid(name);
  // The one that was made of it here has another title by now.
  if (await docApi.getDoc(oldId, "local").catch(() => undefined)) return oldId;
  return kb.personal && !(await findNoteElsewhere(store, kb, oldId)) ? oldId : toNameGuid(kb, name);
}

/** The present title of the note, or text of the block; nothing when the index lacks it. */
export function getWikiLinkName(kbGuid: string, { linkId, blockId }: WikiLink): string | undefined {
  if (!linkId) return "";
  const { index } = getKbReferences(kbGuid);
  return blockId ? index.getBlockTextById(linkId, blockId) : index.getDocTitleByDocId(linkId);
}
