// Three people type at one caret, each at their own distance from the service.
import { isEqual } from "es-toolkit";
import { expect, onTestFinished, test, vi } from "vitest";
import { assert } from "../../../commons/index.ts";
import { getBlockPlainText } from "../blocks/blockData.ts";
import { SharedNote } from "./testing/SharedNote.ts";

const STEPS = 50;
const LONGEST_DELAY_MS = 120;

/** Messages to the service take their time, as they do from elsewhere in the world. */
function slowDown(pickDelayMs: () => number): void {
  const { send } = WebSocket.prototype;
  const delays = new Map<WebSocket, number>();
  const sending = vi.spyOn(WebSocket.prototype, "send").mockImplementation(function (this: WebSocket, data) {
    const delayMs = delays.get(this) ?? pickDelayMs();
    delays.set(this, delayMs);
    setTimeout(() => this.readyState === WebSocket.OPEN && send.call(this, data), delayMs);
  });
  onTestFinished(() => sending.mockRestore());
}

test.each([1, 2, 3])("each writes a whole word, live and offline, seed %i", async (seed) => {
  let state = seed * 7919;
  const below = (bound: number) => (state = (state * 48_271) % 0x7fffffff) % bound;
  const note = await SharedNote.create(["1  2"]);
  const writers = [
    { e: await note.open("ann"), lastOfOwn: /[A-Z](?=[^A-Z]*$)/, word: "HELLOWORLDANNA", typed: "" },
    { e: await note.open("bob"), lastOfOwn: /[a-z](?=[^a-z]*$)/, word: "bonjourlemonde", typed: "" },
    { e: await note.open("carl"), lastOfOwn: /[α-ω](?=[^α-ω]*$)/, word: "αβγδεζηθικλμνο", typed: "" },
  ];
  slowDown(() => below(LONGEST_DELAY_MS));

  for (let step = 0; step < STEPS; step++) {
    const writer = writers[below(writers.length)];
    assert(writer, "there is a writer");
    const { e, lastOfOwn, word, typed } = writer;
    const kind = below(20);
    if (kind === 0) e.editor.setOffline(!e.editor.isOffline());
    const key = kind < 3 && typed.length > 1 ? "Backspace" : word.charAt(typed.length);
    if (!key) continue;
    // The page has one caret, which they take in turn.
    e.editor.rootContainer().focus({ preventScroll: true });
    e.editor.selectBlock(e.block(0), getBlockPlainText(e.block(0)).search(lastOfOwn) + 1 || 2);
    await e.press(key);
    writer.typed = key === "Backspace" ? typed.slice(0, -1) : typed + key;
    if (below(5) === 0) await new Promise((resolve) => setTimeout(resolve, below(200)));
  }

  for (const { e } of writers) e.editor.setOffline(false);
  const [first, ...others] = writers.map(({ e }) => e.editor);
  const isSettled = () => others.every((editor) => isEqual(editor.data(), first?.data()) && !editor.isDirty());
  await expect.poll(() => isSettled() && !first?.isDirty()).toBe(true);
  const text = writers[0]?.e.texts().join();
  const words = writers.map(({ typed }) => typed);
  expect(text).toHaveLength("1  2".length + words.join("").length);
  expect(
    words.filter((word) => !text?.includes(word)),
    text,
  ).toEqual([]);
});
