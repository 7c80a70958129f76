import { expect, onTestFinished, test } from "vitest";
import { openEditor, type TestEditor } from "../../testing/openEditor.ts";
import { getBlockTextLength } from "../blocks/blockText.ts";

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
const SEEDS = [1, 2, 3, 4];

function createRandom(seed: number): (below: number) => number {
  let state = seed * 7919;
  return (below) => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return Math.floor((state / 2 ** 32) * below);
  };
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
    return [`compose "${result}"`, () => e.compose(["n", "ni"], result)];
  }
  if (kind < 80) {
    const command = pick(COMMANDS);
    return [command, () => (e.editor.executeBlockCommand(command), e.settle())];
  }
  const count = e.editor.data().blocks.length;
  const offsetIn = (index: number) => (random(3) === 0 ? 0 : random(getBlockTextLength(e.block(index)) + 1));
  const first = random(count);
  const last = kind < 93 ? first : Math.min(count - 1, first + random(3));
  const start = offsetIn(first);
  const end = kind < 93 ? start : Math.max(offsetIn(last), first === last ? start : 0);
  return [`select ${first}:${start} ${last}:${end}`, () => e.select(first, start, last, end)];
}

test.each(SEEDS)("random edits keep page and document equal, and undo and redo all the way (seed %i)", async (seed) => {
  const e = await openEditor(START, { titleInEditor: seed % 2 === 0, strictList: seed % 3 === 0 });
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
    expect(() => e.expectInStep(), context).not.toThrow();
    expect(e.editor.undoState.hasGroup(), context).toBe(false);
    expect(e.editor.hasFocus(), `the caret is lost after ${context}`).toBe(true);
  }

  while (e.editor.redo());
  const edited = structuredClone(e.editor.data());
  while (e.editor.undo()) e.expectInStep();
  expect(e.editor.data().blocks).toEqual(original.blocks);
  while (e.editor.redo()) e.expectInStep();
  expect(e.editor.data()).toEqual(edited);
});
