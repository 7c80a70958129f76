import { expect, test } from "vitest";
import { deleteBlockOp, type DocOp, editTextOp, insertBlockOp, insertContainerOp } from "../../../commons/index.ts";
import { openEditor } from "../../testing/openEditor.ts";
import { readChanges } from "../../testing/readChanges.ts";

const edit = (index: number, ...change: Parameters<typeof editTextOp>[2]) => editTextOp("blocks", index, change);
const insert = (index: number, text: string, id = "_new") =>
  insertBlockOp("blocks", index, { id, type: "text", text: [{ insert: text }] });
const remove = (index: number) => deleteBlockOp("blocks", index);

test.each<[string, DocOp[], string[]]>([
  [
    "offsets skip deleted text",
    [edit(0, { delete: 1 }), edit(0, { delete: 1 }), edit(0, { retain: 1 }, { insert: "!" })],
    ["[-on]e[+!]", "two"],
  ],
  [
    "what came and went leaves nothing",
    [edit(0, { insert: "x" }), edit(0, { delete: 1 }), insert(1, "y"), remove(1)],
    ["one", "two"],
  ],
  [
    "a letter sent again with the next is not new",
    [edit(0, { retain: 2 }, { insert: "e!" }, { delete: 1 })],
    ["one[+!]", "two"],
  ],
  ["indexes skip deleted blocks", [remove(0), edit(0, { insert: "x" }), insert(0, "y")], ["+[+y]", "-one", "[+x]two"]],
  ["a deletion that was undone is none", [remove(1), insert(1, "two", "_two")], ["one", "two"]],
])("%s", async (_name, ops, lines) => {
  for (const play of [false, true]) {
    const blocks = ["one", "two"].map((text) => ({ id: `_${text}`, type: "text", text: [{ insert: text }] }));
    const { editor } = await openEditor(blocks, { readonly: true });
    const meta = { createdBy: { userId: "bob", displayName: "Bob" } };
    await editor.showOps(
      ops.map((op, v) => ({ v, op, meta })),
      { play, speed: 0 },
    );
    expect(readChanges(editor.rootElement)).toEqual(lines);
    for (const change of editor.getChanges()) expect(change.dataset.opDescription).toMatch(/^(Added|Deleted) by Bob$/);
  }
});

test("a change far down in a note is in view, played or not", async () => {
  for (const play of [false, true]) {
    const { editor } = await openEditor(Array<string>(100).fill("one"), { readonly: true });
    const meta = { createdBy: { userId: "bob", displayName: "Bob" } };
    await editor.showOps([{ v: 0, op: edit(80, { insert: "x" }), meta }], { play, speed: 0 });
    const [change] = editor.getChanges();
    const { x = 0, y = 0 } = change?.getBoundingClientRect() ?? {};
    expect(document.elementFromPoint(x + 1, y + 1)).toBe(change);
  }
});

test("changed words leave the lines of their paragraph as they are", async () => {
  const words = "word ".repeat(100);
  const { editor } = await openEditor([words.repeat(2), `${words}new ${words}`], { readonly: true });
  const op = edit(0, { retain: words.length }, { insert: "new " }, { delete: words.length / 2 });
  await editor.showOps([{ v: 0, op, meta: { createdBy: { userId: "bob", displayName: "Bob" } } }]);
  const [changed, plain] = [...editor.rootContainer().children].map((block) => block.getBoundingClientRect().height);
  expect(changed).toBe(plain);
});

test("tables and code keep their marks", async () => {
  const line = (id: string, type: string) => [{ id, type, text: [{ insert: "let a" }] }];
  const table = (id: string, cell: string) => ({ id, type: "table", rows: 1, cols: 1, children: [cell] });
  const code = { id: "_code", type: "code", language: "javascript", children: ["_lines"] };
  const doc = { blocks: [code, table("_old", "_cell1")], _lines: line("_l", "code-line"), _cell1: line("_a", "text") };
  const ops = [
    editTextOp("_lines", 0, [{ retain: 4 }, { insert: "b" }, { delete: 1 }]),
    remove(1),
    insertContainerOp("_cell2", line("_b", "text")),
    insertBlockOp("blocks", 1, table("_new", "_cell2")),
  ];
  const initLocalDataOps = ops.map((op, v) => ({ v, op, meta: { createdBy: { userId: "bob", displayName: "Bob" } } }));
  const { editor } = await openEditor({ ...doc, comments: {} }, { readonly: true, initLocalDataOps });
  const texts = (selector: string) =>
    [...editor.rootElement.querySelectorAll(selector)].map((mark) => mark.textContent);
  expect(texts(".code-block :is(.style-history-new, .style-history-deleted)")).toEqual(["b", "a"]);
  expect(texts(".history-new .history-new-child .text-element, .history-deleted .text-element")).toEqual([
    "let a",
    "let a",
  ]);
});
