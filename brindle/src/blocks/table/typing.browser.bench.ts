// A key in the middle of a table of 50 rows and 20 columns, beside one in the middle of as many paragraphs.
import { range } from "es-toolkit";
import { test } from "vitest";
import { openEditor } from "../../../testing/openEditor.ts";
import { cellAt, createTableDoc, putCaret } from "../../../testing/tables.ts";
import { reportTypingCost } from "../../../testing/typingCost.ts";

const ROWS = range(50).map((row) => range(20).map((col) => `r${row}c${col}`));

test("typing in paragraphs", async () => {
  const e = await openEditor(ROWS.flat());
  e.block(500).scrollIntoView({ block: "center" });
  await e.select(500, -1);
  await reportTypingCost("paragraphs");
});

test("typing in a cell", async () => {
  const e = await openEditor(createTableDoc(ROWS.map((row) => row.join("|"))));
  cellAt(e, 25, 10).scrollIntoView({ block: "center", inline: "center" });
  await putCaret(e, 25, 10);
  await reportTypingCost("table");
});
