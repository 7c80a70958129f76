import { isEqual } from "es-toolkit";
import { expect, test } from "vitest";
import { createTableDoc } from "../../testing/tables.ts";
import type { TestEditor } from "../../testing/openEditor.ts";
import { getBlockPlainText } from "../blocks/blockData.ts";
import { isTableBlock, isTextTypeBlock } from "../blocks/blockKinds.ts";
import { getPreviousBlock } from "../blocks/container/navigation.ts";
import { insertColumn, insertRow, mergeCells } from "../blocks/table/structureEdits.ts";
import { moveBlocksAfter } from "../darg/movedBlocks.ts";
import { SharedNote } from "./testing/SharedNote.ts";

const STEPS = 40;
const LINE_COMMANDS = ["toHeading2", "toUnorderedList", "toCheckbox", "toQuoted", "toBodyText", "indent"];
const MOVES = ["moveBlockUp", "moveBlockDown"];

const linesOf = ({ editor }: TestEditor) => editor.getAllBlocks({ deep: true }).filter(isTextTypeBlock);
const textOf = (e: TestEditor) => linesOf(e).map(getBlockPlainText).join("\n");
const lettersOf = (text: string) => text.replaceAll("\n", "");
const withoutMarks = (text: string) => text.replaceAll(/<\d+>/g, "");

function createNote(): Promise<SharedNote> {
  const doc = createTableDoc(["a cell|another", "a third|the last"]);
  const line = (id: string, insert: string, type = "text") => ({ id, type, text: [{ insert }] });
  doc.blocks.push(line("_1", "one line"), line("_2", "two lines"), {
    id: "_code",
    type: "code",
    text: [],
    children: ["_lines"],
  });
  doc.blocks.push(line("_3", "three"), line("_4", "four"), line("_5", "five"));
  return SharedNote.create({
    ...doc,
    _lines: [line("_6", "let one = two;", "code-line"), line("_7", "", "code-line")],
  });
}

test.each([
  { seed: 1, waits: true },
  { seed: 2, waits: true },
  { seed: 3, waits: false },
  { seed: 4, waits: false },
])("undo and redo touch nothing that another has written, seed $seed, waiting: $waits", async ({ seed, waits }) => {
  let state = seed * 7919;
  const below = (bound: number) => (state = (state * 48_271) % 0x7fffffff) % bound;
  const pick = <Item>(items: Item[]): Item => items[below(items.length)] as Item;
  const note = await createNote();
  const [ann, bob] = [await note.open("ann"), await note.open("bob")];
  const start = lettersOf(textOf(ann));
  const marks: string[] = [];
  const log: string[] = [];

  const settle = () => expect.poll(() => isEqual(ann.editor.data(), bob.editor.data())).toBe(true);
  const expectMarks = (when: string) => {
    const text = textOf(ann);
    const faults = marks.filter((mark) => text.split(mark).length !== 2);
    expect(faults, `${when}: ${text}\n${log.join("; ")}`).toEqual([]);
  };
  /** Nobody writes inside a mark. */
  const pickPlace = (e: TestEditor): [block: HTMLElement, offset: number] => {
    const block = pick(linesOf(e));
    const text = getBlockPlainText(block);
    const before = text.slice(0, below(text.length + 1));
    const opening = before.lastIndexOf("<");
    return [block, opening > before.lastIndexOf(">") ? opening : before.length];
  };
  const reshape = () => {
    const table = ann.editor.getAllBlocks().find(isTableBlock);
    const kind = below(3);
    if (!table) return;
    if (kind === 0) insertRow(table, below(2));
    else if (kind === 1) insertColumn(table, below(2));
    else mergeCells(table, { startRow: 0, startCol: 0, endRow: 0, endCol: 1 });
  };

  const insertBlock = () => {
    const index = below(ann.editor.getAllBlocks().length + 1);
    if (below(2) === 0) ann.editor.insertCode(index, "let x = 1;\nlet y = 2;", "");
    else ann.editor.insertTable(index, 2, 2);
  };

  for (let step = 0; step < STEPS; step++) {
    const [block, offset] = pickPlace(ann);
    const kind = below(16);
    log.push(`${kind} ${block.id} ${offset}`);
    if (kind < 5) {
      const [line, at] = pickPlace(bob);
      const mark = `<${marks.push("")}>`;
      marks.splice(-1, 1, mark);
      bob.editor.insertBlockText(line, at, mark);
      if (waits) await settle();
      continue;
    }
    ann.editor.rootContainer().focus();
    ann.editor.selectBlock(block, offset);
    if (kind < 7) await ann.type(pick(["x", "yy ", "1", "z z"]));
    else if (kind === 7) await ann.press("Enter");
    else if (kind === 8 && isTextTypeBlock(getPreviousBlock(block) ?? ann.block(1))) {
      ann.editor.selectBlock(block, 0);
      await ann.press("Backspace");
    } else if (kind === 9) ann.editor.executeBlockCommand(pick(LINE_COMMANDS));
    else if (kind === 10) ann.editor.executeBlockCommand(pick(MOVES));
    else if (kind === 11) reshape();
    else if (kind === 12) ann.editor.undo();
    else if (kind === 14) insertBlock();
    else if (kind === 15) moveBlocksAfter(ann.editor, pick(ann.editor.getAllBlocks()), pick(ann.editor.getAllBlocks()));
    else ann.editor.redo();
    if (waits) await settle();
  }

  await settle();
  expectMarks("at the end");
  while (ann.editor.undo());
  await settle();
  expectMarks("after undoing all");
  expect(lettersOf(withoutMarks(textOf(ann))), log.join("; ")).toBe(start);
  while (ann.editor.redo());
  await settle();
  expectMarks("after redoing all");
  bob.expectInStep();
});
