import { describe, expect, test, vi } from "vitest";
import type { TextOp } from "../../../../commons/index.ts";
import { openEditor } from "../../../testing/openEditor.ts";
import { RichTextOperations } from "../../text/RichTextOperations.ts";
import { insertBoxToBlock } from "../box/boxActions.ts";
import { registerBoxType } from "../box/boxRegistry.ts";
import { getTextElement } from "../blockKinds.ts";
import { updateBlockText } from "./TextElement.ts";
import { getTextElementLength } from "./textLength.ts";
import { createRange, getTextCaretPos } from "./TextRange.ts";

const box = (id: string, fields = {}): TextOp => ({
  insert: " ",
  attributes: { box: true, id, type: "someday", ...fields },
});

async function openText(...text: TextOp[]) {
  const e = await openEditor([{ id: "_block000", type: "text", text }]);
  return { e, element: getTextElement(e.block(0)) };
}

test("typing changes nothing of a text but what was typed", async () => {
  const text: TextOp[] = [
    { insert: "  a\u00a0b\t " },
    { insert: " c", attributes: { link: "../relative", commentId: "_Old", "comment-_new": "_New" } },
    box("_box00000", { nested: { list: [1] } }),
    { insert: "d", attributes: { count: 3, "odd key<": "x", "inline-style-color": "#f00", "inline-style-top": "0" } },
  ];
  const { e } = await openText(...text);
  await e.select(0, -1);
  await e.press(" ", " ");
  expect(e.stored(0).text).toEqual(text.with(3, { ...text[3], insert: "d  " }));
});

test("a refused address is inert text that keeps the address", async () => {
  const refused = { insert: "a", attributes: { link: "javascript:alert(1)" } };
  const { e, element } = await openText(
    refused,
    { insert: "" },
    { insert: "b", attributes: { link: "https://x.test" } },
  );
  expect([...element.querySelectorAll("a")].map((anchor) => [anchor.text, anchor.target])).toEqual([["b", "_blank"]]);
  expect(e.editor.getBlockData(e.block(0)).text?.ops[0]).toEqual(refused);
});

test("a change keeps the nodes that it doesn't touch, and carries the selection", async () => {
  const { e, element } = await openText({ insert: "ab" }, box("_box00000"), { insert: "cd" });
  const nodes = [...element.childNodes];
  await e.select(0, 3, 0, 4);
  updateBlockText(
    element,
    new RichTextOperations([{ insert: "x", attributes: { "style-bold": true } }, { retain: 4 }, { insert: "y" }]),
  );
  expect(nodes.map((node) => [...element.childNodes].indexOf(node))).toEqual([1, 2, 3]);
  expect([element.lastChild?.textContent, document.getSelection()?.toString()]).toEqual(["cyd", "c"]);
});

test("thousands of accents on a letter stop nobody who writes beside it, and stay", async () => {
  const words = "नमस्ते שָׁל֖וֹם ที่นี่ tiê\u0301ng 👩🏽‍❤️‍👩🏻 ";
  const piled = `${words}e${"\u0301".repeat(100_000)}`;
  const coloured = Array.from({ length: 1000 }, (_, i) => ({
    insert: "🏻".repeat(20),
    attributes: { "inline-style-color": i % 2 ? "#f00" : "#00f" },
  }));
  const start = performance.now();
  const { e, element } = await openText({ insert: piled }, ...coloured);
  const hidden = () => [...element.querySelectorAll(".editor-extra-marks")].map((run) => run.textContent).join("");
  expect(element.textContent.replace(hidden(), "")).toBe(`${words}e${"\u0301".repeat(30)}🏻`);
  await e.select(0, -1);
  await e.press("x", "y", "Backspace", "ArrowLeft", "ArrowLeft", "z");
  // Placed together, they take a minute.
  expect(performance.now() - start).toBeLessThan(40_000);
  const typed = [{ insert: `${words}ze${"\u0301".repeat(100_000)}` }, ...coloured.slice(0, -1)];
  expect(e.stored(0).text?.slice(0, -1)).toEqual(typed);
  const offsets = [0, words.length + 2, words.length + 50, getTextElementLength(element)];
  const ranges = offsets.map((offset) => createRange(element, offset));
  expect(ranges.map((range) => getTextCaretPos(element, range.startContainer, range.startOffset))).toEqual(offsets);
});

describe("with another user's caret in the text", () => {
  async function openWithCaret(offset: number, ...text: TextOp[]) {
    const opened = await openText(...text);
    const caret = { containerId: "", blockId: "_block000", offset, userId: "other" };
    vi.spyOn(opened.e.editor, "getRemoteCaretPosesInBlock").mockReturnValue([caret] as never);
    updateBlockText(opened.element, new RichTextOperations());
    return opened;
  }

  test("every offset has a position that leads back to it", async () => {
    const { element } = await openWithCaret(2, box("_box00000"), box("_box00001"), { insert: "ab" }, box("_box00002"));
    const offsets = [0, 1, 2, 3, 4, 5];
    const ranges = offsets.map((offset) => createRange(element, offset));
    expect([element.querySelectorAll(".editor-ignore").length, getTextElementLength(element)]).toEqual([1, 5]);
    expect(ranges.map((range) => getTextCaretPos(element, range.startContainer, range.startOffset))).toEqual(offsets);
  });

  test.each([
    ["Delete", "ab‸d"],
    ["Backspace", "a‸cd"],
    ["x", "abx‸cd"],
    ["ArrowRight", "abc‸d"],
  ])("%s acts as if it weren't there", async (key, after) => {
    const { e } = await openWithCaret(2, { insert: "abcd" });
    await e.select(0, 2);
    await e.press(key);
    expect(e.lines()).toEqual([after]);
  });
});

describe("boxes", () => {
  test("text can be typed before, between and after them", async () => {
    const { e } = await openText(box("_box00000"), box("_box00001"));
    await e.select(0, 0);
    await e.press("a", "ArrowRight", "b", "ArrowRight", "c");
    expect(e.lines()).toEqual(["a⟦someday⟧b⟦someday⟧c‸"]);
  });

  test("a type of the host is drawn from its data, and never read back from its content", async () => {
    registerBoxType("sample", {
      createNode: (_editor, data) => ({ children: [{ type: "a", href: String(data.href), text: "<b>" }] }),
    });
    const { e, element } = await openText({ insert: "ab" });
    const fields = { href: "javascript:x()", dataOpName: "n", "class-style-new": true, "inline-style-color": "red" };
    const data = insertBoxToBlock(e.editor, e.block(0), 1, "sample", "_sample00", fields);
    const drawn = element.children[1] as HTMLElement;
    expect([drawn.className, drawn.dataset.opName, drawn.style.color]).toEqual(["inline-plugin style-new", "n", "red"]);
    expect(drawn.innerHTML).toBe('<a target="_blank">&lt;b&gt;</a>');
    drawn.textContent = "changed";
    expect(e.editor.getBlockData(e.block(0)).text?.ops[1]).toEqual({ insert: " ", attributes: data });
    expect(() => insertBoxToBlock(e.editor, e.block(0), 0, "sample", "_sample00")).toThrow("box has already exists");
  });
});
