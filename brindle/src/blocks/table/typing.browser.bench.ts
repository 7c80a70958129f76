// A key in the middle of a table of 50 rows and 20 columns, beside one in the middle of as many paragraphs.
import { range } from "es-toolkit";
import { test } from "vitest";
import { openEditor } from "../../../testing/openEditor.ts";
import { cellAt, createTableDoc, putCaret } from "../../../testing/tables.ts";
import { compareTypingCost, TypingPlace } from "../../../testing/typingCost.ts";

const ROWS = range(50).map((row) => range(20).map((col) => `r${row}c${col}`));

test.each([
  ["words", "the quick brown fox jumps"],
  ["a word that widens its column", "thequickbrownfoxjumpsover"],
])("typing %s in a cell", async (_name, typed) => {
  const table = await openEditor(createTableDoc(ROWS.map((row) => row.join("|"))));
  const text = await openEditor(ROWS.flat());
  const placeInText = () => {
    text.block(500).scrollIntoView({ block: "center" });
    return text.select(500, -1);
  };
  const placeInCell = () => {
    cellAt(table, 25, 10).scrollIntoView({ block: "center", inline: "center" });
    return putCaret(table, 25, 10);
  };
  const inText = new TypingPlace("paragraphs", text, placeInText, typed);
  const inCell = new TypingPlace("table", table, placeInCell, typed);
  await compareTypingCost(inText, inCell);
});
