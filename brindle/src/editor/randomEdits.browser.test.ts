import { expect, onTestFinished, test } from "vitest";
import type { DocBlock, DocData } from "../../../commons/index.ts";
import { createRandom } from "../../testing/createRandom.ts";
import { parseLines } from "../../testing/notation.ts";
import { openEditor, type TestEditor } from "../../testing/openEditor.ts";
import { useTinyStretches } from "../../testing/useTinyStretches.ts";
import { isComplexBlock } from "../blocks/blockKinds.ts";
import { getBlockTextLength } from "../blocks/blockText.ts";
import { selectBlocks } from "../blocks/selection/selectBlocks.ts";

const START = [
  "# Title",
  "one **two** [three](https://example.com/)",
  "- a",
  "  - b",
  "1. c",
  "2. d⟦br⟧e",
  "<embed:hr>",
  "## Section",
  "> quote `code`",
  "[ ] task",
  "",
];
const KEYS = `Enter Enter Enter Backspace Backspace Backspace Backspace Delete Delete Tab Shift+Tab Shift+Enter Home End
  ArrowLeft ArrowRight ArrowUp ArrowDown Shift+ArrowLeft Shift+ArrowRight Shift+ArrowUp Shift+ArrowDown Shift+Home Shift+End
  Control+Backspace Control+Delete Control+b Control+i Control+u Control+z Control+z Control+y`.split(/\s+/);
const TEXTS = ["a", "word ", "12", " ", "# ", "- ", "1. ", "> ", "[] ", "**b** ", "`c` ", "---\n", "é"];
const COMMANDS = `toHeading2 toBodyText toQuoted toOrderedList toUnorderedList toCheckbox indent outdent alignCenter
  cloneBlockBelow moveBlockUp moveBlockDown`.split(/\s+/);
const STEPS = 60;

/** A seed that has shown a fault stays in this list. */
const SEEDS = [1, 2, 3, 19, 32];

function createStart(): DocData {
  const toBlocks = (lines: (string | DocBlock)[]) => parseLines(lines).map(({ block }) => block);
  const complex = { text: [], quoted: false };
  const table = {
    id: "_table001",
    type: "table",
    rows: 1,
    cols: 2,
    children: ["_cell0001", "_cell0002"],
    colsWidth: [99, 99],
  };
  const code = { id: "_code0001", type: "code", children: ["_lines001"], code: "let x;" };
  return {
    blocks: toBlocks([...START, { ...table, ...complex }, "between", { ...code, ...complex }, "end"]),
    comments: {},
    _cell0001: toBlocks(["cell", "- item"]),
    _cell0002: toBlocks([""]),
    _lines001: toBlocks(["let x;"]).map((line) => ({ ...line, type: "code-line" })),
  };
}

function paste(e: TestEditor, text: string): void {
  const clipboardData = new DataTransfer();
  clipboardData.setData("text/plain", text);
  e.editor
    .rootContainer()
    .dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
}

function chooseStep(e: TestEditor, random: (below: number) => number): [name: string, run: () => Promise<void>] {
  const pick = (choices: string[]) => choices[random(choices.length)] ?? "";
  const kind = random(100);
  if (kind < 45) {
    const key = pick(KEYS);
    return [`press ${key}`, () => e.press(key)];
  }
  if (kind < 65) {
    const text = pick(TEXTS);
    return [`type ${JSON.stringify(text)}`, () => e.type(text)];
  }
  if (kind < 71) {
    const result = pick(["你", "日本", ""]);
    return [`compose "${result}"`, () => e.compose(["ㄋ", "ㄋㄧ"], result)];
  }
  if (kind < 80) {
    const command = pick(COMMANDS);
    return [command, () => (e.editor.executeBlockCommand(command), e.settle())];
  }
  if (kind < 83) {
    const text = pick(["pasted", "two\nlines"]);
    return [`paste ${JSON.stringify(text)}`, () => (paste(e, text), e.settle())];
  }
  const blocks = e.editor.getAllBlocks({ deep: true }).filter((block) => !isComplexBlock(block));
  const pointIn = (index: number) => {
    const block = blocks[Math.min(index, blocks.length - 1)] ?? e.block(0);
    return { block, offset: random(3) === 0 ? 0 : random(getBlockTextLength(block) + 1) };
  };
  const first = random(blocks.length);
  const start = pointIn(first);
  const end = kind < 94 ? start : pointIn(first + random(3));
  if (end.block === start.block) end.offset = Math.max(start.offset, end.offset);
  return ["select", () => (selectBlocks(start.block, start.offset, end.block, end.offset), e.settle())];
}

const CASES = SEEDS.flatMap((seed) => [
  { seed, note: "whole" },
  { seed, note: "in stretches" },
]);

test.each(CASES)(
  "random edits keep page and document equal, and undo and redo all the way: $seed, $note",
  async (one) => {
    const { seed } = one;
    if (one.note === "in stretches") useTinyStretches();
    const e = await openEditor(createStart(), { titleInEditor: seed % 2 === 0, strictList: seed % 3 === 0 });
    const original = structuredClone(e.editor.data());
    const random = createRandom(seed);
    const errors: unknown[] = [];
    const onError = (event: ErrorEvent) => errors.push(event.error);
    window.addEventListener("error", onError);
    onTestFinished(() => window.removeEventListener("error", onError));

    await e.select(1, 0);
    for (let step = 0; step < STEPS; step++) {
      const before = e.lines();
      const [name, run] = chooseStep(e, random);
      const context = `step ${step}, ${name}, in ${JSON.stringify(before)}`;
      await expect(run(), context).resolves.toBeUndefined();
      expect(errors, context).toEqual([]);
      e.expectInStep(context);
      expect(JSON.stringify(e.editor.data()), `unfinished text is stored after ${context}`).not.toMatch(/[ㄋ\u200B]/);
      expect(e.editor.undoState.hasGroup(), context).toBe(false);
      expect(e.editor.hasFocus(), `the caret is lost after ${context}`).toBe(true);
    }

    while (e.editor.redo());
    const edited = structuredClone(e.editor.data());
    while (e.editor.undo()) e.expectInStep();
    // The containers of blocks that were made on the way stay in the document.
    for (const key of Object.keys(original)) expect(e.editor.data()[key], key).toEqual(original[key]);
    while (e.editor.redo()) e.expectInStep();
    expect(e.editor.data()).toEqual(edited);
  },
);
