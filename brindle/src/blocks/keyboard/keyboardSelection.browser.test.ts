import { beforeEach, expect, test } from "vitest";
import { openEditor } from "../../../testing/openEditor.ts";
import { clientType } from "../../utils/client.ts";
import { getTextElement } from "../blockKinds.ts";

beforeEach(() => {
  clientType.isAndroid = true;
  return () => void (clientType.isAndroid = false);
});

const reportKey = (target: HTMLElement) =>
  target.dispatchEvent(new KeyboardEvent("keydown", { key: "Process", bubbles: true, cancelable: true }));

test.each([
  { name: "a paragraph", start: ["one", "‸two"], end: ["one‸two"] },
  { name: "an empty line", start: ["one", "‸", "two"], end: ["one‸", "two"] },
  { name: "a to-do", start: ["one", "[ ] ‸two"], end: ["one", "‸two"] },
])("Firefox on Android deletes the break before $name", async ({ start, end }) => {
  const e = await openEditor(start);
  const block = e.block(1);
  getSelection()?.setBaseAndExtent(block, 0, getTextElement(block), 0);
  reportKey(e.editor.rootContainer());
  await e.settle();
  expect(e.lines()).toEqual(end);
});

test.each(["br", "mention"])("Firefox on Android replaces letters behind a %s, and that stays", async (type) => {
  const e = await openEditor([`a ⟦${type}⟧bc‸ d`]);
  const box = e.block(0).querySelector("[data-node-type=box]") as HTMLElement;
  getSelection()?.setBaseAndExtent(box, box.childNodes.length, box.nextSibling?.firstChild as Text, 2);
  reportKey(e.editor.rootContainer());
  await e.settle();
  expect(e.lines()).toEqual([`a ⟦${type}⟧‸ d`]);
});
