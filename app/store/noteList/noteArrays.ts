import { isEqual } from "es-toolkit";
import type { DocEntity } from "../../../sdk/index.ts";
import { marksOf } from "../notes/noteMarks.ts";
import { sortNotes, SortType } from "./sortNotes.ts";

// What the note list does with arrays of notes. No function here changes a list or a record that it is given.

export interface NotesOptions {
  type: "unknown" | "normal" | "trash" | "favorite" | "searchResult";
  /** Names the list in its settings "sortType.KEY" and "collapse.KEY". */
  key: string;
  /** None keeps the order given, as a search result does until the user sorts it. */
  sortType?: SortType;
  collapseTopNotes?: boolean;
}

type Notes = readonly DocEntity[];

function byGuid(notes: Notes): Map<string, DocEntity> {
  return new Map(notes.map((note) => [note.docGuid, note]));
}

/** The notes that carry all of the marks, in the list's order. */
export function arrangeNotes(notes: Notes, { type, sortType }: NotesOptions, marks: readonly string[]): DocEntity[] {
  const listed = notes.filter((note) => marks.every((mark) => marksOf(note).includes(mark)));
  if (sortType) sortNotes(listed, type === "trash" ? SortType.DateDeletedDateDesc : sortType);
  return listed;
}

export function withTop(note: DocEntity, top: boolean): DocEntity {
  const copy = note.clone();
  if (copy.top !== top) copy.switchTop();
  return copy;
}

/** A record that comes from a write knows nothing of the search, and may be older than the last pinning. */
function succeed(entry: DocEntity, note: DocEntity): DocEntity {
  const successor = withTop(note, entry.top);
  if (entry.highlight) successor.highlight ??= entry.highlight;
  return successor;
}

/** The list with the entries of these notes replaced; null when it holds none of them. */
export function updateNotesInArray(list: Notes, notes: Notes): DocEntity[] | null {
  const changed = byGuid(notes);
  if (!list.some((entry) => changed.has(entry.docGuid))) return null;
  return list.map((entry) => {
    const note = changed.get(entry.docGuid);
    return note ? succeed(entry, note) : entry;
  });
}

function isSameRecord(a: DocEntity, b: DocEntity): boolean {
  const names = [...Object.keys(a), ...Object.keys(b)] as (keyof DocEntity)[];
  return names.every((name) => a[name] === b[name] || isEqual(a[name], b[name]));
}

/** The fresh list, made of the known records wherever nothing has changed, so that their rows aren't drawn again. */
export function reuseUnchanged(fresh: Notes, known: Notes): DocEntity[] {
  const records = byGuid(known);
  return fresh.map((note) => {
    const record = records.get(note.docGuid);
    return record && isSameRecord(record, note) ? record : note;
  });
}

/**
 * The selection in the records of a new list. A note that has left the list is no longer selected, or a command would
 * hit what nobody sees. One that wasn't listed before stays: it is new, and the next query brings it.
 */
export function followSelection(selected: Notes, before: Notes, after: Notes): DocEntity[] {
  if (selected.length === 0) return [];
  const listed = byGuid(after);
  const wasListed = byGuid(before);
  return selected.flatMap((note) => listed.get(note.docGuid) ?? (wasListed.has(note.docGuid) ? [] : note));
}
