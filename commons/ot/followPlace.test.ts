import { expect, test } from "vitest";
import type { DocData, TextChangeOp } from "../doc/DocData.ts";
import { toPlainText } from "../text/richText.ts";
import { deleteBlockOp, editTextOp, insertBlockOp } from "./blockOps.ts";
import { composeOps, DocType, type DocOp } from "./DocType.ts";
import { followPlace } from "./followPlace.ts";

let ids = 0;
const insert = (index: number, text: string) =>
  insertBlockOp("blocks", index, { id: `_new${++ids}`, type: "text", text: text ? [{ insert: text }] : [] });
const edit = (index: number, ...change: TextChangeOp[]) => editTextOp("blocks", index, change);
const remove = (index: number) => deleteBlockOp("blocks", index);

/** "^" marks the caret, "{" where a selection begins. */
test.each<{ name: string; before: string; ops: DocOp[]; after: string }>([
  {
    name: "a join by somebody who types on there",
    before: "one|tw^o",
    ops: [edit(0, { retain: 3 }, { insert: " and two, too" }), remove(1)],
    after: "one and tw^o, too",
  },
  {
    name: "a join with the line below",
    before: "one^|two",
    ops: [edit(0, { retain: 3 }, { insert: "two" }), remove(1)],
    after: "one^two",
  },
  {
    name: "a split by somebody who types on there",
    before: "one two^",
    ops: [edit(0, { retain: 4 }, { delete: 3 }), insert(1, "two"), edit(1, { insert: "or " })],
    after: "one |or two^",
  },
  {
    name: "a split that leaves one letter",
    before: "one^",
    ops: [edit(0, { retain: 2 }, { delete: 1 }), insert(1, "e")],
    after: "on|e^",
  },
  {
    name: "a split at the caret",
    before: "one^two",
    ops: [edit(0, { retain: 3 }, { delete: 3 }), insert(1, "two")],
    after: "one^|two",
  },
  {
    name: "a split where a selection begins",
    before: "one{two",
    ops: [edit(0, { retain: 3 }, { delete: 3 }), insert(1, "two")],
    after: "one|{two",
  },
  {
    name: "a split at the line's start",
    before: "^one",
    ops: [edit(0, { delete: 3 }), insert(1, "one")],
    after: "|^one",
  },
  {
    name: "a move of the line by somebody who has changed it",
    before: "top|buy milk^ and eggs",
    ops: [insert(0, "buy more milk and eggs"), remove(2)],
    after: "buy more milk^ and eggs|top",
  },
  {
    name: "a deletion of the word before it",
    before: "one two^ three",
    ops: [edit(0, { retain: 3 }, { delete: 4 })],
    after: "one^ three",
  },
  { name: "a deletion of its line", before: "one|tw^o", ops: [remove(1)], after: "one" },
  {
    name: "a deletion of its line by somebody who types a word that begins alike",
    before: "tea^|one",
    ops: [remove(0), edit(0, { retain: 3 }, { insert: " teapots" })],
    after: "one teapots",
  },
])("a caret keeps its letters after $name", ({ before, ops, after }) => {
  const lines = before.split("|");
  const index = lines.findIndex((line) => /[{^]/.test(line));
  const doc: DocData = {
    blocks: lines.map((line, at) => ({ id: `_${at}`, type: "text", text: [{ insert: line.replace(/[{^]/, "") }] })),
    comments: {},
  };
  const offset = lines[index]?.search(/[{^]/) ?? 0;
  const op = composeOps(ops);
  const place = followPlace(doc, op, { id: `_${index}`, offset }, before.includes("{"));
  const shown = DocType.apply(doc, op).blocks.map(({ id, text = [] }) => {
    const line = toPlainText(text);
    const mark = before.includes("{") ? "{" : "^";
    return id === place?.id ? line.slice(0, place.offset) + mark + line.slice(place.offset) : line;
  });
  expect(shown.join("|")).toBe(after);
});
