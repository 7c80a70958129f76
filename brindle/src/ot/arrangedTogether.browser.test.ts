// Three people in one note: two drag, resize and fold while the third types and comments.
import { isEqual } from "es-toolkit";
import { expect, test } from "vitest";
import { assert, type DocBlock } from "../../../commons/index.ts";
import { threads } from "../../testing/comments.ts";
import { embedDataOf, pictureFile } from "../../testing/media.ts";
import { createTableDoc, lineAt, readCells } from "../../testing/tables.ts";
import type { TestEditor } from "../../testing/openEditor.ts";
import { getBlockPlainText } from "../blocks/blockData.ts";
import { isHeadingBlock } from "../blocks/blockFields.ts";
import { isEmbedBlock, isTextTypeBlock } from "../blocks/blockKinds.ts";
import { collapseHeadingBlock, expandHeadingBlock, isCollapsed } from "../blocks/HeadingBlock.ts";
import { getAllBlocksInComplexBlock } from "../blocks/container/navigation.ts";
import { moveBlocksAfter } from "../darg/movedBlocks.ts";
import { SharedNote } from "./testing/SharedNote.ts";

const ROUNDS = 12;
const PICTURE: DocBlock = {
  id: "_picture",
  type: "embed",
  embedType: "image",
  embedData: { src: "a.png", width: 100 },
};

const textOf = ({ editor }: TestEditor) =>
  editor.getAllBlocks().filter(isTextTypeBlock).map(getBlockPlainText).join("\n");

test("a line and a table that two people drag at once stand once, also after an undo", async () => {
  const note = await SharedNote.create(createTableDoc(["a|b"]));
  const [ann, bob] = [await note.open("ann"), await note.open("bob")];
  const expectBoth = (...lines: string[]) => expect.poll(() => [ann.texts(), bob.texts()]).toEqual([lines, lines]);
  bob.editor.setOffline(true);
  moveBlocksAfter(ann.editor, ann.block(0), ann.block(2));
  moveBlocksAfter(ann.editor, ann.block(0), ann.block(1));
  moveBlocksAfter(bob.editor, bob.block(0), bob.block(1));
  moveBlocksAfter(bob.editor, bob.block(0), bob.block(2));
  await expect.poll(() => ann.editor.isDirty()).toBe(false);
  await expect.poll(() => ann.texts()).toEqual(["below", "<table>", "above"]);
  expect(bob.texts()).toEqual(["above", "below", "<table>"]);
  bob.editor.setOffline(false);
  await expectBoth("below", "<table>", "above");
  while (bob.editor.undo());
  await expectBoth("below", "<table>", "above");
  bob.editor.insertBlockText(lineAt(bob, 0, 1), 1, "!");
  await expect.poll(() => readCells(ann)).toEqual(["a|b!"]);
  while (ann.editor.undo());
  await expectBoth("above", "<table>", "below");
});

test("a picture that another resizes and moves goes when its insertion is undone", async () => {
  const note = await SharedNote.create(["one", "two"]);
  const [ann, bob] = [await note.open("ann"), await note.open("bob")];
  const expectBoth = (...lines: string[]) => expect.poll(() => [ann.texts(), bob.texts()]).toEqual([lines, lines]);
  ann.editor.insertImage(ann.editor.rootContainer(), pictureFile("a.svg"), 1);
  await expect.poll(() => embedDataOf(bob, 1).src).toMatch(/svg$/);
  bob.editor.updateEmbedData(bob.block(1), { ...embedDataOf(bob, 1), width: 50 });
  moveBlocksAfter(bob.editor, bob.block(1), bob.block(2));
  await expectBoth("one", "two", "<embed:image>");
  ann.editor.undo();
  await expectBoth("one", "two");
  ann.editor.redo();
  await expectBoth("one", "two", "<embed:image>");
  expect(embedDataOf(bob, 2).width).toBe(50);
});

test.each([1, 2, 3])("words and comments outlast what others drag, resize, fold and undo, seed %i", async (seed) => {
  let state = seed * 7919;
  const below = (bound: number) => (state = (state * 48_271) % 0x7fffffff) % bound;
  const pick = <Item>(items: Item[]): Item => {
    const item = items[below(items.length)];
    assert(item !== undefined, "there is something to pick");
    return item;
  };
  const note = await SharedNote.create([
    "# one",
    "first",
    "second",
    PICTURE,
    "## two",
    "third",
    "fourth",
    "# three",
    "last",
  ]);
  const arrangers = [await note.open("ann"), await note.open("bob")];
  const writer = await note.open("carl");
  const people = [...arrangers, writer];
  const marks: string[] = [];
  const comments: string[] = [];
  const log: string[] = [];
  const settle = (when: string) =>
    expect
      .poll(() => people.every((e) => isEqual(e.editor.data(), writer.editor.data()) && !e.editor.isDirty()), {
        message: when,
      })
      .toBe(true);

  const arrange = (e: TestEditor) => {
    const kind = below(8);
    const blocks = e.editor.getAllBlocks();
    const block = pick(blocks);
    const reference = pick(blocks);
    const nameOf = (shown: HTMLElement) => getBlockPlainText(shown) || "picture";
    log.push(`${e.editor.auth.displayName} ${kind < 3 ? `moves ${nameOf(block)} after ${nameOf(reference)}` : kind}`);
    if (kind < 3) moveBlocksAfter(e.editor, block, reference);
    else if (kind === 3) {
      const pictures = blocks.filter(isEmbedBlock);
      if (pictures.length > 0) e.editor.updateEmbedData(pick(pictures), { width: 50 + below(200) });
    } else if (kind < 6) {
      const heading = pick(blocks.filter(isHeadingBlock));
      (isCollapsed(heading) ? expandHeadingBlock : collapseHeadingBlock)(heading);
    } else if (kind === 6) e.editor.undo();
    else e.editor.redo();
  };

  for (let round = 0; round < ROUNDS; round++) {
    arrange(pick(arrangers));
    for (let count = below(3); count > 0; count--) {
      const line = pick(writer.editor.getAllBlocks().filter(isTextTypeBlock));
      const mark = `<${marks.length}>`;
      marks.push(mark);
      log.push(`${mark} ${getBlockPlainText(line)}`);
      writer.editor.insertBlockText(line, below(2) - 1, mark);
      if (below(3) > 0) continue;
      writer.editor.addBlockComment(line, mark);
      comments.push(mark);
    }
    if (below(2) === 0) {
      await settle(log.join("; "));
      log.push("\n");
    }
  }
  await settle(log.join("; "));
  const text = textOf(writer);
  const faults = marks.filter((mark) => !text.includes(mark));
  expect(faults, `${text}\n${log.join("; ")}`).toEqual([]);
  for (const e of people) expect(e.texts(), log.join("; ")).toEqual(writer.texts());
  expect(threads(writer).flat().sort(), log.join("; ")).toEqual(comments.sort());
  writer.expectInStep();
});

test("who writes in a line or cell that another moves goes on writing there", async () => {
  const note = await SharedNote.create(createTableDoc(["a|b"]));
  const [ann, bob] = [await note.open("ann"), await note.open("bob")];
  // Both are on one page, which has one caret.
  const moveMeanwhile = async (from: number, after: number, write: () => Promise<void>) => {
    bob.editor.setOffline(true);
    moveBlocksAfter(bob.editor, bob.block(from), bob.block(after));
    await write();
    bob.editor.setOffline(false);
  };
  await moveMeanwhile(2, 0, async () => {
    await ann.select(2, 2);
    await ann.type("1");
  });
  await expect.poll(() => ann.texts()).toEqual(["above", "be1low", "<table>"]);
  await ann.type("2");
  await expect.poll(() => bob.texts()).toEqual(["above", "be12low", "<table>"]);

  await moveMeanwhile(2, 0, async () => {
    ann.editor.rootContainer().focus();
    ann.editor.selectBlock(getAllBlocksInComplexBlock(ann.block(2))[1] ?? ann.block(2), -1);
    await ann.settle();
  });
  await expect.poll(() => ann.texts()).toEqual(["above", "<table>", "be12low"]);
  await ann.type("!");
  await expect.poll(() => readCells(bob)).toEqual(["a|b!"]);
});
