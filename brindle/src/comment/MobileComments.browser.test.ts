import { expect, onTestFinished, test } from "vitest";
import { page } from "vitest/browser";
import { assert, createTextBlockData } from "../../../commons/index.ts";
import { threads } from "../../testing/comments.ts";
import { openEditor, type TestEditor } from "../../testing/openEditor.ts";
import type { EditorOptions } from "../editor/EditorOptions.ts";

function find(selector: string): HTMLElement {
  const element = document.querySelector<HTMLElement>(selector);
  assert(element, `no ${selector}`);
  return element;
}

const shownPage = () => find(".mobile-comment-group-container:not([inert])");
const isOpen = () => find(".comment-mobile-root").classList.contains("active");
const tapBeside = () => find(".mobile-comment-group-space").click();
const writeReply = (text: string) => page.getByRole("textbox", { name: "Add a comment", exact: true }).fill(text);
const send = () => page.getByRole("button", { name: "Send" }).click();

/** The comments of the page that fills the screen. */
function shownComments(): (string | null)[] {
  const seen = document.elementFromPoint(innerWidth / 2, 10)?.closest(".mobile-comment-group-container");
  return seen === shownPage() ? [...seen.querySelectorAll(".root-container")].map((root) => root.textContent) : [];
}

/** Moves a finger down by `distancePx`, or up. The page follows it a third of the way. */
function pull(distancePx: number): void {
  const target = shownPage();
  for (const [type, clientY] of Object.entries({ touchstart: 400, touchend: 400 + distancePx })) {
    target.dispatchEvent(new TouchEvent(type, { changedTouches: [new Touch({ identifier: 0, target, clientY })] }));
  }
}

function addThread({ editor }: TestEditor, block: HTMLElement, text: string): string {
  const id = editor.createComment(null, null, { blocks: [createTextBlockData(text)], comments: {} }, text);
  editor.addCommentToBlock(block, id, { noEditComment: true });
  editor.updateCommentsCore();
  return id;
}

/** Four lines, with threads on the second and the third. */
async function openNote(options: EditorOptions = {}) {
  const e = await openEditor(["zero", "one", "two", "three"], { isMobile: true, ...options });
  const ids = [addThread(e, e.block(1), "first"), addThread(e, e.block(2), "second")] as const;
  return { e, ids };
}

test("a tap opens a thread, pulls turn the pages, and a tap beside them gives the note back", async () => {
  const { e } = await openNote({ commentsOptions: { pullThreshold: 40 } });
  e.block(1).click();
  await expect.poll(shownComments).toEqual(["first"]);
  expect(e.editor.isReadOnly()).toBe(true);

  pull(-90);
  expect(shownComments()).toEqual(["first"]);
  pull(150);
  expect(find(".active > .mobile-comment-pull-info.active").textContent).toBe("This is the first comment");
  pull(-150);
  await expect.poll(shownComments).toEqual(["second"]);
  pull(-150);
  expect(find(".mobile-comment-pull-info").textContent).toBe("This is the last comment");

  addThread(e, e.block(0), "earlier");
  await expect.poll(shownComments).toEqual(["second"]);
  tapBeside();
  expect([isOpen(), e.editor.isReadOnly()]).toEqual([false, false]);
});

test("a reply being written holds the list on its thread, even a deleted one", async () => {
  const { e, ids } = await openNote({ readonly: true });
  e.block(1).click();
  await writeReply("yes\nand no");
  pull(-150);
  tapBeside();
  await send();
  await expect.poll(shownComments).toEqual(["first", "yesand no"]);

  pull(-150);
  await writeReply("too late?");
  e.editor.deleteComment(ids[1]);
  await send();
  expect(threads(e)).toEqual([["first", "yes\nand no"], ["too late?"]]);
  tapBeside();
  expect([isOpen(), e.editor.isReadOnly()]).toEqual([false, true]);
});

test("the list closes with its thread, and a page that scrolls as a whole gets its place back", async () => {
  const { e, ids } = await openNote();
  e.editor.editorElement.style.cssText = "min-height: 3000px";
  onTestFinished(() => scrollTo(0, 0));
  scrollTo(0, 60);
  e.block(2).click();
  expect([scrollY, document.body.classList.contains("hide-scrollbar")]).toEqual([0, true]);
  e.editor.deleteComment(ids[1]);
  expect([isOpen(), scrollY, document.querySelector("#comment-highlight")]).toEqual([false, 60, null]);
});

test("a new comment is written in the list, and goes when it is left empty", async () => {
  const { e } = await openNote();
  e.editor.addBlockComment(e.block(3));
  await expect.poll(() => document.querySelector(".comment-mobile-root .root-container:focus")).not.toBeNull();
  expect(find(".reply-comment-container").checkVisibility()).toBe(false);
  tapBeside();
  expect([isOpen(), threads(e)]).toEqual([false, [["first"], ["second"]]]);
});
