// Every test that writes to the browser's own clipboard. It is one for all test files, and only tests of one file take turns.
import { expect, onTestFinished, test } from "vitest";
import {
  assert,
  CLIPBOARD_DOC_TYPE,
  type DocData,
  getAllResources,
  getDocFromHtml,
  markdown2Doc,
} from "../../../../commons/index.ts";
import { type Clip, expectOneStep, paste, readClip } from "../../../testing/clipboard.ts";
import { sendToBrowser } from "../../../testing/input.ts";
import { openMediaEditor, pictureBlock, sources } from "../../../testing/media.ts";
import { openEditor } from "../../../testing/openEditor.ts";
import { clickOn, findShown, movePointer } from "../../../testing/pointer.ts";
import { createTableDoc, readCells, selectCells } from "../../../testing/tables.ts";
import { getContextMenuData } from "../contextMenuData.ts";
import { getOperationItems } from "../../ui/blockMenu/operationItems.ts";

const TABLE = "|a|b|\n|-|-|\n|c|d|";

const command = (name: string) => sendToBrowser("Input.dispatchKeyEvent", { type: "rawKeyDown", commands: [name] });

test("the system's clipboard carries a selection from note to note, and its text with Ctrl+Shift+V", async () => {
  const source = await openEditor(["a«**b**", "[x] 你好", "c»d"]);
  await command("cut");
  await expect.poll(() => source.lines()).toEqual(["a‸d"]);
  await expectOneStep(source, ["a**b**", "[x] 你好", "cd"]);

  const target = await openEditor(["x‸y"]);
  let received: Clip = {};
  target.editor.rootElement.addEventListener("paste", (event) => (received = readClip(event.clipboardData)));
  await command("paste");
  await expect.poll(() => target.lines()).toEqual(["x**b**", "[x] 你好", "c‸y"]);
  expect(getDocFromHtml(received["text/html"] ?? "")).toEqual(JSON.parse(received[CLIPBOARD_DOC_TYPE] ?? ""));

  await navigator.clipboard.writeText("**1**");
  const markdown = await openEditor(["x‸y"], { markdownOnly: true });
  await markdown.press("Control+Shift+v");
  await expect.poll(() => markdown.block(0).textContent).toBe("x**1**y");
});

test("Ctrl+C and Ctrl+X at a caret leave the clipboard as it is", async () => {
  const e = await openEditor(["«one»", "two"]);
  await e.press("Control+c");
  await e.select(1, 1);
  await e.press("Control+c", "Control+x");
  await e.press("Control+v");
  await expect.poll(() => e.lines()).toEqual(["one", "tone‸wo"]);
});

test("Ctrl+X and Ctrl+V leave what is selected in a note alone while the focus is elsewhere", async () => {
  const e = await openEditor(["«one»"]);
  await navigator.clipboard.writeText("two");
  const elsewhere = document.body.appendChild(document.createElement("button"));
  onTestFinished(() => elsewhere.remove());
  elsewhere.focus();
  await command("cut");
  await command("paste");

  e.editor.rootContainer().focus();
  await command("paste");
  await expect.poll(() => e.lines()).toEqual(["two‸"]);
  await expectOneStep(e, ["one"]);
});

test("selected cells are cut and pasted by the keys, and the table grows to hold them", async () => {
  const e = await openEditor(createTableDoc(["a|b|c", "d|e|f", "g|h|i"]));
  selectCells(e, 0, 0, 1, 1);
  await e.press("Control+x");
  await expect.poll(() => readCells(e)).toEqual(["||c", "||f", "g|h|i"]);
  selectCells(e, 2, 2, 2, 2);
  await e.press("Control+v");
  await expect.poll(() => readCells(e)).toEqual(["||c|", "||f|", "g|h|a|b", "||d|e"]);
  e.editor.undo();
  expect(readCells(e)).toEqual(["||c", "||f", "g|h|i"]);
});

test.each([
  ["a table", markdown2Doc(`${TABLE}\n\n# End`), ["<table>"]],
  ["a folded section that ends in a table", markdown2Doc(`# A\n\n${TABLE}\n\n# End`), ["# A", "<table>"]],
  ["a rule", markdown2Doc("---\n# End"), ["<embed:hr>"]],
])("a menu cuts %s whole, and what is said about it comes back with a paste", async (_name, doc, lines) => {
  const e = await openEditor(doc);
  e.editor.updateBlockData(e.block(0), { comments: ["thread"] }, { partial: true, updateBlock: true });
  if (e.stored(0).heading) e.editor.collapseHeadingBlock(e.block(0));
  await e.select(-1, -1);
  let clip: Clip = {};
  const read = (event: ClipboardEvent) => (clip = readClip(event.clipboardData));
  document.addEventListener("copy", read, { once: true });
  // The browser copies only after an action of the user.
  await e.press("End");
  const cut = getOperationItems(e.editor, e.block(0)).find(({ text }) => text === "Cut");
  assert(cut?.onClick && !cut.disabled, "no entry to cut with");
  cut.onClick(new Event("click"), cut);
  expect(e.texts()).toEqual(["# End"]);
  await e.select(0, -1);
  await paste(e, clip);
  expect(e.texts()).toEqual(["# End", ...lines]);
  expect(e.stored(1).comments).toEqual(["thread"]);
});

test("the block menu cuts a whole row of pictures though one is selected, and the context menu copies that one", async () => {
  const e = await openMediaEditor([pictureBlock(["a.svg", "b.svg"], [40, 40]), "end"]);
  const [picture] = e.block(0).querySelectorAll("img");
  assert(picture, "no picture");
  await clickOn(picture);
  await e.settle();
  expect(getContextMenuData(e.editor, picture).find(({ id }) => id === "copy")?.disabled).toBe(false);
  let copied = "";
  document.addEventListener("copy", (event) => (copied = readClip(event.clipboardData)[CLIPBOARD_DOC_TYPE] ?? ""), {
    once: true,
  });
  const cut = getOperationItems(e.editor, e.block(0)).find(({ text }) => text === "Cut");
  assert(cut?.onClick, "no entry to cut with");
  cut.onClick(new Event("click"), cut);
  expect(sources(e)).toEqual(["end"]);
  expect(getAllResources(JSON.parse(copied) as DocData)).toEqual(["a.svg", "b.svg"]);
});

test("the block menu's Cut copies what a folded heading hides, and leaves a block to write in", async () => {
  const e = await openEditor(["# head‸", "hidden"]);
  e.editor.collapseHeadingBlock(e.block(0));
  let copied = "";
  const read = (event: ClipboardEvent) => (copied = event.clipboardData?.getData("text/plain") ?? "");
  document.addEventListener("copy", read);
  onTestFinished(() => document.removeEventListener("copy", read));
  await movePointer(e.block(0));
  await movePointer(await findShown(".block-menu-button:not(.editor-heading-expand-button)"));
  await clickOn(await findShown(".menu-text", "Cut"));
  expect(copied).toMatch(/head\s+hidden/);
  expect(e.texts()).toEqual([""]);
});
