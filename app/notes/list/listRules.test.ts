import { expect, test } from "vitest";
import { ROOT_TAG_ITEM_ID } from "../../store/categoryItem.ts";
import { formatText } from "../../texts/intl.ts";
import { guidsOf, sampleNote } from "../../testing/sampleNote.ts";
import {
  commandNotes,
  countTextId,
  type ListState,
  nextSortType,
  placeholderTextId,
  sortKeys,
  toDisplayRows,
} from "./listRules.ts";

const plainList: ListState = { type: "normal", count: 0, filtered: false, loading: false, synced: true };

test.each<[Partial<ListState>, string]>([
  [{ count: 199 }, "199 notes"],
  [{ count: 200 }, "200+ notes"],
  [{ type: "searchResult", count: 50 }, "50+ notes found"],
  [{ type: "searchResult", count: 50, filtered: true }, "50 notes"],
  [{ type: "searchResult" }, "Not found"],
  [{ type: "trash", count: 200 }, "Trash has 200 notes"],
  [{ type: "favorite", count: 2 }, "2 favorite note(s)"],
  [{ count: 5, synced: false }, "Syncing notes"],
  [{ loading: true, synced: false }, ""],
])("the header of %j reads %j", (changes, expected) => {
  const list = { ...plainList, ...changes };
  const id = countTextId(list);
  expect(id ? formatText(id, { count: list.count }) : "").toBe(expected);
});

test.each([
  [{ filtered: true, type: "searchResult" }, "folder", "", "No notes that match the filter"],
  [{ type: "searchResult", synced: false }, "folder", "", "No notes found"],
  [{}, "tag", "", "No tagged notes"],
  [{}, "tag", ROOT_TAG_ITEM_ID, "This list has no notes"],
  [{ synced: false }, "folder", "", ""],
  [{ filtered: true }, "message", "", ""],
] as const)("the empty list %j of the %s '%s' reads %j", (changes, type, id, expected) => {
  const textId = placeholderTextId({ ...plainList, ...changes }, { type, id });
  expect(textId ? formatText(textId) : "").toBe(expected);
});

test.each([
  [undefined, "titleAsc dateCreatedDesc dateModifiedAsc"],
  ["titleAsc", "titleDesc dateCreatedDesc dateModifiedDesc"],
  ["titleDesc", "titleAsc dateCreatedDesc dateModifiedDesc"],
  ["dateCreatedDesc", "titleAsc dateCreatedAsx dateModifiedDesc"],
] as const)("from %s the three sort entries lead to %s", (current, expected) => {
  expect(sortKeys.map((key) => nextSortType(key, current)).join(" ")).toBe(expected);
});

test.each([
  ["A b", true, "A b"],
  ["A B C d", true, "top-notes d"],
  ["A B C d", false, "A B C d"],
  ["a B c D", true, "top-notes a c"],
])("of %s (capitals pinned) with collapsing %s the rows are %s", (names, collapse, rows) => {
  const notes = names.split(" ").map((name) => sampleNote(name, { top: name < "a" }));
  expect(guidsOf(toDisplayRows(notes, collapse))).toBe(rows);
});

test("a command acts on the selection only from inside it", () => {
  const selected = [sampleNote("a"), sampleNote("b")];
  expect(guidsOf(commandNotes(sampleNote("b"), selected))).toBe("a b");
  expect(guidsOf(commandNotes(sampleNote("c"), selected))).toBe("c");
});
