import { expect, test } from "vitest";
import { codeLine, createCodeDoc, readCode, selectInCode, tokens } from "../../testing/code.ts";
import { clickOn, expectNoPopup, findShown, movePointer } from "../../testing/pointer.ts";
import { getBulletRect } from "../blocks/list/listMarker.ts";
import { toMindmap } from "../blocks/list/mindmap/Mindmap.ts";
import { SharedNote } from "./testing/SharedNote.ts";

test("two people write in one coloured line of code", async () => {
  const note = await SharedNote.create(createCodeDoc(["/*", "let a", "*/"], "js"));
  const [ann, bob] = [await note.open("ann"), await note.open("bob")];
  await expect.poll(() => tokens(ann, "comment")).toHaveLength(3);
  await selectInCode(ann, 1, 5);
  for (const key of " = 1") {
    bob.editor.insertBlockText(codeLine(bob, 1), 0, " ");
    await ann.type(key);
  }
  await expect.poll(() => readCode(ann)).toEqual(["/*", "    let a = 1‸", "*/"]);
  await expect.poll(() => readCode(bob, 0, "")).toEqual(["/*", "    let a = 1", "*/"]);

  bob.editor.deleteBlock(codeLine(bob, 0), { localAction: true });
  await expect.poll(() => tokens(ann, "keyword")).toEqual(["let"]);
  bob.editor.updateBlockData(bob.block(0), { language: "Plain Text" }, { partial: true, updateBlock: true });
  await expect.poll(() => tokens(ann, "keyword")).toEqual([]);
  expect(ann.block(0).querySelector("select")?.value).toBe("Plain Text");
  await note.expectEverywhere([ann, bob], ["<code>", "after"]);
});

test("a mind map follows what somebody else writes, and closes when they delete its first item", async () => {
  const note = await SharedNote.create(["- a", "  - b", "  - c"]);
  const [ann, bob] = [await note.open("ann"), await note.open("bob")];
  const find = (selector: string) => [...ann.editor.rootElement.querySelectorAll(selector)].map((e) => e.textContent);
  toMindmap(ann.block(0), {}, { saveData: true });
  await bob.select(1, -1);
  await bob.type("x\ny");
  await expect.poll(() => find(".editor-mindmap-node")).toEqual(["a", "bx", "y", "c"]);
  expect(bob.stored(0).viewAsMindmap).toBe(true);
  expect(bob.editor.rootElement.querySelector(".editor-mindmap-node")).toBeNull();
  bob.editor.deleteBlock(bob.block(0), { localAction: true });
  await expect.poll(() => find(".editor-hidden, .editor-mindmap-node")).toEqual([]);
});

test("the numbering popover closes when somebody else deletes its item", async () => {
  const note = await SharedNote.create(["1. a", "2. b", "end"]);
  const [ann, bob] = [await note.open("ann"), await note.open("bob")];
  const { x, y, width, height } = getBulletRect(ann.block(1));
  await movePointer({ x: x + width / 2, y: y + height / 2 });
  await clickOn(await findShown(".list-bullet-mask"));
  await clickOn(await findShown(".menu-text", "Set numbering value"));
  await findShown(".editor-popover-input:focus");
  bob.editor.deleteBlock(bob.block(1), { localAction: true });
  await note.expectEverywhere([ann, bob], ["1. a", "end"]);
  await expectNoPopup();
});
