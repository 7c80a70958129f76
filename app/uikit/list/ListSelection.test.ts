import { expect, test } from "vitest";
import { type ListCursor, ListSelection, type SelectionStep } from "./ListSelection.ts";

interface Row {
  id: string;
  selectable?: boolean;
}

/** Plays gestures ("3", "ctrl-3", "shift-3", "down", "shift-up", "enter", "owner-3", "deleted-3") and gives what was reported. */
function play(ids: string, gestures: string): string {
  let rows: Row[] = ids.split("").map((id) => ({ id, selectable: id !== "x" }));
  let selected: Row[] = [];
  let cursor: ListCursor = {};
  const rules = () => new ListSelection(rows, selected, cursor, (row) => row.id);

  const stepOf = (target: string, modifier?: string): SelectionStep<Row> | undefined => {
    if (target === "enter") return rules().activate();
    if (target === "down" || target === "up") return rules().move(target === "up" ? -1 : 1, modifier === "shift");
    if (modifier === "owner") return { cursor, selection: [{ id: target }] };
    if (modifier === "shift") return rules().selectRange({ id: target });
    return modifier === "ctrl" ? rules().toggleItem({ id: target }) : rules().selectItem({ id: target });
  };

  const reports = gestures.split(" ").map((gesture) => {
    const [target = "", modifier] = gesture.split("-").toReversed();
    if (modifier === "deleted") {
      rows = rows.filter((row) => !target.includes(row.id));
      selected = selected.filter((row) => !target.includes(row.id));
      cursor = rules().followSelection();
      return "-";
    }
    const step = stepOf(target, modifier);
    cursor = step?.cursor ?? cursor;
    if (!step?.selection) return "-";
    selected = step.selection;
    cursor = rules().followSelection();
    return selected.map((row) => row.id).join("");
  });
  return reports.join(" ");
}

test.each([
  ["keys do nothing in an empty list", "", "down up enter", "- - -"],
  ["from nowhere, down is the first alone", "123", "shift-down", "1"],
  ["from nowhere, up is the last", "123", "up", "3"],
  ["the ends don't wrap", "12", "1 up down down", "1 - 2 -"],
  ["a row that isn't selectable stops the keys", "x12", "down 1 up", "- 1 -"],
  ["after a deletion, down goes on behind the gap", "12345", "3 deleted-3 down", "3 - 4"],
  ["and up before it", "12345", "3 deleted-3 up", "3 - 2"],
  ["after several are deleted, down goes on behind them", "12345", "2 shift-4 deleted-234 down", "2 234 - 5"],
  ["and up before them", "12345", "4 shift-2 deleted-234 up", "4 234 - 1"],
  ["toggling appends, removes, and spares the only one", "123", "2 ctrl-2 ctrl-1 ctrl-3 ctrl-2", "2 - 21 213 13"],
  ["a range keeps its anchor", "1234567", "3 shift-7 shift-1", "3 34567 123"],
  ["a range needs an anchor", "123", "shift-2", "-"],
  ["a toggle moves the anchor, and a range replaces all", "12345", "1 ctrl-4 shift-5", "1 14 45"],
  ["a toggle leaves the cursor", "12345", "1 ctrl-4 down", "1 14 2"],
  ["Shift and arrows grow and shrink a range", "1234", "2 shift-down shift-up shift-up", "2 23 2 12"],
  ["Enter reports the row of the cursor alone", "123", "1 shift-down enter", "1 12 2"],
  ["the cursor follows the owner's selection", "12345", "1 owner-4 down", "1 4 5"],
  ["a cursor on a row that is gone starts anew", "123", "owner-9 enter down", "9 - 1"],
])("%s", (_name, ids, gestures, reports) => {
  expect(play(ids, gestures)).toBe(reports);
});
