import { expect, test } from "vitest";
import type { DocBlock } from "../../../../commons/index.ts";
import { clickAt, commitComposition } from "../../../testing/input.ts";
import { openEditor } from "../../../testing/openEditor.ts";
import { getNextBlockInDeep, getPreviousBlockInDeep } from "./deepNavigation.ts";
import { getBlockIndex } from "./navigation.ts";

const line = (id: string, type = "text"): DocBlock => ({ id: `_${id}`, type, text: [{ insert: id }] });
const rule = (id: string): DocBlock => ({ id, type: "embed", embedType: "hr", embedData: {} });

test("indexes follow insertions, deletions and changes made behind the editor's back", async () => {
  const e = await openEditor(Array.from({ length: 30 }, (_, index) => `line ${index}`));
  const root = e.editor.rootContainer();
  for (let step = 1; step < 60; step++) {
    const index = (step * 7) % (root.children.length - 1);
    if (step % 3) e.editor.insertTextBlock(root, index, "new", {}, { focusToBlock: false });
    else e.editor.deleteBlock(e.block(index), { localAction: true });
    if (step % 10 === 0)
      expect(e.editor.data().blocks.map(({ id }) => getBlockIndex(document.getElementById(id) ?? root))).toEqual([
        ...Array(root.children.length).keys(),
      ]);
  }
  const last = e.block(-1);
  root.prepend(last);
  expect([getBlockIndex(last), e.block(0)]).toEqual([0, last]);
});

test("two editors that show one note each find their own block", async () => {
  const [first, second] = [await openEditor([line("a")]), await openEditor([line("a")])];
  expect(first.editor.getBlockById("_a")).toBe(first.block(0));
  expect(second.editor.getBlockById("_a")).toBe(second.block(0));
});

test("reading order leads through table cells and code lines, and typing there is stored", async () => {
  const table = { id: "_t", type: "table", text: [], rows: 1, cols: 2, children: ["_c1", "_c2"], noBorder: true };
  const code = { id: "_k", type: "code", text: [], children: ["_c3"], code: "e" };
  const e = await openEditor({
    blocks: [line("a"), table, code, line("f")],
    comments: {},
    _c1: [line("b"), line("c")],
    _c2: [line("d")],
    _c3: [line("e", "code-line")],
  });
  const walk = (block: HTMLElement | null, step: typeof getNextBlockInDeep): string =>
    block ? block.textContent + walk(step(block), step) : "";
  expect([walk(e.block(0), getNextBlockInDeep), walk(e.block(-1), getPreviousBlockInDeep)]).toEqual([
    "abcdef",
    "fedcba",
  ]);

  await e.select(0, 0);
  e.editor.selectBlock(e.editor.getBlockById("_d") ?? expect.unreachable(), -1);
  await e.type("!");
  expect(e.editor.data()._c2).toMatchObject([{ text: [{ insert: "d!" }] }]);
  e.editor.selectBlock(e.editor.getBlockById("_e") ?? expect.unreachable(), -1);
  await e.type("\nx");
  expect(e.editor.data()._c3).toMatchObject([{ type: "code-line" }, { type: "code-line", text: [{ insert: "x" }] }]);
  expect(e.stored(1)).toEqual(table);
});

test("an empty note opens with one line that undo does not take away", async () => {
  const e = await openEditor({ blocks: [], comments: {} });
  expect([e.texts(), e.editor.undo()]).toEqual([[""], false]);
});

test("text that arrives with line breaks becomes blocks", async () => {
  const e = await openEditor(["a‸d"]);
  await commitComposition("b\nc");
  await e.settle();
  expect(e.lines()).toEqual(["ab", "c‸d"]);
});

test.each([
  { lines: ["Dear «sig» all ⟦br⟧"], html: "", after: ["Dear Regards,", "Ann‸ all ⟦br⟧"] },
  { lines: ["- Dear «sig»all"], html: "", after: ["- Dear Regards,", "- Ann‸all"] },
  {
    lines: ["«😀»", "all"],
    html: "<p>😁<br>\n<b>Regards</b>,</p>\n<p>Ann</p>",
    after: ["😁", "Regards,", "Ann‸", "all"],
  },
  { lines: ["«sig» **all**"], html: "<div>Regards,</div><div>Ann</div>", after: ["Regards,", "Ann‸ **all**"] },
])("lines that a script inserts in $lines become blocks, and one undo takes them back", async (row) => {
  const e = await openEditor(row.lines);
  document.execCommand(row.html ? "insertHTML" : "insertText", false, row.html || "Regards,\nAnn");
  await e.settle();
  expect(e.lines()).toEqual(row.after);
  await e.press("Control+z");
  expect(e.lines()).toEqual(row.lines.map((line) => line.replace("«", "‸").replace("»", "")));
});

test("lines that a script types one by one become blocks", async () => {
  const e = await openEditor(["Dear «sig» all ⟦br⟧"]);
  document.execCommand("insertText", false, "Regards,");
  document.execCommand("insertParagraph");
  document.execCommand("insertText", false, "Ann");
  await e.settle();
  expect(e.lines()).toEqual(["Dear Regards,", "Ann‸ all ⟦br⟧"]);
});

test("a word that a script puts right behind the caret is stored", async () => {
  const e = await openEditor(["‸see ⟦br⟧teh end"]);
  const word = e.block(0).querySelector(".text-element")?.lastChild?.firstChild ?? expect.unreachable();
  word.textContent = "the end";
  e.editor.rootContainer().dispatchEvent(new InputEvent("input", { bubbles: true }));
  expect(e.lines()).toEqual(["‸see ⟦br⟧the end"]);
});

test.each<[string, (next: HTMLElement) => void]>([
  ["loses its content", (next) => next.replaceChildren()],
  ["is gone", (next) => next.remove()],
])("when the browser's own Backspace leaves a block that %s, the page is rebuilt", async (_name, damage) => {
  const e = await openEditor(["one‸", "two", "three"]);
  e.block(0).querySelector("span")?.append("two");
  damage(e.block(1));
  e.editor
    .rootContainer()
    .dispatchEvent(new InputEvent("input", { inputType: "deleteContentBackward", bubbles: true }));
  expect(e.texts()).toEqual(["one", "two", "three"]);
});

test("embeds are marked while the selection covers them", async () => {
  const e = await openEditor(["a", rule("_r"), "b", rule("_s"), "c"]);
  const marks = () => [1, 3].map((index) => /embed-caret-(\w+)/.exec(e.block(index).className)?.[1]);
  await e.select(0, 0, 2, 1);
  await expect.poll(marks).toEqual(["full", undefined]);
  await e.select(3, 1);
  await expect.poll(marks).toEqual([undefined, "right"]);
  await e.select(4, 0);
  await expect.poll(marks).toEqual([undefined, undefined]);
});

test("a press below a last embed opens a line to write in", async () => {
  const e = await openEditor(["a", rule("_r")]);
  const { left, bottom } = e.block(1).getBoundingClientRect();
  await clickAt(left + 50, bottom + 10);
  await e.type("b");
  expect(e.lines()).toEqual(["a", "<embed:hr>", "b‸"]);
});
