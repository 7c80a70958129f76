// The colours of code. They exist on the page only: no operation, no undo step.
import { isEqual } from "es-toolkit";
import type { Disposer } from "../../../../base/index.ts";
import type { TextOp } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { editors, findEditor } from "../../editor/registry.ts";
import { RichTextDocument } from "../../text/RichTextDocument.ts";
import { RichTextOperations } from "../../text/RichTextOperations.ts";
import { getBlockContent, getBlockRichText } from "../blockElement.ts";
import { isCodeLineBlock } from "../blockKinds.ts";
import { getAllBlocksInComplexBlock } from "../container/navigation.ts";
import { keepSelection } from "../text-element/keepSelection.ts";
import {
  createVirtualNodeFromData,
  patchTextElement,
  textElementToRichTextDocument,
} from "../text-element/VirtualNode.ts";
import { CodeColoring } from "./CodeColoring.ts";
import { getCode, getGrammarKey } from "./codeElement.ts";
import { HighlightClient } from "./HighlightClient.ts";
import { processHighlightHtml } from "./processHighlightHtml.ts";

const HIGHLIGHTED_CLASS = "editor-code-highlighted";
/** On a reader's block until its colours have come. A host that prints the note waits for it to go. */
const PENDING_CLASS = "editor-code-colors-pending";
const REQUEST_DELAY_MS = 300;
const DEFAULT_MAX_HIGHLIGHTED_LINES = 500;

const client = new HighlightClient(applyReply);
const colorings = new WeakMap<HTMLElement, CodeColoring>();
const pendingRequests = new WeakMap<HTMLElement, Disposer>();

/** Colouring very long code makes typing slow, so it is only done while nobody types. */
export function isHighlightAffordable(editor: Editor): boolean {
  // Colours would paint over the marks of what changed.
  if (editor.options.initLocalDataOps?.length) return false;
  const limit = editor.options.highlightMaxCodeLines || DEFAULT_MAX_HIGHLIGHTED_LINES;
  return editor.isReadOnly() || editor.rootContainer().querySelectorAll(".code-line-block").length <= limit;
}

function isHighlighted(block: HTMLElement): boolean {
  return block.classList.contains(HIGHLIGHTED_CLASS);
}

/** Colours the block once it has been left alone for a moment. It need not be in the page yet. */
export function updateHighlight(editor: Editor, block: HTMLElement): void {
  if (editor.isReadOnly()) block.classList.add(PENDING_CLASS);
  pendingRequests.get(block)?.();
  pendingRequests.set(
    block,
    editor.later(() => requestHighlight(editor, block), REQUEST_DELAY_MS),
  );
}

/** For a change between reading and editing, which leaves the code as it is. */
export function ensureHighlight(editor: Editor, block: HTMLElement): void {
  if (isHighlighted(block)) colorings.get(block)?.update();
  else updateHighlight(editor, block);
}

/** For an export: long blocks show the colours of all their lines until the answer is called. */
export function showAllColors(editor: Editor): Disposer {
  const blocks = editor.rootContainer().querySelectorAll<HTMLElement>(`.${HIGHLIGHTED_CLASS}`);
  const releases = [...blocks].flatMap((block) => colorings.get(block)?.holdAll() ?? []);
  return () => releases.forEach((release) => release());
}

export function removeHighlight(editor: Editor, block: HTMLElement): void {
  block.classList.remove(PENDING_CLASS);
  if (!isHighlighted(block)) return;
  colorings.get(block)?.dispose();
  colorings.delete(block);
  for (const line of getAllBlocksInComplexBlock(block).filter(isCodeLineBlock)) showLine(editor, line);
  block.classList.remove(HIGHLIGHTED_CLASS);
}

function requestHighlight(editor: Editor, block: HTMLElement): void {
  if (findEditor(block) !== editor || editor.isHistory()) return;
  try {
    const key = getGrammarKey(block);
    const code = key && isHighlightAffordable(editor) && getCode(block);
    if (code) client.highlightCodeBlock(editor, block.id, key, code);
    else removeHighlight(editor, block);
  } catch (error) {
    console.info("failed to update highlight", error);
  }
}

function applyReply(editorId: string, blockId: string, html: string): void {
  const editor = [...editors.values()].find(({ id }) => id === editorId);
  const block = editor?.getBlockById(blockId);
  block?.classList.remove(PENDING_CLASS);
  if (!editor || !block || !getGrammarKey(block)) return;
  const lines = getAllBlocksInComplexBlock(block);
  const runsByLine = processHighlightHtml(html);
  if (runsByLine.length !== lines.length) return;
  const coloring =
    colorings.get(block) ?? new CodeColoring(editor, block, (line, runs) => showLine(editor, line, runs));
  colorings.set(block, coloring);
  coloring.show(new Map(lines.map((line, index) => [line, runsByLine[index] ?? []])));
  block.classList.add(HIGHLIGHTED_CLASS);
}

/** Without runs, the line shows plain. */
function showLine(editor: Editor, line: HTMLElement, runs?: readonly TextOp[]): void {
  if (!isCodeLineBlock(line)) return;
  const text = getBlockRichText(line);
  const fitted = runs ? fitRuns(runs, text.toPlainText()) : text.ops;
  if (fitted) showRuns(editor, line, fitted);
  else console.log("text changed, skip to highlight");
}

/** The runs with the line's own characters, for the highlighter makes spaces of no-break spaces. Null for other text. */
function fitRuns(runs: readonly TextOp[], text: string): TextOp[] | null {
  if (runs.map(({ insert }) => insert).join("") !== text.replaceAll("\u00a0", " ")) return null;
  let end = 0;
  return runs.map((run) => ({ ...run, insert: text.slice(end, (end += run.insert.length)) }));
}

function showRuns(editor: Editor, line: HTMLElement, runs: readonly TextOp[]): void {
  if (editor.isComposing() && line.contains(document.getSelection()?.focusNode ?? null)) return;
  const element = getBlockContent(line);
  const text = new RichTextDocument([...runs]).autoMerge();
  if (isEqual(text.ops, textElementToRichTextDocument(element).ops)) return;
  const nodes = createVirtualNodeFromData(editor, text, editor.getRemoteCaretPosesInBlock(line.id));
  const focused = document.activeElement;
  keepSelection(element, new RichTextOperations([]), () => patchTextElement(editor, element, nodes));
  // Putting the selection back takes the focus, from the language list for instance.
  if (focused instanceof HTMLElement && focused !== document.activeElement) focused.focus({ preventScroll: true });
}
