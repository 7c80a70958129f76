import type { DocEntity } from "../../../sdk/index.ts";
import { type CategoryItem, ROOT_TAG_ITEM_ID } from "../../store/categoryItem.ts";
import type { MessageId } from "../../texts/AppMessages.ts";
import type { NotesOptions } from "../../store/noteList/noteArrays.ts";
import { SortType } from "../../store/noteList/sortNotes.ts";

// What the note list shows and does in each of its states, apart from any view.

/** The server cuts its answers at these lengths, so a list of just that length may have more. */
const SEARCH_LIMIT = 50;
const SERVER_LIST_LIMIT = 200;

/** The one row that stands for the pinned notes while they are collapsed. */
interface TopNotesGroup {
  docGuid: "top-notes";
  children: readonly DocEntity[];
  selectable: false;
}

export type DisplayRow = (DocEntity & { selectable?: true }) | TopNotesGroup;

export function isNoteRow(row: DisplayRow): row is DocEntity {
  return row.selectable !== false;
}

/** A single pinned note stays a row of its own. */
export function toDisplayRows(notes: readonly DocEntity[], collapseTopNotes = false): readonly DisplayRow[] {
  const pinned = collapseTopNotes ? notes.filter((note) => note.top) : [];
  if (pinned.length < 2) return notes;
  return [{ docGuid: "top-notes", children: pinned, selectable: false }, ...notes.filter((note) => !note.top)];
}

/** A command acts on the selection only when the row on which it was given is part of it. */
export function commandNotes(target: DocEntity, selected: readonly DocEntity[]): readonly DocEntity[] {
  return selected.some((note) => note.docGuid === target.docGuid) ? selected : [target];
}

export interface ListState {
  type: NotesOptions["type"];
  count: number;
  filtered: boolean;
  loading: boolean;
  /** The account has been synchronised at least once. */
  synced: boolean;
}

export function countTextId({ type, count, filtered, loading, synced }: ListState): MessageId | undefined {
  if (filtered) return "noteList.count";
  if (loading && count === 0) return undefined;
  if (!synced) return "noteList.syncingNotes";
  if (type === "favorite") return "noteList.favorite.count";
  if (type === "trash") return "notes.trash.count";
  if (type !== "searchResult") return count === SERVER_LIST_LIMIT ? "noteList.count.200+" : "noteList.count";
  if (count === SEARCH_LIMIT) return "noteList.searchResult.50+";
  return count === 0 ? "noteList.searchResult.notFound" : "noteList.searchResult.count";
}

const emptyTextIds: Partial<Record<CategoryItem["type"], MessageId>> = {
  trash: "trash.placeholder",
  favorite: "favorite.placeholder",
  folder: "noteList.placeholder",
  tag: "tag.placeholder",
};

export function placeholderTextId(list: ListState, category: CategoryItem | null): MessageId | undefined {
  if (category?.type === "message" && list.type !== "searchResult") return undefined;
  if (list.filtered) return "noteList.filter.placeholder";
  if (list.type === "searchResult") return "search.placeholder";
  if (!list.synced || !category) return undefined;
  // "All Notes" of a group is the root of its tags.
  return emptyTextIds[category.id === ROOT_TAG_ITEM_ID ? "folder" : category.type];
}

export interface SortKey {
  textId: MessageId;
  ascending: SortType;
  descending: SortType;
  /** The direction that the key begins with. */
  first: "ascending" | "descending";
}

export const sortKeys: readonly SortKey[] = [
  { textId: "noteList.sortByTitle", ascending: SortType.TitleAsc, descending: SortType.TitleDesc, first: "ascending" },
  {
    textId: "noteList.sortByDateCreated",
    ascending: SortType.DateCreatedAsc,
    descending: SortType.DateCreatedDesc,
    first: "descending",
  },
  {
    textId: "noteList.sortByDateModified",
    ascending: SortType.DateModifiedAsc,
    descending: SortType.DateModifiedDesc,
    first: "descending",
  },
];

/** Choosing the present key turns the order round. */
export function nextSortType(key: SortKey, current: SortType = SortType.DateModifiedDesc): SortType {
  if (current === key.ascending) return key.descending;
  return current === key.descending ? key.ascending : key[key.first];
}
