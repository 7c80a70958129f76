import { describe, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { assert, markdown2Doc } from "../../../commons/index.ts";
import { copy, paste } from "../../testing/clipboard.ts";
import { all, comment, expectWriting, marked, startReply, threads } from "../../testing/comments.ts";
import { openEditor, type TestEditor } from "../../testing/openEditor.ts";
import { clickOn, dragPointer, pointAt, sendPointerEvent } from "../../testing/pointer.ts";
import { createTableDoc, lineAt, putCaret, selectCells } from "../../testing/tables.ts";
import { listen } from "../ui/listen.ts";
import { getScrollContainer } from "../utils/dom.ts";

test("a comment is written from the toolbar, answered, edited and deleted", async () => {
  const callbacks = { onCommentInserted: vi.fn(), onCommentReplied: vi.fn(), onLoad: vi.fn() };
  const e = await openEditor(["one «two» three"], { callbacks: { ...callbacks } });
  expect(e.editor.commentsContainer).toBeNull();
  e.editor.updateTextToolbar(true);
  await page.getByRole("button", { name: "Comment", exact: true }).click();
  await expectWriting(e);
  await e.type("why?\n");
  expect([threads(e), marked(e)]).toEqual([[["why?"]], ["two"]]);
  expect(callbacks.onCommentInserted.mock.calls).toMatchObject([[{}, expect.any(String), "two", "why?", e.block(0)]]);

  await startReply(e);
  await e.type("so\n");
  expect(callbacks.onCommentReplied.mock.calls).toMatchObject([[{}, "ann", "why?", "so"]]);

  const choose = async (entry: string) => {
    all(e, ".comment-item-more")[0]?.click();
    await page.getByRole("button", { name: entry }).click();
  };
  await choose("Edit");
  await expectWriting(e);
  await e.type("!\n");
  expect(threads(e)).toEqual([["why?!", "so"]]);
  await choose("Delete");
  expect([threads(e), marked(e)]).toEqual([[["so"]], ["two"]]);
  await choose("Delete");
  expect(e.stored(0).text).toEqual([{ insert: "one two three" }]);
  expect(e.editor.isCommentsVisible()).toBe(false);
  expect([callbacks.onLoad.mock.calls.length, callbacks.onCommentInserted.mock.calls.length]).toEqual([1, 1]);
});

test.each(["call", "[ ] call"])("the comment on the line %j quotes its words", async (line) => {
  const e = await openEditor([line]);
  e.editor.addBlockComment(e.block(0), "when?");
  await expect.poll(() => all(e, ".comment-quote-container").map(({ textContent }) => textContent)).toEqual(["call"]);
});

test("a comment that its author empties and leaves shows what is stored", async () => {
  const e = await openEditor(["«one» two", "three"]);
  await comment(e, "a");
  const active = () => all(e, ".comment-group-container.active").length;
  await e.select(1, 0);
  await expect.poll(active).toBe(0);
  all(e, ".comment-item-more")[0]?.click();
  await page.getByRole("button", { name: "Edit" }).click();
  await expectWriting(e);
  expect(active()).toBe(1);
  await e.press("Backspace");
  await e.select(1, 0);
  await expect.poll(() => all(e, ".comment-item .text-block").map(({ textContent }) => textContent)).toEqual(["a"]);
});

test("a word that is still being composed is sent with its comment, and stays in one that is left", async () => {
  // Safari tells another element that the word has ended, or none.
  const hide = (event: Event) => event.stopImmediatePropagation();
  onTestFinished(listen(window, "compositionend", hide, { capture: true }));
  const e = await openEditor(["«one» two"]);
  e.editor.executeTextCommand("comment");
  await expectWriting(e);
  await e.type("a");
  await e.compose(["に"]);
  all(e, ".comment-btn-send")[0]?.click();
  await e.settle();
  expect(threads(e)).toEqual([["aに"]]);

  await startReply(e);
  await e.compose(["ほ"]);
  await e.select(0, 5);
  await e.settle();
  expect(all(e, ".comment-item-reply-editor .text-block").map(({ textContent }) => textContent)).toEqual(["ほ"]);
});

test("a comment says how long ago it was written for as long as its note is open", async () => {
  vi.useFakeTimers({ toFake: ["Date", "setInterval"], now: new Date(2025, 0, 15, 9) });
  onTestFinished(() => void vi.useRealTimers());
  const e = await openEditor(["«one» two"]);
  await comment(e, "why?");
  const times = () => all(e, ".comment-modified").map(({ textContent }) => textContent);
  expect(times()).toEqual(["Just now"]);
  await startReply(e);
  await e.type("be");
  vi.advanceTimersByTime(3.5 * 3_600_000);
  expect(times()).toEqual(["3 hours ago"]);
  await e.type("cause\n");
  expect(threads(e)).toEqual([["why?", "because"]]);
});

test("Escape leaves a comment with what is written in it, and is not left to the application", async () => {
  const e = await openEditor(["«one» two"]);
  const untaken = vi.fn();
  onTestFinished(listen(document, "keydown", (event) => event.defaultPrevented || untaken(event.key)));
  e.editor.executeTextCommand("comment");
  await expectWriting(e);
  await e.type("w");
  await e.press("Escape");
  expect(untaken.mock.calls).toEqual([["w"]]);
  expect(document.activeElement).toBe(e.editor.rootContainer());
  expect(all(e, ".comment-item-editing .text-block").map(({ textContent }) => textContent)).toEqual(["w"]);

  // Whoever goes on in the note doesn't mean to replace what the comment is about.
  await e.select(0, 0, 0, 3);
  await e.press("Escape");
  await e.press("Control+Shift+3");
  await paste(e, { "text/plain": "s" });
  await e.select(0, 0, 0, 4);
  await e.type("!");
  expect(e.texts()).toEqual(["ones! two"]);
  // But whoever deletes sees what is marked.
  await e.select(0, 5, 0, 9);
  e.editor.executeTextCommand("comment");
  await expectWriting(e);
  await e.press("Escape");
  expect(document.activeElement).toBe(e.editor.rootContainer());
  await e.select(0, 5, 0, 9);
  await e.press("Backspace");
  expect(e.texts()).toEqual(["ones!"]);
});

test("the keys go on at the card of a sent comment, and where the closed panel opens again", async () => {
  const e = await openEditor(["one «two» three"]);
  await comment(e, "why?");
  await expect.element(page.getByRole("group", { name: "two" })).toHaveFocus();
  for (const [pressed, next] of [
    ["Hide", /^Show/],
    [/^Show/, "Hide"],
  ] as const) {
    page.getByRole("button", { name: pressed }).element().focus();
    await userEvent.keyboard("{Enter}");
    await expect.element(page.getByRole("button", { name: next })).toHaveFocus();
  }
  // Nor does whoever comes back to the note mean to replace what the comment is about.
  e.editor.rootContainer().focus();
  await e.type("s");
  expect(e.texts()).toEqual(["one twos three"]);
});

test("a drag from a sent comment into the note puts the caret where it ends", async () => {
  const e = await openEditor(["one «two» three", "four", "five"]);
  await comment(e, "why?");
  const [sent] = all(e, ".comment-item .text-block");
  assert(sent, "no comment");
  const end = pointAt(e.block(1), 2);
  document.getSelection()?.setBaseAndExtent(sent, 0, e.block(1), 0);
  expect([e.editor.isSelectionWritable(), e.editor.getCommandStatus()]).toMatchObject([
    false,
    { selectAll: "enabled" },
  ]);
  await dragPointer(pointAt(sent, 2), { x: end.x + 60, y: end.y }, end);
  await e.settle();
  await userEvent.keyboard("X{ArrowLeft}Y");
  expect(e.editor.getBlockData(e.block(1)).text?.toPlainText()).toBe("foYXur");
});

test("an open panel folds in a narrow editor, and is back when that has room again, beside the same words", async () => {
  const line = "some words that wrap in a narrow editor ".repeat(5);
  const e = await openEditor([line, line, "one «two» three", ...Array.from({ length: 20 }, () => line)]);
  await comment(e, "why?");
  await e.select(2, 5);
  const [words] = all(e, ".text-element .comment");
  assert(words, "no comment");
  getScrollContainer(e.editor.rootElement).scrollTop = 0;
  await new Promise(requestAnimationFrame);
  const { top } = words.getBoundingClientRect();
  const { style } = e.editor.rootElement;
  style.width = "400px";
  await expect.poll(() => e.editor.isCommentsVisible()).toBe(false);
  style.width = "";
  await expect.poll(() => e.editor.isCommentsVisible()).toBe(true);
  expect(words.getBoundingClientRect().top).toBeCloseTo(top, 0);
});

test("the first comment in a narrow editor stays open for writing", async () => {
  const e = await openEditor(["one «two» three"]);
  e.editor.rootElement.style.width = "440px";
  e.editor.executeTextCommand("comment");
  await expectWriting(e);
  await e.type("why?");
  const [field] = all(e, ".comment-item-editing .text-block");
  expect([e.editor.isCommentsVisible(), field?.textContent]).toEqual([true, "why?"]);
});

test("the count of a thread that is folded away stands beside its heading", async () => {
  const e = await openEditor(["above", "above", "# Who", "one «two» three"]);
  await comment(e, "why?");
  e.editor.setCommentsVisible(false);
  e.editor.collapseHeadingBlock(e.block(2));
  const topOf = (element?: HTMLElement) => element?.getBoundingClientRect().top ?? 0;
  await expect
    .poll(() => Math.abs(topOf(all(e, ".comment-count:not(.comment-head *)")[0]) - topOf(e.block(2))))
    .toBeLessThan(20);
});

test("a comment stays in view while it is written and the width changes", async () => {
  const line = "some words that wrap in a narrow editor ".repeat(5);
  const e = await openEditor([...Array.from({ length: 60 }, () => line), "one «two» three", line]);
  e.editor.executeTextCommand("comment");
  await expectWriting(e);
  const [card] = all(e, ".comment-group-container");
  const [anchor] = all(e, ".text-element .comment");
  const host = e.editor.rootElement.parentElement;
  assert(card && anchor && host, "no card");
  const isInPlace = () => {
    const { top, bottom } = card.getBoundingClientRect();
    const view = host.getBoundingClientRect();
    const isBesideText = Math.abs(top - anchor.getBoundingClientRect().top) < 20;
    return isBesideText && top >= view.top - 1 && bottom <= view.bottom + 1;
  };
  await expect.poll(isInPlace).toBe(true);
  for (const width of ["520px", "800px"]) {
    const resized = new Promise((resolve) => onTestFinished(e.editor.addEventListener("resize", resolve)));
    host.style.width = width;
    await resized;
    await expect.poll(isInPlace, { message: width }).toBe(true);
  }
});

test("names for a comment open towards the note, away from the tools at its other side", async () => {
  const name = "Anna Maria Müller-Lüdenscheidt, Marketing und Vertrieb in Norddeutschland";
  const onGetMentionItems = async () => [{ id: "anna", text: name, iconUrl: "" }];
  const e = await openEditor(["one «two» three"], { callbacks: { onGetMentionItems } });
  e.editor.executeTextCommand("comment");
  await expectWriting(e);
  await e.type("Is it right, @");
  const list = page.getByText(name);
  await expect.element(list).toBeVisible();
  const caret = getSelection()?.getRangeAt(0).getBoundingClientRect();
  expect(list.element().getBoundingClientRect().right).toBeLessThan(Number(caret?.right));
});

test("a block comment that is left empty goes without a trace", async () => {
  const e = await openEditor(["‸", "two"]);
  await e.type("one");
  const before = structuredClone(e.editor.data());
  e.editor.executeBlockCommand("comment", e.block(0));
  await expectWriting(e);
  expect(getComputedStyle(all(e, ".comment span")[0] ?? e.block(0)).borderBottomWidth).toBe("2px");
  await e.select(1, 1);
  await expect.poll(() => e.editor.data()).toEqual(before);
});

test("undo neither takes a comment nor forgets it when its text comes back", async () => {
  const e = await openEditor(["one‸", "two", "three"]);
  await e.type("!");
  await e.select(0, 1, 2, 2);
  await comment(e, "all");
  e.editor.undo();
  expect([threads(e), marked(e), e.stored(1).comments?.length]).toEqual([[["all"]], ["ne", "th"], 1]);

  await e.select(0, 0, 2, -1);
  await e.press("Backspace");
  expect(threads(e)).toEqual([]);
  e.editor.undo();
  expect([marked(e), all(e, ".comment-group-container").length]).toEqual([["ne", "th"], 1]);
});

describe("a comment on words stays when", () => {
  test("they are typed over", async () => {
    const e = await openEditor(["one «tow» three"]);
    await comment(e, "typo");
    await e.select(0, 4, 0, 7);
    await e.type("two");
    expect([threads(e), marked(e)]).toEqual([[["typo"]], ["two"]]);
    await e.press("Control+z", "Control+z");
    expect([threads(e), marked(e)]).toEqual([[["typo"]], ["tow"]]);
  });

  test("text is pasted over them", async () => {
    const e = await openEditor(["one «tow» three"]);
    await comment(e, "typo");
    await e.select(0, 4, 0, 7);
    e.editor.pastePlainText("two");
    await e.settle();
    expect([threads(e), marked(e)]).toEqual([[["typo"]], ["two"]]);
  });

  test("they are cut and pasted elsewhere in the note, but not when they are deleted", async () => {
    const e = await openEditor(["one «two» three", "- four"]);
    await comment(e, "moved");
    await e.select(0, 4, 0, 7);
    const clip = copy("cut");
    expect(threads(e)).toEqual([]);
    await e.select(1, -1);
    await paste(e, clip);
    expect([threads(e), marked(e)]).toEqual([[["moved"]], ["two"]]);
    await e.select(1, 4, 1, 7);
    await e.press("Delete");
    await e.type("2");
    expect(threads(e)).toEqual([]);
  });

  test("they are typed over together with the next line, but not when all that is deleted", async () => {
    const e = await openEditor(["one «tow»", "lines", "three"]);
    await comment(e, "typo");
    await e.select(0, 4, 1, 5);
    await e.type("two");
    expect([threads(e), marked(e)]).toEqual([[["typo"]], ["two"]]);
    await e.select(0, 4, 1, 0);
    await e.press("Delete");
    await e.select(0, 4);
    await e.type("2");
    expect([threads(e), marked(e)]).toEqual([[], []]);
  });

  test("their cells are cut and pasted, while the line around them keeps its own", async () => {
    const e = await openEditor(createTableDoc(["one", "two"]));
    const line = lineAt(e, 0, 0);
    e.editor.rootContainer().focus();
    e.editor.selectBlock(line, 0, 3);
    await comment(e, "words");
    e.editor.addBlockComment(line, "line");
    await expectWriting(e);
    selectCells(e, 0, 0, 0, 0);
    const clip = copy("cut");
    await putCaret(e, 1, 0);
    await paste(e, clip);
    expect([threads(e), marked(e)]).toEqual([[["line"], ["words"]], ["one"]]);
  });

  test("their line becomes code", async () => {
    const e = await openEditor(["«one»"]);
    await comment(e, "words");
    await e.select(0, 0);
    await e.type("```\n");
    expect([threads(e), e.texts()]).toEqual([[["words"]], ["<code>", ""]]);
  });

  test("their line, or one with a comment of its own, is joined to another", async () => {
    const e = await openEditor(["one", "«two»"]);
    await comment(e, "words");
    e.editor.addBlockComment(e.block(1), "line");
    // A little later it opens for writing, and takes the caret with it.
    await expectWriting(e);
    await e.select(1, 0);
    await e.press("Backspace");
    expect(e.texts().length).toBe(1);
    expect(threads(e).flat().sort()).toEqual(["line", "words"]);
  });
});

test.each(["---", "|a|\n|-|\n|b|", "```js\nx\n```"])(
  "a comment elsewhere changes nothing about a selection up to the end of %j",
  async (markdown) => {
    const edit = async (hasComment: boolean) => {
      const results: string[][] = [];
      for (const work of [
        (e: TestEditor) => e.press("Delete"),
        (e: TestEditor) => e.type("x"),
        (e: TestEditor) => e.compose(["n", "ni"], "你"),
        (e: TestEditor) => paste(e, { "text/plain": "x" }),
        () => void copy("cut"),
      ]) {
        const e = await openEditor(markdown2Doc(`first\n\none two\n\n${markdown}\n\nend`));
        await e.select(0, 0, 0, 5);
        if (hasComment) await comment(e, "noted");
        await e.select(1, 4, 2, 1);
        await work(e);
        results.push(e.texts());
      }
      return results;
    };
    const plain = await edit(false);
    expect(plain.map((texts) => texts[1]).join()).not.toContain("two");
    expect(await edit(true)).toEqual(plain);
  },
);

test("a note opens with badges and no editors; the caret in marked text opens its card", async () => {
  const first = await openEditor(["«one» two"]);
  await comment(first, "a");
  await first.select(0, 4, 0, 7);
  const id = await comment(first, "b");
  const e = await openEditor(first.editor.data());
  expect(
    all(e, ".comment-group-container:not(.editor-hidden) > .comment-count").map((badge) => badge.textContent),
  ).toEqual(["2"]);
  expect(all(e, ".comment-editor")).toEqual([]);
  await e.select(0, 5);
  await expect.poll(() => all(e, ".comment-group-container.active").map((card) => card.dataset.groupId)).toEqual([id]);
  expect(e.editor.isCommentsVisible()).toBe(true);
});

test("commented words stay under the pointer that clicks them, though the opening panel wraps the note anew", async () => {
  const line = "some words that wrap in a narrow editor ".repeat(5);
  const e = await openEditor([...Array.from({ length: 20 }, () => line), "one «two» three", line]);
  await comment(e, "why?");
  e.editor.setCommentsVisible(false);
  const [words] = all(e, ".text-element .comment");
  assert(words, "no comment");
  words.scrollIntoView({ block: "center" });
  const { top } = words.getBoundingClientRect();
  await clickOn(words);
  await expect.poll(() => e.editor.isCommentsVisible()).toBe(true);
  expect(words.getBoundingClientRect().top).toBeCloseTo(top, 0);
  e.editor.setCommentsVisible(false);
  expect(words.getBoundingClientRect().top).toBeCloseTo(top, 0);
});

test("a commented picture that ends below the window stays where it is clicked", async () => {
  const line = "some words that wrap in a narrow editor ".repeat(5);
  const src = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="900" height="600"/>')}`;
  const picture = { id: "_picture", type: "embed", embedType: "image", embedData: { src } };
  const e = await openEditor([
    ...Array.from({ length: 20 }, () => line),
    picture,
    ...Array.from({ length: 9 }, () => line),
  ]);
  e.editor.executeBlockCommand("comment", e.block(20));
  await expectWriting(e);
  await e.type("why?\n");
  e.editor.setCommentsVisible(false);
  const image = all(e, "img.editor-image")[0];
  assert(image, "no picture");
  image.scrollIntoView({ block: "start" });
  getScrollContainer(e.editor.rootElement).scrollTop -= 500;
  const { left, top } = image.getBoundingClientRect();
  await clickOn({ x: left + 20, y: top + 20 });
  await expect.poll(() => e.editor.isCommentsVisible()).toBe(true);
  expect(image.getBoundingClientRect().top).toBeCloseTo(top, 0);
});

test("a slow click on commented words opens the panel, and a slow double-click first selects its word", async () => {
  const e = await openEditor([`${"some words ".repeat(7)}«two» three`]);
  await comment(e, "why?");
  const click = async (clickCount: number, holdMs: number) => {
    await sendPointerEvent("mousePressed", point, { button: "left", clickCount });
    await new Promise((resolve) => setTimeout(resolve, holdMs));
    await sendPointerEvent("mouseReleased", point, { button: "left", clickCount });
  };
  e.editor.setCommentsVisible(false);
  const point = pointAt(e.block(0), 79);
  await click(1, 200);
  await expect.poll(() => e.editor.isCommentsVisible()).toBe(true);
  // The caret is there already, and no selection changes.
  e.editor.setCommentsVisible(false);
  await click(1, 0);
  await expect.poll(() => e.editor.isCommentsVisible()).toBe(true);

  await e.select(0, 0);
  e.editor.setCommentsVisible(false);
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  await click(1, 0);
  await new Promise((resolve) => setTimeout(resolve, 250));
  expect(e.editor.isCommentsVisible()).toBe(false);
  await click(2, 0);
  // Without a further wait, or the toolbar over the word would move from under the pointer.
  await expect.poll(() => e.editor.isCommentsVisible()).toBe(true);
  expect(String(document.getSelection())).toBe("two");
});

test("a picture takes a comment, and a click on it opens the card", async () => {
  const src = "data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==";
  const e = await openEditor(["one", { id: "_picture", type: "embed", embedType: "image", embedData: { src } }]);
  const [picture] = all(e, "img.editor-image");
  assert(picture, "no picture");
  const id = e.editor.commentImage(e.block(1), picture);
  await expectWriting(e);
  await e.type("nice\n");
  e.editor.setCommentsVisible(false);
  all(e, "img.comment")[0]?.click();
  expect([threads(e), e.editor.isCommentsVisible()]).toEqual([[["nice"]], true]);
  e.editor.deleteComment(id);
  expect(JSON.stringify(e.editor.data())).not.toContain(id);
});
