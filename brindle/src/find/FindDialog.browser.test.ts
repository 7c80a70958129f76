import { describe, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { expectFocusOn, lineOf, shown } from "../../testing/boxes.ts";
import { parseLines } from "../../testing/notation.ts";
import { openEditor, type TestEditor } from "../../testing/openEditor.ts";
import { createEveryTypeDoc } from "../../testing/sampleDocs.ts";
import { createTableDoc } from "../../testing/tables.ts";
import { clientType } from "../utils/client.ts";
import { replaceCurrentHighlightText } from "./replace.ts";

const LOCK = { userId: "bob", displayName: "Bob", locked: 1 };
const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];
const spans = (selector: string) => all(selector).map(({ dataset }) => `${dataset.start}-${dataset.end}`);
const button = (name: string) => page.getByRole("button", { name, exact: true });
const expectCounter = (text: string) => expect.poll(() => all(".editor-find-dialog-curr")[0]?.textContent).toBe(text);

async function search(e: TestEditor, text: string, replacement?: string): Promise<void> {
  e.editor.showReplaceDialog();
  await expectFocusOn(".editor-find-dialog-input");
  if (replacement) await page.getByPlaceholder("Replace to").fill(replacement);
  await page.getByPlaceholder("Find text in document").fill(text);
  await expect.poll(() => all(".editor-highlight").length).toBeGreaterThan(0);
}

describe("finding", () => {
  test("begins at the caret, goes round, and after Escape writing goes on at the match", async () => {
    // With the lone "a", the search that follows a slow first letter cannot be taken for that of both.
    const e = await openEditor(["ab a", "# x‸ AB", "- **a**B"]);
    await e.press("Control+f");
    await e.type("Ab");
    await expectCounter("2/3");
    await e.press("Enter");
    await expectCounter("3/3");
    await button("Next match").click();
    await expectCounter("1/3");
    await button("Previous match").click();
    expect(e.block(2).querySelector(".editor-highlight.active")).not.toBeNull();
    await e.press("Escape", "!");
    expect(e.lines()).toEqual(["ab a", "# x AB", "- **a**B!‸"]);
    expect(all(".editor-highlight, .editor-find-dialog")).toEqual([]);
  });

  test("Enter searches on Android also while the word is composed, and elsewhere confirms a candidate", async () => {
    onTestFinished(() => void (clientType.isAndroid = false));
    const e = await openEditor(["‸ab a"]);
    await e.press("Control+f");
    await expectFocusOn(".editor-find-dialog-input");
    const field = document.activeElement as HTMLInputElement;
    field.value = "a";
    const counters = [false, true].map((isAndroid) => {
      clientType.isAndroid = isAndroid;
      field.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", isComposing: true, bubbles: true }));
      return all(".editor-find-dialog-curr")[0]?.textContent;
    });
    expect(counters).toEqual(["0/0", "1/2"]);
  });

  test.each([
    ["without a match, to the old selection", "zebra", "0/0", ["!‸ x", "⟦tag⟧ ⟦tag⟧ b"]],
    ["from a match in a box, behind the box", "cat", "1/2", ["a x", "⟦tag⟧!‸ ⟦tag⟧ b"]],
  ])("Escape leads %s", async (_name, text, counter, after) => {
    const tag = { type: "tag", text: "cat" };
    const e = await openEditor(["«a» x", lineOf(tag, " ", tag, " b")]);
    await e.press("Control+f");
    await page.getByPlaceholder("Find text in document").fill(text);
    await expectCounter(counter);
    await e.press("Escape", "!");
    expect(e.lines()).toEqual(after);
  });

  test("begins where the caret is by now, after the text before it has grown", async () => {
    const e = await openEditor(["a cat,‸ a cat"]);
    await e.press("Control+f");
    await expectFocusOn(".editor-find-dialog-input");
    e.editor.insertBlockText(e.block(0), 0, "cats: ");
    await page.getByPlaceholder("Find text in document").fill("cat");
    await expectCounter("3/3");
  });

  test("shows a match in a folded section, and leaves the section folded in the note", async () => {
    const e = await openEditor(["# a", "## b", "needle", "needle", "# c"]);
    for (const index of [1, 0]) e.editor.collapseHeadingBlock(e.block(index));
    await search(e, "needle");
    await expect.poll(() => all(".editor-highlight-child")).toHaveLength(2);
    expect([e.stored(0).headingCollapsed, e.stored(1).headingCollapsed]).toEqual([true, true]);
  });

  test("leads to the mind map that a match is in", async () => {
    const lines = [...Array.from({ length: 60 }, () => "x"), "- a", "  - needle"];
    const blocks = parseLines(lines).map(({ block }) => block);
    const e = await openEditor(
      blocks.map((block, index) => (index === 60 ? { ...block, viewAsMindmap: true } : block)),
    );
    await expect.poll(() => document.querySelector(".editor-mindmap-node")).not.toBeNull();
    await search(e, "needle");
    await expect.poll(() => e.block(60).getBoundingClientRect().top).toBeLessThan(window.innerHeight);
  });

  test("counts every match of a long note, and marks the far ones when they are reached", async () => {
    const e = await openEditor(Array.from({ length: 400 }, () => "a needle"));
    await search(e, "needle");
    await expectCounter("1/400");
    const isMarked = (index: number) => e.block(index).querySelector(".editor-highlight-child") !== null;
    expect(isMarked(300)).toBe(false);
    // Again and again, since the dialog may still be scrolling to the first match.
    await expect.poll(() => (e.block(300).scrollIntoView(), isMarked(300))).toBe(true);
    await button("Previous match").click();
    await expectCounter("400/400");
    expect(e.block(399).querySelector(".editor-highlight.active .editor-highlight-child")).not.toBeNull();
  });

  test("Tab leads on to the replacement, and back past the buttons for the matches", async () => {
    const e = await openEditor(["a cat"]);
    await search(e, "cat");
    await e.press("Tab");
    await expectFocusOn('[placeholder="Replace to"]');
    await e.press("Shift+Tab");
    await expectFocusOn('[aria-label="Next match"]');
  });

  test("takes the selected text, and marks exactly it", async () => {
    const e = await openEditor(["İİ «needle» x"]);
    const text = getSelection()?.getRangeAt(0).getBoundingClientRect();
    await e.press("Control+h");
    await expectFocusOn('[placeholder="Replace to"]');
    await expectCounter("1/1");
    const mark = (await shown(".editor-highlight-child")).getBoundingClientRect();
    for (const side of ["left", "top", "right", "bottom"] as const)
      expect(mark[side]).toBeCloseTo(text?.[side] ?? 0, 0);
  });

  test.each([
    [20, 1],
    [150, 2],
    [400, 3],
  ])("draws a match of %i letters as %i rectangles", async (length, count) => {
    const text = "word ".repeat(100).slice(0, length - 1) + "!";
    (await openEditor([text])).editor.highlightText(text);
    expect(all(".editor-highlight-child")).toHaveLength(count);
  });

  test("reaches into tables and code", async () => {
    const e = await openEditor(createEveryTypeDoc());
    e.editor.highlightText("e");
    const marked = new Set(
      all(".editor-highlight").map((mark) => mark.closest(".editor-block")?.getAttribute("data-block-type")),
    );
    expect([...marked]).toEqual(expect.arrayContaining(["text", "list", "code-line"]));
    expect(all("table .editor-highlight").length).toBeGreaterThan(0);
    e.expectInStep();
  });

  test("scrolls a far match into view", async () => {
    const e = await openEditor(["‸", ...Array.from({ length: 100 }, () => "hay"), "needle"]);
    await search(e, "needle");
    await expect.poll(() => e.block(101).getBoundingClientRect().top).toBeLessThan(600);
    expect((await shown(".editor-find-dialog")).getBoundingClientRect().top).toBeGreaterThanOrEqual(0);
  });

  test("scrolls a wide table sideways to a match", async () => {
    const columns = Array.from({ length: 20 }, (_each, index) => `${index}`);
    const e = await openEditor(createTableDoc([`${columns.join("|")}|needle`], { colsWidth: columns.map(() => 150) }));
    await search(e, "needle");
    const mark = await shown(".editor-highlight-child");
    const right = () => mark.getBoundingClientRect().right;
    await expect.poll(right).toBeLessThan(e.block(1).getBoundingClientRect().right);
  });

  test("follows typing in the note, and closing leaves the caret there", async () => {
    const e = await openEditor(["‸cat", "a"]);
    await search(e, "cat");
    await userEvent.click(e.block(1), { position: { x: 100, y: 10 } });
    await e.type(" cat");
    await expectCounter("2/2");
    await button("Close").click();
    await e.type("s");
    expect(e.lines()).toEqual(["cat", "a cats‸"]);
  });

  test("offers a reader no replacing", async () => {
    await search(await openEditor(["cat"], { readonly: true }), "cat");
    expect(all(".editor-find-dialog :disabled")).toHaveLength(3);
  });
});

describe("replacing", () => {
  test("goes from match to match, past what it has put in", async () => {
    const e = await openEditor(["‸İ **a** a", "a"]);
    await search(e, "a", "aa");
    await button("Replace").click();
    await expectCounter("3/4");
    await button("Replace").click();
    await button("Replace").click();
    await expectCounter("1/6");
    expect(e.texts()).toEqual(["İ **aa** aa", "aa"]);
    expect(spans(".editor-search-result-highlight")).toEqual(["2-4", "5-7", "0-2"]);
  });

  test("follows a match that has moved, and leaves one that has changed", async () => {
    const e = await openEditor(["‸cat cat"]);
    await search(e, "cat");
    e.editor.insertBlockText(e.block(0), 0, "my ");
    expect(replaceCurrentHighlightText(e.editor, "cat", "dog")).toBe(true);
    e.editor.insertBlockText(e.block(0), 9, "r");
    expect(replaceCurrentHighlightText(e.editor, "cat", "dog")).toBe(false);
    expect(e.texts()).toEqual(["my dog cart"]);
  });

  test("all leaves boxes and locked blocks, and is one undo step", async () => {
    const onReplaceAll = vi.fn();
    const lines = [lineOf({ type: "tag", text: "ab" }), "ab-AB", { ...lineOf("ab"), lock: LOCK }, "- aab"];
    const e = await openEditor(lines, { callbacks: { onReplaceAll } });
    const before = e.texts();
    await search(e, "ab", "ab$&c");
    expect(all(".editor-highlight.editor-highlight-readonly.active")).toHaveLength(1);
    await button("Replace").click();
    await expectCounter("2/5");
    await button("Replace All").click();
    expect(e.texts()).toEqual(["⟦tag⟧", "ab$&c-ab$&c", "ab", "- aab$&c"]);
    expect(spans(".editor-search-result-highlight")).toEqual(["0-5", "6-11", "1-6"]);
    expect(onReplaceAll).toHaveBeenCalledWith(e.editor, 3, "ab", "ab$&c");
    const after = e.texts();
    await e.press("Control+z");
    expect(e.texts()).toEqual(before);
    await e.press("Control+Shift+z");
    expect(e.texts()).toEqual(after);
    // Whoever comes back to the panel later means its fields.
    await e.press("Escape", "Control+f", "Control+z");
    expect(e.texts()).toEqual(after);
  });
});
