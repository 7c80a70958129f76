import { isEqual } from "es-toolkit";
import { expect, test, vi } from "vitest";
import { useTinyStretches } from "../../testing/useTinyStretches.ts";
import { getBlockTextLength } from "../blocks/blockText.ts";
import { isTextTypeBlock } from "../blocks/blockKinds.ts";
import { selectBlocks } from "../blocks/selection/selectBlocks.ts";
import { SharedNote } from "./testing/SharedNote.ts";

const STEPS = 60;
const KEYS = [
  ["a"],
  ["b", "c"],
  ["Enter"],
  ["Enter"],
  ["Backspace"],
  ["Backspace"],
  ["Delete"],
  ["Tab"],
  ["Shift+Tab"],
  ["Control+b"],
  ["Control+z"],
  ["Control+Shift+z"],
  ["Shift+Enter"],
  ["Home", "-", " "],
  ["Home", "1", ".", " "],
  ["Home", "#", " "],
  ["Shift+ArrowDown", "x"],
  ["Shift+ArrowUp", "Backspace"],
];

const line = (id: string, insert: string, type = "text") => ({ id, type, text: [{ insert }] });
const DOC = {
  blocks: [
    line("_1", "first line"),
    { ...line("_2", "an item", "list"), level: 1, ordered: true, start: 1, groupId: "_g" },
    { id: "_3", type: "table", text: [], rows: 1, cols: 2, children: ["_left", "_right"] },
    line("_4", "between"),
    { id: "_5", type: "code", text: [], children: ["_lines"], code: "code" },
    line("_6", "last line"),
  ],
  _left: [line("_7", "left")],
  _right: [line("_8", "right")],
  _lines: [line("_9", "code", "code-line")],
  comments: {},
};

test.each([
  { note: "whole", seed: 1 },
  { note: "in stretches", seed: 2 },
])("two editors under random keys and cuts show what the server holds, $note", async ({ note: kind, seed }) => {
  if (kind === "in stretches") useTinyStretches();
  let state = seed;
  const below = (bound: number) => (state = (state * 48_271) % 0x7fffffff) % bound;
  const warn = vi.spyOn(console, "warn");
  const note = await SharedNote.create(DOC);
  const [ann, bob] = [await note.open("ann"), await note.open("bob")];

  for (let step = 0; step < STEPS; step++) {
    const person = below(2) ? ann : bob;
    const { editor } = person;
    if (below(6) === 0) editor.setOffline(!editor.isOffline());
    const blocks = editor.getAllBlocks({ deep: true }).filter(isTextTypeBlock);
    const block = blocks[below(blocks.length)];
    if (!block) continue;
    const offset = below(getBlockTextLength(block) + 1);
    editor.rootContainer().focus();
    selectBlocks(block, offset, block, offset);
    await person.press(...(KEYS[below(KEYS.length)] ?? []));
    ann.expectInStep();
    bob.expectInStep();
  }

  for (const { editor } of [ann, bob]) editor.setOffline(false);
  await expect
    .poll(
      async () => isEqual(await note.onServer(), ann.editor.data()) && isEqual(ann.editor.data(), bob.editor.data()),
    )
    .toBe(true);
  expect(bob.texts()).toEqual(ann.texts());
  expect(
    warn.mock.calls.flat().filter((message) => /redrawing|dropped|differed|conflict/.test(String(message))),
  ).toEqual([]);
});
