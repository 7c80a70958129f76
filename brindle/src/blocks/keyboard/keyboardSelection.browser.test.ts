import { beforeEach, describe, expect, test } from "vitest";
import { commitComposition, sendToBrowser } from "../../../testing/input.ts";
import { openEditor, type TestEditor } from "../../../testing/openEditor.ts";
import { useTinyStretches } from "../../../testing/useTinyStretches.ts";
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

describe("on a Mac", () => {
  beforeEach(() => {
    Object.assign(clientType, { isAndroid: false, isMac: true });
    return () => void (clientType.isMac = false);
  });

  const replace = (e: TestEditor, block: HTMLElement, start: number, end: number, data: string) => {
    e.editor.selectBlock(block, start, end);
    const question = { inputType: "insertText", data, bubbles: true, cancelable: true };
    return e.editor.rootContainer().dispatchEvent(new InputEvent("beforeinput", question));
  };

  test.each([
    { how: "by a number", replaceFirst: async (e: TestEditor) => void replace(e, e.block(0), 0, 1, "é") },
    {
      how: "by arrows",
      replaceFirst: async () => {
        const choice = { text: "é", selectionStart: 1, selectionEnd: 1, replacementStart: 0, replacementEnd: 1 };
        await sendToBrowser("Input.imeSetComposition", choice);
        await commitComposition("é");
      },
    },
  ])(
    "an accent picked $how goes on the letter before the caret, though the system has selected a far one",
    async ({ replaceFirst }) => {
      useTinyStretches();
      const e = await openEditor(["far", "a", "b", "caf‸ now"]);
      await e.type("e");
      await replaceFirst(e);
      await e.settle();
      expect(e.lines()).toEqual(["far", "a", "b", "café‸ now"]);
    },
  );

  test("words take the place of their shorthand also when Enter has ended that", async () => {
    const e = await openEditor(["so omw‸ then"]);
    await e.type("\n");
    replace(e, e.block(0), 3, 6, "On my way!");
    expect(e.lines()).toEqual(["so On my way!", "‸ then"]);
  });

  test.each([
    ["o‸ne two", "no‸e two"],
    ["one‸", "oen‸"],
    ["a **b‸c** d", "a **cb**‸ d"],
    ["a⟦mention⟧‸b", "ab⟦mention⟧‸"],
    ["‸one", "‸one"],
    ["a😀‸", "a😀‸"],
  ])("Ctrl+T makes of %s", async (before, after) => {
    const e = await openEditor([before]);
    const question = { inputType: "insertTranspose", bubbles: true, cancelable: true };
    e.editor.rootContainer().dispatchEvent(new InputEvent("beforeinput", question));
    expect(e.lines()).toEqual([after]);
  });

  test("a letter with Option replaces what was selected a moment ago", async () => {
    useTinyStretches();
    const e = await openEditor(["far", "a", "b", "near‸"]);
    e.editor.selectBlock(e.block(0), 0, 3);
    const key = { key: "¬", altKey: true, bubbles: true, cancelable: true };
    e.editor.rootContainer().dispatchEvent(new KeyboardEvent("keydown", key));
    if (replace(e, e.block(0), 0, 3, "¬")) document.execCommand("insertText", false, "¬");
    await e.settle();
    expect(e.lines()).toEqual(["¬‸", "a", "b", "near"]);
  });
});
