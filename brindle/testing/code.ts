import { type DocData, getContainerBlocks, toPlainText } from "../../commons/index.ts";
import { getAllBlocksInComplexBlock } from "../src/blocks/container/navigation.ts";
import type { TestEditor } from "./openEditor.ts";

/** A code block, and a paragraph below it. */
export function createCodeDoc(lines: readonly string[], language?: string): DocData {
  return {
    blocks: [
      { id: "_code", type: "code", text: [], children: ["_lines"], ...(language && { language }) },
      { id: "_after", type: "text", text: [{ insert: "after" }] },
    ],
    _lines: lines.map((insert, index) => ({ id: `_l${index}`, type: "code-line", text: insert ? [{ insert }] : [] })),
    comments: {},
    meta: {},
  };
}

export function codeLine(e: TestEditor, line: number, index = 0): HTMLElement {
  const element = getAllBlocksInComplexBlock(e.block(index)).at(line);
  if (!element) throw new Error(`no code line ${line}`);
  return element;
}

export async function selectInCode(e: TestEditor, line: number, offset: number): Promise<void> {
  e.editor.rootContainer().focus({ preventScroll: true });
  e.editor.selectBlock(codeLine(e, line), offset);
  await e.settle();
}

/** The stored lines with the caret marked. Fails when one is no plain code line, or the page shows anything else. */
export function readCode(e: TestEditor, index = 0, caret = "‸"): string[] {
  e.expectInStep();
  const { startBlock, startOffset } = e.editor.getSelectionDetail();
  return (getContainerBlocks(e.editor.data(), e.stored(index).children?.[0] ?? "") ?? []).map((line) => {
    if (line.type !== "code-line" || line.text?.some((run) => run.attributes)) throw new Error(JSON.stringify(line));
    const text = toPlainText(line.text ?? []);
    return line.id === startBlock?.id ? text.slice(0, startOffset) + caret + text.slice(startOffset) : text;
  });
}

/** The texts that show as tokens of a kind. */
export function tokens(e: TestEditor, kind: string): string[] {
  return Array.from(e.editor.rootContainer().querySelectorAll(`.style-token.style-${kind}`), (run) => run.textContent);
}
