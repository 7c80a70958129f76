import { expect, onTestFinished } from "vitest";
import { assert, type DocBlock, type DocData, getContainerBlocks, RichTextType } from "../../commons/index.ts";
import "../index.ts";
import { getBlockTextLength } from "../src/blocks/blockText.ts";
import { getAllBlocks, getChildContainers, getContainerKey } from "../src/blocks/container/navigation.ts";
import { selectBlocks } from "../src/blocks/selection/selectBlocks.ts";
import { createEditorPromise } from "../src/editor/createEditor.ts";
import type { Editor } from "../src/editor/Editor.ts";
import type { EditorOptions } from "../src/editor/EditorOptions.ts";
import type { EditorAuth } from "../src/interface/EditorAuth.ts";
import { blockDataToDocBlock } from "../src/text/BlockData.ts";
import { commitComposition, pressKey, setComposition } from "./input.ts";
import { type Marks, parseLines, printLine } from "./notation.ts";

export const TEST_AUTH: EditorAuth = {
  appId: "test-kb",
  docId: "test-note",
  userId: "ann",
  displayName: "Ann",
  permission: "w",
  token: "",
};

/** What a page shows for a field that is not stored. */
const DEFAULTS: Record<string, unknown> = { level: 1, start: 1 };

/** A record without the differences that mean nothing: runs cut another way, defaults written out. */
function essence(block: DocBlock, stored: DocBlock | undefined): object {
  const fields = Object.entries({ ...block, text: RichTextType.compose([], block.text ?? []) }).filter(
    ([key, value]) => {
      // A code block's `code` only repeats its lines, which are compared by themselves.
      if (!value || key === "code" || value === DEFAULTS[key] || (Array.isArray(value) && value.length === 0))
        return false;
      return (
        !(key === "align" && block.type === "embed" && value === "center") && (key !== "groupId" || stored?.groupId)
      );
    },
  );
  return Object.fromEntries(fields);
}

/** An editor under test, driven by real input and read in the notation of `notation.ts`. */
export class TestEditor {
  constructor(readonly editor: Editor) {}

  block(index: number): HTMLElement {
    return this.editor.getBlockByIndex(this.editor.rootContainer(), index);
  }

  stored(index: number): DocBlock {
    const block = this.editor.data().blocks.at(index);
    assert(block, `no block ${index}`);
    return block;
  }

  /** By block index and offset; -1 is the last block, and the end of a text. */
  async select(index: number, offset: number, endIndex = index, endOffset = offset): Promise<void> {
    this.editor.rootContainer().focus({ preventScroll: true });
    selectBlocks(this.block(index), offset, this.block(endIndex), endOffset);
    await this.settle();
  }

  async press(...combinations: string[]): Promise<void> {
    for (const combination of combinations) await pressKey(combination);
    await this.settle();
  }

  /** A line feed is the Enter key, a tab the Tab key. */
  type(text: string): Promise<void> {
    return this.press(...Array.from(text, (char) => ({ "\n": "Enter", "\t": "Tab" })[char] ?? char));
  }

  /** Goes through the steps of an input method. Without a result the composition stays open; "" cancels it. */
  async compose(steps: string[], result?: string): Promise<void> {
    for (const step of steps) await setComposition(step);
    if (result !== undefined) await (result ? commitComposition(result) : setComposition(""));
    await this.settle();
  }

  /**
   * Lets the editor finish what follows an input: the selection's event, then the repair that this schedules for 10 ms
   * later. Timers fire in the order in which they are due, so a busy machine does not change the outcome.
   */
  async settle(): Promise<void> {
    await new Promise((resolve) => setTimeout(resolve));
    await new Promise((resolve) => setTimeout(resolve, 11));
  }

  /** The stored document with the selection marked in it. Fails when the page shows anything else. */
  lines(): string[] {
    this.expectInStep();
    const { startBlock, startOffset = 0, endBlock, endOffset = 0, collapsed } = this.editor.getSelectionDetail();
    const marksOf = (block: HTMLElement | undefined, offset: number, mark: string, id: string): Marks =>
      block?.id === id ? [{ offset: offset === -1 ? getBlockTextLength(block) : offset, mark }] : [];
    return this.editor.data().blocks.map((block) => {
      const start = marksOf(startBlock, startOffset, collapsed ? "‸" : "«", block.id);
      return printLine(block, collapsed ? start : [...start, ...marksOf(endBlock, endOffset, "»", block.id)]);
    });
  }

  /** As `lines`, without the selection. */
  texts(): string[] {
    this.expectInStep();
    return this.editor.data().blocks.map((block) => printLine(block));
  }

  expectInStep(when = "now", container = this.editor.rootContainer()): void {
    const stored = getContainerBlocks(this.editor.data(), getContainerKey(container)) ?? [];
    const blocks = getAllBlocks(container);
    const shown = blocks.map((block, at) => essence(blockDataToDocBlock(this.editor.getBlockData(block)), stored[at]));
    expect(shown, `the page against the document (${when})`).toEqual(stored.map((block) => essence(block, block)));
    expect(container.childNodes.length, `the nodes of a container against its blocks (${when})`).toBe(blocks.length);
    for (const child of blocks.flatMap(getChildContainers)) this.expectInStep(when, child);
  }
}

/** A scrolling element of the size of a small window, removed after the test. */
export function createHost(): HTMLElement {
  const host = document.body.appendChild(document.createElement("div"));
  host.style.cssText = "width: 800px; height: 600px; overflow-y: auto";
  onTestFinished(() => host.remove());
  return host;
}

/** Opens a local editor that is destroyed after the test. With a selection marked in the lines it has the focus. */
export async function openEditor(
  content: readonly (string | DocBlock)[] | DocData,
  options: EditorOptions = {},
  auth: Partial<EditorAuth> = {},
): Promise<TestEditor> {
  const lines = "blocks" in content ? [] : parseLines(content);
  const data = "blocks" in content ? content : { blocks: lines.map(({ block }) => block), comments: {}, meta: {} };
  const editor = await createEditorPromise(
    createHost(),
    { initLocalData: data, ...options },
    { ...TEST_AUTH, ...auth },
  );
  onTestFinished(() => editor.destroy());

  const test = new TestEditor(editor);
  const [start, end = start] = lines.flatMap(({ marks }, index) => marks.map(({ offset }) => ({ index, offset })));
  if (start && end) await test.select(start.index, start.offset, end.index, end.offset);
  else await test.settle();
  return test;
}
