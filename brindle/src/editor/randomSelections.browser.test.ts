import { expect, onTestFinished, test } from "vitest";
import { createRandom } from "../../testing/createRandom.ts";
import { pressKey } from "../../testing/input.ts";
import { openEditor, type TestEditor } from "../../testing/openEditor.ts";
import { type Point, pointAt, sendPointerEvent } from "../../testing/pointer.ts";

const LINES = ["Notes of May", "the quick brown fox", "jumps over", "", "the lazy dog", "and rests a while", ""];
const KEYS = `Shift+ArrowLeft Shift+ArrowRight Shift+ArrowUp Shift+ArrowDown Shift+ArrowDown Shift+Home Shift+End
  Control+a Home End End ArrowLeft ArrowRight ArrowUp ArrowDown x x Backspace Delete Enter`.split(/\s+/);
const VERTICAL_KEY = /Arrow(Up|Down)$/;
const EDITING_KEY = /^(x|Enter|Backspace|Delete)$/;
const STEPS = 7;
const SEQUENCES_PER_TEST = 10;
const LINE_PX = 24;

interface Place {
  line: number;
  column: number;
}

type Step =
  | { kind: "key"; key: string }
  | { kind: "click"; at: Place; times: number }
  | { kind: "shift+click"; at: Place }
  | { kind: "drag"; at: Place; to: Place };

/** The browser's own field, which shows what people expect. */
class TextField {
  /** The field remembers it for the next Up or Down. */
  column: number | null = null;
  private readonly element = document.body.appendChild(document.createElement("textarea"));
  private readonly letterPx: number;

  constructor() {
    this.element.style.cssText = `position: fixed; right: 0; top: 0; width: 380px; height: 500px; padding: 0; border: 0;
      font: 14px/${LINE_PX}px monospace; white-space: pre`;
    const context = document.createElement("canvas").getContext("2d") ?? expect.unreachable();
    context.font = "14px monospace";
    this.letterPx = context.measureText("x").width;
    onTestFinished(() => this.element.remove());
  }

  get lines(): string[] {
    return this.element.value.split("\n");
  }

  get selection(): { start: Place; end: Place; focus: Place } {
    const { selectionStart, selectionEnd, selectionDirection, value } = this.element;
    const [start, end] = [selectionStart, selectionEnd].map((offset) => {
      const before = value.slice(0, offset).split("\n");
      return { line: before.length - 1, column: before.at(-1)?.length ?? 0 };
    }) as [Place, Place];
    return { start, end, focus: selectionDirection === "backward" ? start : end };
  }

  open(lines: string[]): void {
    this.element.value = lines.join("\n");
    this.element.focus();
    this.element.setSelectionRange(0, 0);
    this.column = null;
  }

  readonly locate = ({ line, column }: Place): Point => {
    const { x, y } = this.element.getBoundingClientRect();
    return { x: x + column * this.letterPx + 1, y: y + (line + 0.5) * LINE_PX };
  };

  /** What a note does otherwise on purpose, without an effect on what the next steps mean. */
  followNote(step: Step, hasTitle: boolean): void {
    const { value, selectionStart, selectionEnd } = this.element;
    const { end, focus } = this.selection;
    if (step.kind !== "key" || !EDITING_KEY.test(step.key))
      this.column = "key" in step && VERTICAL_KEY.test(step.key) ? focus.column : null;
    // Whole lines and empty ones, taken by the pointer, leave the break behind them.
    const last = "to" in step ? step.to : "at" in step ? step.at : null;
    if (last?.line === end.line - 1 && end.column === 0 && focus.line === end.line)
      this.element.setSelectionRange(selectionStart, selectionEnd - 1);
    // There is always a line below a title.
    if (hasTitle && !value.includes("\n")) this.element.setRangeText("\n", value.length, value.length, "preserve");
  }
}

function isBefore(a: Place, b: Place): boolean {
  return a.line < b.line || (a.line === b.line && a.column < b.column);
}

function differsOnPurpose(step: Step, { lines, column, selection: { start, end, focus } }: TextField): boolean {
  const lengthOf = (line: number) => lines[line]?.length ?? 0;
  const isRange = isBefore(start, end);
  // The field moves selected text with the pointer; a note leaves that to the handles of its blocks.
  if (step.kind === "drag") return isRange && !isBefore(step.at, start) && !isBefore(end, step.at);
  if (step.kind === "click" && step.times > 1) {
    const length = lengthOf(step.at.line);
    // In its empty last line, the field takes the line above.
    if (length === 0) return step.at.line === lines.length - 1;
    // Of several lines, the field takes the break behind the last word. A note takes the word, as a field of one line does.
    return step.times === 2 && step.at.column === length;
  }
  if (step.kind !== "key") return false;
  if (VERTICAL_KEY.test(step.key)) {
    const next = focus.line + (step.key.endsWith("Up") ? -1 : 1);
    // Above the first line a note stays, and below the last it gets a new one unless that is empty.
    if (next < 0) return true;
    if (next === lines.length) return lengthOf(focus.line) > 0;
    // A note remembers no column, and goes from the end of a line to the end of the next.
    if (column !== null && column !== focus.column) return true;
    const isAtEnd = focus.column > 0 && focus.column === lengthOf(focus.line);
    return isAtEnd ? lengthOf(next) !== focus.column : lengthOf(next) < focus.column;
  }
  if (!EDITING_KEY.test(step.key) || start.line === end.line) return false;
  // A selection up to the start of the next line means the text alone.
  if (end.line === start.line + 1 && end.column === 0) return true;
  // Enter makes no new line in place of whole ones.
  return step.key === "Enter" && (start.column === 0 || end.column === lengthOf(end.line));
}

function chooseStep(lines: string[], random: (below: number) => number): Step {
  const anyPlace = () => {
    const line = random(lines.length);
    return { line, column: random((lines[line]?.length ?? 0) + 1) };
  };
  const kind = random(100);
  if (kind < 55) return { kind: "key", key: KEYS[random(KEYS.length)] ?? "x" };
  if (kind < 84) return { kind: "click", at: anyPlace(), times: [1, 1, 1, 2, 2, 3][random(6)] ?? 1 };
  if (kind < 91) return { kind: "shift+click", at: anyPlace() };
  return { kind: "drag", at: anyPlace(), to: anyPlace() };
}

/** Sent without a pause, as the browser keeps their order. */
async function perform(step: Step, locate: (place: Place) => Point): Promise<void> {
  if (step.kind === "key") return pressKey(step.key);
  const [from, to] = [locate(step.at), locate("to" in step ? step.to : step.at)];
  const times = "times" in step ? step.times : 1;
  const shift = step.kind === "shift+click" ? { modifiers: 8 } : {};
  const sent = [sendPointerEvent("mouseMoved", from)];
  for (let clickCount = 1; clickCount <= times; clickCount++) {
    const fields = { button: "left", clickCount, ...shift };
    sent.push(sendPointerEvent("mousePressed", from, fields));
    if (step.kind === "drag") sent.push(sendPointerEvent("mouseMoved", to, { button: "left", buttons: 1 }));
    sent.push(sendPointerEvent("mouseReleased", to, fields));
  }
  await Promise.all(sent);
}

function locateInNote(e: TestEditor, { line, column }: Place): Point {
  const block = e.block(line);
  const text = block.querySelector(".text-element") ?? expect.unreachable("no text");
  const { x, y, height } = text.getBoundingClientRect();
  const point = text.textContent ? pointAt(block, column) : { x, y: y + height / 2 };
  return { ...point, x: point.x + 1 };
}

async function compare(field: TextField, seed: number): Promise<void> {
  const random = createRandom(seed);
  const hasTitle = seed % 2 === 0;
  const steps: { step: Step; lines: string[] }[] = [];
  field.open(LINES);
  while (steps.length < STEPS) {
    const step: Step = steps.length === STEPS - 1 ? { kind: "key", key: "x" } : chooseStep(field.lines, random);
    if (differsOnPurpose(step, field)) {
      if (steps.length === STEPS - 1) break;
      continue;
    }
    await perform(step, field.locate);
    field.followNote(step, hasTitle);
    steps.push({ step, lines: field.lines });
  }

  const e = await openEditor(LINES, { titleInEditor: hasTitle });
  await e.select(0, 0);
  for (const [index, { step, lines }] of steps.entries()) {
    await perform(step, (place) => locateInNote(e, place));
    await e.settle();
    const done = steps.slice(0, index + 1).map((one) => one.step);
    expect(e.texts(), `seed ${seed}, after ${JSON.stringify(done)}`).toEqual(lines);
  }
  e.editor.editorElement.remove();
}

/** The toolbar over a selection may lie on the line that is to be clicked. */
function letToolbarsThrough(): void {
  const style = document.head.appendChild(document.createElement("style"));
  style.textContent = "[data-tippy-root], [data-tippy-root] * { pointer-events: none !important }";
  onTestFinished(() => style.remove());
}

test.each(Array.from({ length: 20 }, (_, index) => 1 + index * SEQUENCES_PER_TEST))(
  "selecting, leaving and typing give what they give in a text field: %i",
  async (first) => {
    const field = new TextField();
    letToolbarsThrough();
    for (let seed = first; seed < first + SEQUENCES_PER_TEST; seed++) await compare(field, seed);
  },
);
