import { expect, onTestFinished, test } from "vitest";
import type { DocData } from "../../../../commons/index.ts";
import { commitComposition } from "../../../testing/input.ts";
import { openEditor, type TestEditor } from "../../../testing/openEditor.ts";
import { createLongDoc } from "../../../testing/sampleDocs.ts";
import { useTinyStretches } from "../../../testing/useTinyStretches.ts";
import { getAllCommentTarget } from "../../comment/anchors.ts";
import { RichTextDocument } from "../../text/RichTextDocument.ts";
import { collapseHeadingBlock } from "../HeadingBlock.ts";
import { getFirstVisibleBlock } from "./deepNavigation.ts";
import { stretching } from "./Stretches.ts";

const COUNT = 1500;
const LONG_TEXT = new RichTextDocument([{ insert: "long ".repeat(200) }]);

/** Headings and quotes have other margins than text. */
function createMixedDoc(): DocData {
  const doc = createLongDoc(COUNT);
  doc.blocks.forEach((block, index) => {
    if (index % 7 === 3) Object.assign(block, { type: "heading", heading: 1 + (index % 3) });
    if (index % 5 === 2) block.quoted = true;
  });
  return doc;
}

function isSkipped(block: Element): boolean {
  return !block.checkVisibility({ contentVisibilityAuto: true });
}

function readPlaces(e: TestEditor): number[] {
  const root = e.editor.rootContainer();
  const { top } = root.getBoundingClientRect();
  return [...root.children].map((block) => Math.round(block.getBoundingClientRect().top - top));
}

async function afterPaint(frames: number): Promise<void> {
  for (let frame = 0; frame < frames; frame++) {
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  }
}

/** The same note twice: as a long one, and laid out whole. */
async function openBoth(
  doc = createMixedDoc(),
): Promise<{ e: TestEditor; whole: TestEditor; expectSamePlaces: () => Promise<void> }> {
  const { minBlocks } = stretching;
  const e = await openEditor(doc);
  stretching.minBlocks = Infinity;
  const whole = await openEditor(doc);
  stretching.minBlocks = minBlocks;
  const findMisplaced = () => {
    const expected = readPlaces(whole);
    return readPlaces(e).flatMap((top, index) => (top === expected[index] ? [] : [{ index, top }]));
  };
  const expectSamePlaces = () => expect.poll(findMisplaced).toEqual([]);
  await expectSamePlaces();
  return { e, whole, expectSamePlaces };
}

test("every block of a long note is where it would be if nothing were skipped, at any width", async () => {
  const { e, whole, expectSamePlaces } = await openBoth();
  expect([...e.editor.rootContainer().children].filter(isSkipped).length).toBeGreaterThan(COUNT / 2);
  for (const { editor } of [e, whole]) editor.editorElement.style.width = "500px";
  await expectSamePlaces();
});

test("list items that are skipped get the height that they have for a reader, and for a writer", async () => {
  const doc = createLongDoc(COUNT);
  doc.blocks.forEach((block, index) => {
    // Some of them end just where only a reader's line has room.
    Object.assign(block, { type: "list", level: 1, start: 1, text: [{ insert: "a ".repeat(40 + (index % 40)) }] });
  });
  const { e, whole, expectSamePlaces } = await openBoth(doc);
  for (const readonly of [true, false]) {
    for (const { editor } of [e, whole]) editor.setReadOnly(readonly);
    await expectSamePlaces();
  }
});

test.each<[string, (test: TestEditor) => unknown]>([
  ["a longer text", (t) => t.editor.updateBlockText(t.block(700), LONG_TEXT, { updateBlock: true })],
  ["a picture that has loaded", (t) => (t.block(700).style.height = "300px")],
  [
    "quotes at the ends of a stretch",
    (t) => [499, 850].map((at) => t.editor.executeBlockCommand("toQuoted", t.block(at))),
  ],
  ["a new block", (t) => t.editor.insertTextBlock(t.editor.rootContainer(), 700, "new", {}, { focusToBlock: false })],
])("blocks that are skipped make room for %s among them", async (_name, change) => {
  const { e, whole, expectSamePlaces } = await openBoth();
  expect(isSkipped(e.block(700))).toBe(true);
  change(e);
  change(whole);
  await expectSamePlaces();
});

test("a note that is edited everywhere, and by undo, is laid out as if nothing were skipped", async () => {
  const { e, whole, expectSamePlaces } = await openBoth();
  const commands = ["toHeading1", "toQuoted", "toUnorderedList", "toBodyText", "cloneBlockBelow", "moveBlockUp"];
  const edit = ({ editor }: TestEditor, step: number) => {
    const block = editor.getBlockByIndex(editor.rootContainer(), (step * 577) % COUNT);
    if (step % 4 === 0) editor.undo();
    else if (step % 7 === 0) editor.deleteBlock(block, { localAction: true });
    else editor.executeBlockCommand(commands[step % commands.length] ?? "", block);
  };
  for (let step = 1; step <= 60; step++) {
    for (const test of [e, whole]) edit(test, step);
    if (step % 15 === 0) await expectSamePlaces();
  }
});

test("what is on the screen stays there while the heights above it become known", async () => {
  const e = await openEditor(createMixedDoc());
  const scroller = e.editor.editorElement;
  scroller.scrollTop = 40_000;
  await afterPaint(2);
  const seen = getFirstVisibleBlock(e.editor);
  const top = seen?.getBoundingClientRect().top;
  await afterPaint(10);
  expect(seen?.getBoundingClientRect().top).toBeCloseTo(top ?? Number.NaN, 0);
});

test("what is on the screen is there again when the note was hidden and comes back with another width", async () => {
  const e = await openEditor(Array.from({ length: COUNT }, (_, index) => `L${index} ${"word ".repeat(80)}`));
  const { editorElement, rootElement } = e.editor;
  e.editor.settleHeights();
  await afterPaint(3);
  editorElement.scrollTop += e.block(900).getBoundingClientRect().top;
  await afterPaint(3);
  editorElement.style.display = "none";
  await afterPaint(3);
  rootElement.style.width = "400px";
  editorElement.style.display = "";
  await afterPaint(20);
  expect(e.block(900).getBoundingClientRect().top).toBeCloseTo(0, 0);
});

test("the first line on show is known right after a jump, before the browser draws it", async () => {
  const e = await openEditor(createLongDoc(COUNT));
  const line = e.block(900);
  e.editor.settleHeights();
  await afterPaint(3);
  e.editor.editorElement.scrollTop += line.getBoundingClientRect().top;
  expect(isSkipped(line)).toBe(true);
  expect(getFirstVisibleBlock(e.editor)).toBe(line);
});

test("a jump finds its block while the heights on the way are only guessed, also after the font changed", async () => {
  const doc = createMixedDoc();
  const e = await openEditor(doc);
  const { editorElement, rootElement } = e.editor;
  const jump = async (index: number) => {
    e.editor.animateScrollToBlock(e.block(index));
    await expect.poll(() => Math.abs(e.block(index).getBoundingClientRect().top - innerHeight / 2)).toBeLessThan(50);
  };
  await jump(COUNT - 200);
  const height = editorElement.scrollHeight;
  rootElement.style.setProperty("--editor-font-size", "30px");
  await expect.poll(() => editorElement.scrollHeight).toBeGreaterThan(height * 1.4);
  await jump(COUNT / 3);
});

test("a jump finds its block although a picture above it loads meanwhile", async () => {
  const e = await openEditor(Array<string>(100).fill("line"));
  e.editor.animateScrollToBlock(e.block(70));
  e.block(1).style.paddingBottom = "400px";
  await expect.poll(() => Math.abs(e.block(70).getBoundingClientRect().top - innerHeight / 2)).toBeLessThan(50);
});

test("line numbers count what is skipped", async () => {
  const e = await openEditor(createMixedDoc(), { lineNumber: true });
  // The width tells how many digits there are.
  const sheet = document.head.appendChild(document.createElement("style"));
  onTestFinished(() => sheet.remove());
  sheet.textContent = ".editor-block::before { width: auto !important; padding: 0 !important }";
  const widthOf = (index: number) => Number.parseFloat(getComputedStyle(e.block(index), "::before").width);
  const first = widthOf(0);
  await afterPaint(10);
  e.block(-1).scrollIntoView();
  await expect.poll(() => widthOf(-1) / first).toBeCloseTo(String(COUNT).length, 0);
});

test("a folded section leaves no gap, however long it is", async () => {
  const doc = createLongDoc(COUNT);
  for (const index of [2, COUNT - 2]) Object.assign(doc.blocks[index] ?? {}, { type: "heading", heading: 1 });
  const e = await openEditor(doc);
  await afterPaint(10);
  collapseHeadingBlock(e.block(2));
  const gap = e.block(COUNT - 2).getBoundingClientRect().top - e.block(2).getBoundingClientRect().bottom;
  expect(gap).toBeLessThan(50);
});

test("a note that has just opened is whole for its first key", async () => {
  const doc = createLongDoc(COUNT);
  const far = 1400;
  Object.assign(doc.blocks[far] ?? {}, { comments: ["far"] });
  const e = await openEditor(doc);
  expect(getAllCommentTarget(e.editor, "far")[0]?.offsetHeight).toBeGreaterThan(0);
  expect(isSkipped(e.block(far))).toBe(true);
  expect(e.editor.toPlainText().split("\n")).toHaveLength(COUNT);
  await e.select(far, -1);
  await e.type("!");
  expect(e.stored(far).text?.[0]?.insert).toMatch(/\.!$/);
  await e.press("Control+Home", "Shift+Control+End");
  expect([e.editor.getSelectionDetail().startBlock, e.editor.getSelectionDetail().endBlock]).toEqual([
    e.block(0),
    e.block(-1),
  ]);
});

test("what is typed after scrolling away from an empty line goes into that line", async () => {
  const doc = createLongDoc(COUNT);
  for (const index of [700, 900]) Object.assign(doc.blocks[index] ?? {}, { text: [] });
  const e = await openEditor(doc);
  for (const index of [700, 900]) {
    await e.select(index, 0);
    e.block(index).scrollIntoView();
    await afterPaint(10);
    e.editor.editorElement.scrollTop = 0;
    await afterPaint(10);
    await e.type("!");
    expect(e.stored(index).text).toEqual([{ insert: "!" }]);
  }
});

test("a note that is scrolled far down takes the focus as a short one does", async () => {
  const e = await openEditor(createLongDoc(COUNT));
  e.block(700).scrollIntoView();
  await afterPaint(10);
  e.editor.rootContainer().focus();
  await e.type("!");
  expect(e.stored(0).text?.[0]?.insert).toMatch(/^!/);
});

test("an input method goes on while others make the note long", async () => {
  useTinyStretches();
  const e = await openEditor(["one‸"]);
  await e.compose(["ㄋ", "ㄋㄧ"]);
  const { editor } = e;
  for (let count = 0; count < 9; count++) {
    const id = `_other${count}`;
    editor.updateDocumentByRemoteOps([["blocks", 0, { i: { id, type: "text", text: [{ insert: id }] } }]], false);
  }
  await commitComposition("你");
  await e.settle();
  expect(e.block(-1).textContent).toContain("one你");
});
