import { beforeEach, describe, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { paste } from "../../../testing/clipboard.ts";
import { codeLine, createCodeDoc, readCode, selectInCode, tokens } from "../../../testing/code.ts";
import { openEditor, type TestEditor } from "../../../testing/openEditor.ts";
import { clickOn, findShown, movePointer } from "../../../testing/pointer.ts";
import type { EditorOptions } from "../../editor/EditorOptions.ts";

/** The caret stands at "‸". */
async function openCode(lines: string[], language?: string, options?: EditorOptions): Promise<TestEditor> {
  const plain = lines.map((line) => line.replace("‸", ""));
  const e = await openEditor(createCodeDoc(plain, language), options);
  const index = lines.findIndex((line) => line.includes("‸"));
  if (index >= 0) await selectInCode(e, index, lines[index]?.indexOf("‸") ?? 0);
  return e;
}

const expectTokens = (e: TestEditor, kind: string) => expect.poll(() => tokens(e, kind));

beforeEach(async () => {
  await page.viewport(820, 640);
  localStorage.removeItem("editor-code-lang");
});

test("Control+Enter goes on below the code", async () => {
  const e = await openCode(["a‸b", "c"]);
  await e.press("Control+Enter", "x");
  expect(e.lines()).toEqual(["<code>", "x‸", "after"]);
  expect(readCode(e)).toEqual(["ab", "c"]);
});

describe("a code block is made", () => {
  test.each([
    { line: "```js‸", language: "JavaScript", code: "‸" },
    { line: "```nonesuch‸rest", language: "Plain Text", code: "‸rest" },
    { line: "```‸", language: undefined, code: "‸" },
  ])("by Enter in $line, as one undo step", async ({ line, language, code }) => {
    const [fence = "", rest = ""] = line.split("‸");
    const e = await openEditor([`‸${rest}`]);
    await e.type(fence);
    await e.press("Enter");
    expect(e.texts()).toEqual(["<code>", ""]);
    expect([e.stored(0).language, readCode(e)]).toEqual([language, [code]]);
    await e.press("Control+z");
    expect(e.editor.data().blocks.map(({ type }) => type)).toEqual(["text"]);
    await e.press("Control+Shift+z");
    expect(readCode(e, 0, "")).toEqual([code.slice(1)]);
  });

  test("not by four backticks", async () => {
    const e = await openEditor(["‸"]);
    await e.type("````\n");
    expect(e.editor.data().blocks.map(({ type }) => type)).toEqual(["text", "text"]);
  });

  test("by insertCode, from any kind of line end", async () => {
    const e = await openEditor(["one", "two"]);
    e.editor.insertCode(1, "a\r\nb\rc", "Go", { disableWrap: true });
    expect(readCode(e, 1)).toEqual(["‸a", "b", "c"]);
    expect(e.stored(1)).toMatchObject({ language: "Go", code: "a\nb\nc", disableWrap: true });
  });

  test("from the quick-insert menu", async () => {
    const e = await openEditor(["‸"], { quickInsertMenuTrigger: { "/": true } });
    await e.type("/code");
    await expect.poll(() => e.editor.autoSuggest.isVisible()).toBe(true);
    await expect.poll(() => e.editor.autoSuggest.rootElement()?.textContent).not.toContain("Quote");
    await e.press("Enter");
    await expect.poll(() => e.stored(0).type).toBe("code");
    await e.type("x");
    expect(readCode(e)).toEqual(["x‸"]);
  });

  test.each([
    { entry: "Code", after: ["<code>", ""] },
    { entry: "Line", after: ["<embed:hr>", ""] },
  ])("from the block menu, as is a rule: $entry", async ({ entry, after }) => {
    const e = await openEditor(["‸"]);
    await movePointer(e.block(0));
    await movePointer(await findShown(".block-menu-button"));
    await clickOn(await findShown(".menu-text", entry));
    expect(e.texts()).toEqual(after);
    expect(e.block(0).querySelector(".editor-card")).toBeNull();
  });
});

test.each([
  { before: ["a‸b"], keys: ["Tab"], after: ["a    ‸b"] },
  { before: ["‸"], keys: ["Tab"], size: 32, after: [`${" ".repeat(16)}‸`] },
  { before: ["     ‸a"], keys: ["Shift+Tab"], after: [" ‸a"] },
  { before: ["\t   ‸a"], keys: ["Shift+Tab"], after: ["‸a"] },
  { before: ["a\t‸"], keys: ["Shift+Tab"], after: ["a‸"] },
  { before: ["  ‸a"], keys: ["Shift+Tab"], after: ["  ‸a"] },
  { before: ["    ‸a"], keys: ["Shift+Tab", "Control+z"], after: ["    ‸a"] },
  { before: ["a‸b"], keys: ["Enter"], after: ["a", "‸b"] },
  { before: ["‸a"], keys: ["Enter"], after: ["", "‸a"] },
  { before: ["a‸b"], keys: ["Shift+Enter"], after: ["a", "‸b"] },
  { before: ["a", "‸b"], keys: ["Backspace"], after: ["a‸b"] },
  { before: ["‸a"], keys: ["Backspace"], after: ["‸a"] },
  { before: ["‸"], keys: ["Backspace"], after: ["‸"] },
  { before: ["a‸", "b"], keys: ["Delete"], after: ["a‸b"] },
  { before: ["a‸"], keys: ["Delete"], after: ["a‸"] },
  { before: ["‸"], keys: ["#", " ", "/", "@"], after: ["# /@‸"] },
  { before: ["‸ab"], keys: ["Shift+End", "Control+b", "Control+k"], after: ["‸ab"] },
  { before: ["a‸"], keys: ["Control+b", "b"], after: ["ab‸"] },
  { before: ["x = ‸ab"], keys: ["Shift+End", "["], after: ["x = [‸"] },
  { before: ["a‸b", "cd"], keys: ["Shift+ArrowDown", "x"], after: ["ax‸d"] },
  { before: ["‸a", "b", "c"], keys: ["Shift+ArrowDown", "Shift+End", "Tab"], after: ["    ‸a", "    b", "c"] },
  { before: ["‸    a", "  b"], keys: ["Shift+ArrowDown", "Shift+End", "Shift+Tab"], after: ["‸a", "b"] },
])("$keys in $before", async ({ before, keys, size, after }) => {
  const e = await openCode(before, undefined, { codeTabSize: size });
  await e.press(...keys);
  expect(readCode(e)).toEqual(after);
  expect(e.texts()).toEqual(["<code>", "after"]);
});

test.each<{ clip: Record<string, string>; after: string[] }>([
  { clip: { "text/plain": "https://example.org" }, after: ["(https://example.org‸)"] },
  { clip: { "text/plain": "a\r\n\r\n  **b**\rc" }, after: ["(a", "", "  **b**", "c‸)"] },
  { clip: { "text/plain": "  a\n", "text/html": "<h1>a</h1>" }, after: ["(  a", "‸)"] },
  { clip: { "text/html": "<p><b>a</b></p><p>b</p><p>c</p>" }, after: ["(a", "b", "c‸)"] },
])("a paste arrives as plain lines, in one undo step: $clip", async ({ clip, after }) => {
  const e = await openCode(["(‸)"]);
  await paste(e, clip);
  expect(readCode(e)).toEqual(after);
  await e.press("Control+z");
  expect(readCode(e, 0, "")).toEqual(["()"]);
});

describe("the tool bar", () => {
  test("changes the language, which the next block begins with", async () => {
    const e = await openCode(["def a‸"], "rb");
    const select = (await findShown(".editor-code-language")) as HTMLSelectElement;
    expect(select.value).toBe("Ruby");
    await expectTokens(e, "keyword").toEqual(["def"]);
    select.focus();
    await userEvent.selectOptions(select, "Plain Text");
    await expectTokens(e, "keyword").toEqual([]);
    expect(document.activeElement).toBe(select);
    await e.press("ArrowDown");
    expect([e.stored(0).language, readCode(e, 0, "")]).toEqual(["JavaScript", ["def a"]]);
    e.editor.insertCode(-1, "", "");
    expect(e.stored(2).language).toBe("JavaScript");
    // Whoever has pressed the list, chosen or not, writes on where they were.
    for (const choose of [() => userEvent.selectOptions(select, "Python"), () => Promise.resolve()]) {
      await selectInCode(e, 0, 3);
      select.dispatchEvent(new MouseEvent("mousedown"));
      select.focus();
      await choose();
      await userEvent.keyboard("go");
    }
    expect([e.stored(0).language, readCode(e, 0, "")]).toEqual(["Python", ["defgogo a"]]);
  });

  test("switches wrapping and copies, leaving the caret and an unknown language alone", async () => {
    const write = vi.spyOn(navigator.clipboard, "writeText").mockResolvedValue();
    const onCodeCopied = vi.fn();
    const e = await openCode(["a‸b", "c"], "homemade", { callbacks: { onCodeCopied } });
    await clickOn(await findShown(".editor-code-wrap-button"));
    expect(e.stored(0)).toMatchObject({ disableWrap: true, language: "homemade" });
    await clickOn(await findShown(".editor-code-copy-button"));
    expect(write).toHaveBeenCalledWith("ab\nc");
    await expect.poll(() => onCodeCopied.mock.lastCall?.[1]).toBe("ab\nc");
    expect(readCode(e)).toEqual(["a‸b", "c"]);
    await e.press("Control+z");
    expect(e.block(0).querySelector(".editor-code-no-wrap")).toBeNull();
    write.mockRestore();
  });
});

describe("colours", () => {
  test("follow typing, composing and new lines, and are never stored", async () => {
    const e = await openCode(["/* a", "b\u00a0<i> */ let‸"], "js");
    await expectTokens(e, "comment").toEqual(["/* a", "b\u00a0<i> */"]);
    expect(e.editor.undoState.canUndo()).toBe(false);
    await e.compose(["n", "ni"], "你");
    await e.press("Backspace", "Tab");
    await e.type("x\nconst");
    await expectTokens(e, "keyword").toEqual(["let", "const"]);
    await e.press("Tab");
    expect(tokens(e, "keyword").map((text) => text.trim())).toEqual(["let", "const"]);
    await e.type("y");
    expect(readCode(e)).toEqual(["/* a", "b\u00a0<i> */ let    x", "const    y‸"]);
  });

  test("arrive without disturbing a selection", async () => {
    const e = await openCode(["let a = 1;‸"], "js");
    e.editor.selectBlock(codeLine(e, 0), 2, 8);
    await expectTokens(e, "number").toEqual(["1"]);
    expect(document.getSelection()?.toString()).toBe("t a = ");
  });

  test("follow the screen in a long block, and cover it for a reader", async () => {
    const e = await openCode(
      Array.from({ length: 300 }, () => "let a"),
      "js",
    );
    const isColored = (line: number) => codeLine(e, line).querySelector(".style-keyword") !== null;
    await expect.poll(() => [0, 20, 299].map(isColored)).toEqual([true, true, false]);
    codeLine(e, 299).scrollIntoView();
    await expect.poll(() => [0, 280, 299].map(isColored)).toEqual([false, true, true]);
    e.expectInStep();
    e.editor.setReadOnly(true);
    await expectTokens(e, "keyword").toHaveLength(300);
  });

  test("follow the scroll of an editor far from the middle of the window, and so do the numbers", async () => {
    const e = await openCode(
      Array.from({ length: 300 }, () => "let a"),
      "js",
    );
    const host = e.editor.editorElement;
    host.style.height = "150px";
    const shows = (line: number) => [
      codeLine(e, line).querySelector(".style-keyword") !== null,
      getComputedStyle(codeLine(e, line), "::before").content !== "none",
    ];
    await expect.poll(() => shows(0)).toEqual([true, true]);
    for (const line of [100, 105, 110, 115, 120, 60]) {
      codeLine(e, line).scrollIntoView({ block: "center" });
      await expect.poll(() => [...shows(line + 5), ...shows(line + 50)]).toEqual([true, true, false, false]);
    }
  });

  test("are for readers only when the code is long", async () => {
    const e = await openCode(["let a", "let b", "let c"], "js", { highlightMaxCodeLines: 2 });
    e.editor.setReadOnly(true);
    await expectTokens(e, "keyword").toHaveLength(3);
    e.editor.setReadOnly(false);
    await expectTokens(e, "keyword").toEqual([]);
  });
});
