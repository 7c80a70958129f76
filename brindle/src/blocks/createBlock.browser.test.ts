import { describe, expect, test } from "vitest";
import type { DocBlock, DocData } from "../../../commons/index.ts";
import { createCodeDoc } from "../../testing/code.ts";
import { parseLines } from "../../testing/notation.ts";
import { openEditor } from "../../testing/openEditor.ts";
import { createEveryTypeDoc } from "../../testing/sampleDocs.ts";
import { getCommentInfo, removeComment } from "./blockComments.ts";
import { getBlockToolsContainer } from "./blockElement.ts";
import { getChildContainersData, toHtml } from "./blockHooks.ts";
import { saveData } from "./container/pageEdits.ts";
import { isPlaceholderBlock } from "./placeholder.ts";

const text = [{ insert: "words" }];
const paragraph = (fields: object = {}, id = "_p"): DocBlock => ({ id, type: "text", text, quoted: false, ...fields });
const item = { type: "list", level: 2, ordered: true, start: 4, groupId: "_g" };
const docOf = (blocks: DocBlock[], containers = {}): DocData => ({ blocks, comments: {}, ...containers });

test("a note with every kind of block is read back from the page to the letter", async () => {
  const doc = createEveryTypeDoc();
  const { editor } = await openEditor(structuredClone(doc));
  expect(saveData(editor.rootContainer())).toStrictEqual(doc.blocks);
  const containers = editor.getAllBlocks({}).flatMap(getChildContainersData);
  expect(containers.length).toBeGreaterThan(1);
  for (const { id, blocks } of containers) expect(blocks).toStrictEqual(doc[id]);
});

test.each<[string, object]>([
  [
    "all generic fields",
    {
      heading: 7,
      quoted: true,
      padding: 11,
      align: "right",
      styles: ["style-a", "style-b"],
      comments: ["_Ab", "_cD"],
      inlineStyle: "color:red",
    },
  ],
  ["a lock", { lock: { userId: "ann", displayName: "Ann", locked: 5, password: "00ff" } }],
  ["a drawing", { markerData: "<svg onload='alert(1)'/>", markerWidth: 500, markerExpired: false }],
  ["blank values", { ...item, padding: 0, comments: [], textOnly: false, headingCollapsed: false }],
  ["fields without markup", { ...item, viewAsMindmap: true, fromTheFuture: { a: [1] } }],
])("%s: kept through a change of another field, cleared by data without them", async (_name, fields) => {
  const record = paragraph(fields);
  const e = await openEditor([record]);
  e.editor.updateBlockData(e.block(0), { align: "justify" }, { partial: true, updateBlock: true });
  expect(e.stored(0)).toStrictEqual({ ...record, align: "justify" });

  const bare = { ...paragraph(record.type === "list" ? item : {}), ...(record.heading && { heading: record.heading }) };
  e.editor.updateBlockData(
    e.block(0),
    { ...bare, text: e.editor.getBlockData(e.block(0)).text, markerData: undefined, markerExpired: undefined },
    { updateBlock: true },
  );
  expect(saveData(e.editor.rootContainer())).toStrictEqual([bare]);
  expect(e.block(0).style.cssText).toBe("");
});

/** The text as it shows, from left to right. */
function readAsShown(element: Element): string {
  const range = document.createRange();
  const run = element.querySelector("span")?.firstChild ?? element;
  const letters = Array.from(element.textContent, (letter, index) => {
    range.setStart(run, index);
    range.setEnd(run, index + 1);
    return { letter, x: range.getBoundingClientRect().x };
  });
  const shown = letters.toSorted((a, b) => a.x - b.x);
  return shown.map(({ letter }) => letter).join("");
}

test("a line runs the way of its first letter, but code never from right to left", async () => {
  const text = "אב ab!";
  const lines = [text, `# ${text}`, `- ${text}`, `1. ${text}`, `[ ] ${text}`, `> ${text}`, "ab אב!"];
  const { blocks, ...rest } = createCodeDoc([text]);
  const e = await openEditor({ ...rest, blocks: [...parseLines(lines).map(({ block }) => block), ...blocks] });
  const shown = Array.from(e.editor.rootElement.querySelectorAll(".text-element"), readAsShown);
  expect(shown).toEqual([...Array<string>(6).fill("!ab בא"), "ab בא!", "בא ab!", "after"]);
});

test("a Hebrew name beside an empty line leaves it as it is", async () => {
  const e = await openEditor([""]);
  getBlockToolsContainer(e.block(0), true).append("אב");
  expect(getComputedStyle(e.block(0)).direction).toBe("ltr");
});

describe("a placeholder stands for", () => {
  const table = { type: "table", text: [], rows: 1, cols: 2 };
  test.each<[string, object]>([
    ["an unknown type", { type: "layout", text, columns: [1, 2] }],
    ["an unknown embed", { type: "embed", embedType: "map", embedData: { zoom: 3 } }],
    ["an embed without data", { type: "embed", embedType: "image" }],
    ["a table with a missing cell", { ...table, children: ["_cell", "_gone"] }],
    ["a table whose cells do not fill it", { ...table, children: ["_cell"] }],
    ["a code block that contains itself", { type: "code", text: [], children: ["_loop"] }],
    ["a list level out of range", { ...item, text, level: 40 }],
    ["a class that is no style", { type: "text", text, styles: ["editor-hidden"] }],
  ])("%s, and survives deletion and undo", async (_name, fields) => {
    const record = { id: "_odd", ...fields } as DocBlock;
    const containers = {
      _cell: [paragraph({}, "_inner")],
      _loop: [{ id: "_self", type: "code", text: [], children: ["_loop"] }],
    };
    const e = await openEditor(docOf([paragraph(), record, paragraph({}, "_q")], containers));
    expect(isPlaceholderBlock(e.block(1))).toBe(true);
    expect(saveData(e.editor.rootContainer())[1]).toStrictEqual(record);

    await e.select(1, 0, 1, 1);
    await e.press("Delete");
    expect(e.texts()).toEqual(["words", "", "words"]);
    await e.press("Control+z");
    expect(e.stored(1)).toStrictEqual(record);
    e.expectInStep();
  });
});

test("a block whose text is no list does not keep the note from opening", async () => {
  const record = { id: "_odd", type: "text", text: "plain" } as unknown as DocBlock;
  const e = await openEditor(docOf([record, paragraph()]));
  expect(saveData(e.editor.rootContainer())).toStrictEqual([record, paragraph()]);
});

test("a block locked by somebody else cannot be typed in, and exports as plain markup", async () => {
  const e = await openEditor([
    paragraph({ heading: 1, headingCollapsed: true, lock: { userId: "bob", displayName: "Bob", locked: 5 } }),
  ]);
  expect(e.block(0).isContentEditable).toBe(false);
  expect(e.block(0).outerHTML).toContain('block-tools"');
  expect(toHtml(e.block(0))).not.toContain('class="block-tools');
});

test("a comment is found and removed in both of its forms", async () => {
  const runs = [
    { insert: "a" },
    { insert: "b", attributes: { commentId: "_Cx" } },
    { insert: "c", attributes: { "comment-_cx": "_Cx" } },
  ];
  const e = await openEditor([paragraph({ text: runs, comments: ["_Cx"] })]);
  expect(getCommentInfo(e.block(0), "_Cx")).toEqual([{ block: e.block(0), start: 1, end: 3 }]);
  removeComment(e.editor, e.block(0), "_Cx");
  expect(e.stored(0)).toStrictEqual(paragraph({ text: [{ insert: "abc" }] }));
});
