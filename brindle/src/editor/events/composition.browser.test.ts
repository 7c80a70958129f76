import { beforeEach, describe, expect, test } from "vitest";
import { commitComposition, setComposition } from "../../../testing/input.ts";
import { openEditor, type TestEditor } from "../../../testing/openEditor.ts";
import { RichTextDocument } from "../../text/RichTextDocument.ts";
import { clientType } from "../../utils/client.ts";

const STEPS = ["n", "ni", "ni h", "ni hao"];

test.each([
  { name: "in an empty block", start: ["‸"], end: ["你好‸"] },
  { name: "at the start", start: ["‸ab"], end: ["你好‸ab"] },
  { name: "inside bold text", start: ["**a‸b**"], end: ["**a你好‸b**"] },
  { name: "at the end of a list item", start: ["1. a‸", "2. b"], end: ["1. a你好‸", "2. b"] },
  { name: "behind a box", start: ["a⟦br⟧‸"], end: ["a⟦br⟧你好‸"] },
  { name: "over a selection", start: ["a«bc»d"], end: ["a你好‸d"] },
  { name: "over a whole text", start: ["x", "# «abc»", "y"], end: ["x", "# 你好‸", "y"] },
  { name: "over several blocks", start: ["x", "a«b", "- c", "<embed:hr>", "d»e", "y"], end: ["x", "a你好‸e", "y"] },
  { name: "over the whole note", start: ["«a", "b»"], end: ["你好‸"] },
  { name: "beside an embed", start: ["a", "<embed:hr>‸", "b"], end: ["a", "<embed:hr>", "你好‸b"] },
])("composing $name gives the text once, as one undo step", async ({ start, end }) => {
  const e = await openEditor(start);
  const before = e.texts();
  await e.compose(STEPS, "你好");
  expect(e.lines()).toEqual(end);
  await e.type("!");
  expect(e.lines()).toEqual(end.map((line) => line.replace("‸", "!‸")));
  await e.press("Control+z", "Control+z");
  expect(e.texts()).toEqual(before);
});

test.each([[["‸"]], [["a‸b"]], [["x", "‸"]], [["x", "- ‸"]]])(
  "a cancelled composition leaves %j as it was",
  async (start) => {
    const e = await openEditor(start);
    await e.compose(["k", "か"], "");
    expect(e.lines()).toEqual(start);
    expect(e.editor.isDirty()).toBe(false);
    await e.type("z");
    expect(e.lines()).toEqual(start.map((line) => line.replace("‸", "z‸")));
  },
);

test.each([
  { start: ["a", "«<embed:hr>", "b»c"], end: ["a", "你好‸c"] },
  { start: ["a«b", "<embed:hr>»", "c"], end: ["a你好‸", "c"] },
  { start: ["a", "«<embed:hr>»", "c"], end: ["a", "你好‸", "c"] },
])("composing over an embed in $start replaces it", async ({ start, end }) => {
  const e = await openEditor(start);
  await e.compose(STEPS, "你好");
  expect(e.lines()).toEqual(end);
});

test.each([[["a‸b"]], [["a«x", "y»b"]]])(
  "a composition in %j that never ends does not block the keys",
  async (start) => {
    const e = await openEditor(start);
    e.editor.rootContainer().dispatchEvent(new CompositionEvent("compositionstart"));
    await e.type("c\n");
    expect(e.lines()).toEqual(["ac", "‸b"]);
  },
);

test("a word that is converted again where it stands comes once", async () => {
  const e = await openEditor(["一本の橋‸だ"]);
  const root = e.editor.rootContainer();
  root.dispatchEvent(new CompositionEvent("compositionstart"));
  const word = document.createTreeWalker(e.block(0), NodeFilter.SHOW_TEXT).nextNode() as Text;
  word.replaceData(3, 1, "端");
  root.dispatchEvent(new CompositionEvent("compositionend", { data: "端" }));
  expect(e.lines()).toEqual(["一本の端‸だ"]);
  await e.press("Control+z");
  expect(e.texts()).toEqual(["一本の橋だ"]);
});

test("a composition that is cancelled over a selection stores none of its text", async () => {
  const e = await openEditor(["a«b", "c»d"]);
  await e.compose(["k", "か"], "");
  expect(e.lines()).toEqual(["a‸d"]);
});

test.each([
  { start: ["abc‸def"], end: ["abcxy", "‸def"] },
  { start: ["a«b", "c»d"], end: ["axy", "‸d"] },
])("a line break that comes while composing in $start ends the word first", async ({ start, end }) => {
  const e = await openEditor(start);
  await e.compose(["x", "xy"]);
  await e.press("Enter");
  expect(e.lines()).toEqual(end);
  await e.type("z");
  expect(e.lines()).toEqual(end.map((line) => line.replace("‸", "z‸")));
});

test("nothing is stored while composing, and each piece of text is its own undo step", async () => {
  const e = await openEditor(["‸"]);
  await e.compose(["に"], "日");
  await e.compose(["ほ", "ほん"]);
  expect(e.stored(0).text).toEqual([{ insert: "日" }]);
  expect(e.block(0).textContent).toContain("ほん");
  await e.press("Control+z");
  expect(e.lines()).toEqual(["日‸"]);
  await e.compose([], "本");
  expect(e.lines()).toEqual(["日本‸"]);
  await e.press("Control+z");
  expect(e.lines()).toEqual(["日‸"]);
});

test.each<{ event: string; end: (e: TestEditor) => void }>([
  { event: "the note is only read from here on", end: (e) => e.editor.setReadOnly(true) },
  { event: "the window is closed", end: () => dispatchEvent(new PageTransitionEvent("pagehide")) },
])("a word that is still being composed stays when $event", async ({ end }) => {
  const e = await openEditor(["한‸"]);
  await e.compose(["ㄱ", "글"]);
  end(e);
  await e.settle();
  expect(e.texts()).toEqual(["한글"]);
});

test("the text around may change meanwhile", async () => {
  const e = await openEditor(["a‸b"]);
  await e.compose(["n"]);
  for (const text of ["12ab", "12ab34"]) {
    e.editor.updateBlockText(e.block(0), RichTextDocument.fromText(text), { fromUndo: true, updateBlock: true });
  }
  await e.compose(["ni"], "你");
  expect(e.lines()).toEqual(["12a你‸b34"]);
});

test("a style chosen at the caret goes to the composed text, and a composed space converts a prefix", async () => {
  const e = await openEditor(["a‸", "\\#"]);
  await e.press("Control+b");
  await e.compose(["n"], "你");
  await e.select(1, 1);
  await e.compose([" "], " ");
  expect(e.lines()).toEqual(["a**你**", "# ‸"]);
});

test("a composition that would pass maxLength inserts nothing", async () => {
  const e = await openEditor(["abc‸"], { maxLength: 5 });
  await e.compose(["s"], "三个字");
  expect(e.lines()).toEqual(["abc‸"]);
  await e.compose(["liangge"], "两个");
  expect(e.lines()).toEqual(["abc两个‸"]);
});

test("a selection that holds a locked block is not composed over", async () => {
  const lock = { userId: "bob", displayName: "Bob", locked: 1 };
  const e = await openEditor(["a«b", { id: "_locked01", type: "text", text: [{ insert: "c" }], lock }, "d»e"]);
  await e.compose(STEPS, "你好");
  expect(e.texts()).toEqual(["ab", "c", "de"]);
});

test.each([
  { name: "at a caret", from: 1, to: 1, text: "a你好b" },
  { name: "over a selection", from: 0, to: 2, text: "你好" },
])("composing in a table cell $name", async ({ from, to, text }) => {
  const table = {
    id: "_table001",
    type: "table",
    text: [],
    rows: 1,
    cols: 1,
    children: ["_cell0001"],
    colsWidth: [200],
  };
  const cell = [{ id: "_inCell01", type: "text", text: [{ insert: "ab" }] }];
  const e = await openEditor({ blocks: [table], comments: {}, _cell0001: cell });
  e.editor.focus();
  e.editor.selectBlock(e.editor.getAllBlocks({ deep: true })[1] as HTMLElement, from, to);
  await e.compose(STEPS, "你好");
  expect(e.editor.getChildContainerData("_cell0001")[0]?.text).toEqual([{ insert: text }]);
  expect(e.editor.getCaretPos()).toMatchObject({ blockId: "_inCell01", offset: from + 2 });
});

describe("in Firefox on Linux, which types a Korean syllable after its composition's end,", () => {
  beforeEach(() => {
    const { isFirefox, isLinux } = clientType;
    Object.assign(clientType, { isFirefox: true, isLinux: true });
    return () => void Object.assign(clientType, { isFirefox, isLinux });
  });

  async function typeSyllables(text: string): Promise<void> {
    for (const syllable of text) {
      await setComposition(syllable);
      await setComposition("");
      await commitComposition(syllable);
    }
  }

  test.each([
    { name: "at a caret", start: ["a‸b"], end: ["a한글‸b"] },
    { name: "in an empty line", start: ["x", "‸"], end: ["x", "한글‸"] },
    { name: "over a selection", start: ["a«b", "c»d"], end: ["a한글‸d"] },
  ])("a word $name comes once, and nothing moves between its syllables", async ({ start, end }) => {
    const e = await openEditor(start);
    const root = e.editor.rootContainer();
    const changed = new Set<string>();
    const watching = new AbortController();
    for (const name of ["compositionstart", "compositionend"]) {
      let before = "";
      const { signal } = watching;
      window.addEventListener(name, () => (before = root.innerHTML), { capture: true, signal });
      window.addEventListener(name, () => root.innerHTML !== before && changed.add(name), { signal });
    }
    await typeSyllables("한글");
    watching.abort();
    expect([...changed]).toEqual([]);
    await expect.poll(() => e.lines()).toEqual(end);
    await e.press("Control+z");
    expect(e.texts()).toEqual(end.map((line) => line.replace("글‸", "")));
  });

  test("the last syllable is stored when the page closes at once, and one that was given up leaves nothing", async () => {
    const e = await openEditor(["a‸b"]);
    await typeSyllables("한글");
    dispatchEvent(new PageTransitionEvent("pagehide"));
    expect(e.lines()).toEqual(["a한글‸b"]);
    await e.compose(["ㄱ"], "");
    await expect.poll(() => e.editor.isComposing()).toBe(false);
    expect(e.lines()).toEqual(["a한글‸b"]);
  });
});
