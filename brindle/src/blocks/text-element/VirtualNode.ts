/** From a rich text to the children of a text element, and back. */
import { pickBy } from "es-toolkit";
import { findExtraMarks } from "../../../../base/index.ts";
import type { TextAttributes, TextOp } from "../../../../commons/index.ts";
import { FILL_CHAR } from "../../constant/characters.ts";
import type { Editor } from "../../editor/Editor.ts";
import { getEditor } from "../../editor/registry.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { BOX_TYPE } from "../../interface/enums.ts";
import { type CaretRecord, RichTextDocument } from "../../text/RichTextDocument.ts";
import { RichTextOperations } from "../../text/RichTextOperations.ts";
import { createRun } from "../../text/textRuns.ts";
import { createBoxData, isBoxData } from "../box/boxData.ts";
import { getBoxId, getBoxType, isBox } from "../box/boxElement.ts";
import { findBoxClass } from "../box/boxRegistry.ts";
import { boxToRichTextOp, createVirtualNode } from "../box/boxRendering.ts";
import { getDescription, patchChildren } from "./patchChildren.ts";
import { createRunNode, readRunAttributes } from "./runElement.ts";
import { isVirtualNode } from "./textLength.ts";
import { type VirtualElement, virtualElement } from "./VirtualElement.ts";

/** The editor that has the data of a box: a block is read back also before and after its time on the page. */
const boxOwners = new WeakMap<Node, Editor>();

/**
 * The children that show a text. A caret with `userId` is drawn as that user's caret, one without as the run that an
 * input method composes in.
 */
export function createVirtualNodeFromData(
  editor: Editor,
  text: RichTextDocument,
  carets: readonly CaretRecord[] = [],
): VirtualElement[] {
  const length = carets.length > 0 ? text.getLength() : 0;
  const placed = carets.map((caret) => ({
    ...caret,
    offset: caret.offset < 0 ? length : Math.min(caret.offset, length),
  }));
  const shown = withHiddenMarks(text);
  const nodes = shown.splitByCarets(placed).flatMap((piece) => {
    if (piece instanceof RichTextDocument) return piece.ops.flatMap((run) => createNodeOfRun(editor, run));
    if (piece.userId) return createRemoteCaretNode(editor, piece);
    return createRunNode(FILL_CHAR, pickBy(piece.attributes ?? {}, Boolean));
  });
  // Without it an empty line has no height, and no caret can stand after a box or a line feed at the end.
  const last = nodes.at(-1);
  if (!last?.run || text.ops.at(-1)?.insert.endsWith("\n")) nodes.push(virtualElement("br"));
  return nodes;
}

export function patchTextElement(editor: Editor, textElement: HTMLElement, children: VirtualElement[]): void {
  patchChildren(textElement, children);
  if (children.every((child) => child.run)) return;
  for (const child of textElement.children) {
    if (!(child instanceof HTMLElement) || !isBox(child)) continue;
    boxOwners.set(child, editor);
    const updating = findBoxClass(getBoxType(child))?.updateBox?.(editor, editor.getBoxData(getBoxId(child)), child);
    updating?.catch(console.error);
  }
}

/** Thousands of accents on a letter stay in the text, but the page shows no more than can be placed. */
function withHiddenMarks(text: RichTextDocument): RichTextDocument {
  const extra = findExtraMarks(text.toPlainText());
  if (extra.length === 0) return text;
  const hiding = extra.flatMap(({ start, end }, index) => [
    { retain: start - (extra[index - 1]?.end ?? 0) },
    { retain: end - start, attributes: { [EDITOR_CLASS.EXTRA_MARKS]: true } },
  ]);
  return text.clone().compose(new RichTextOperations(hiding));
}

/** Reads the direct children only; markup nested in a run counts as that run's text. */
export function textElementToRichTextDocument(textElement: HTMLElement): RichTextDocument {
  const runs: TextOp[] = [];
  for (let child = textElement.firstChild; child; child = child.nextSibling) {
    if (child instanceof Text) runs.push({ insert: child.data });
    else if (!(child instanceof HTMLElement) || isVirtualNode(child)) continue;
    else if (isBox(child)) runs.push(boxToRichTextOp(boxOwners.get(child) ?? getEditor(child), child));
    else runs.push(createRun(child.textContent ?? "", getNodeTextAttribute(child)));
  }
  return new RichTextDocument(runs).autoMerge();
}

/**
 * The attributes that a run reads back with. One of our own gives exactly those it was drawn from, so nothing is lost
 * that has no form on the page: comment marks, values that aren't strings, rare style properties.
 */
export function getNodeTextAttribute(node: Node): TextAttributes {
  if (!(node instanceof HTMLElement) || isVirtualNode(node) || isBox(node)) return {};
  return { ...(getDescription(node)?.run ?? readRunAttributes(node)) };
}

function createNodeOfRun(editor: Editor, run: TextOp): VirtualElement | [] {
  // A damaged box of another length would put the offsets of page and text out of step.
  if (isBoxData(run) && run.insert === (run.attributes.fake ? "" : " "))
    return createVirtualNode(editor, run.attributes);
  return run.insert ? createRunNode(run.insert, run.attributes, editor.hasThread) : [];
}

function createRemoteCaretNode(editor: Editor, caret: CaretRecord): VirtualElement {
  // The same id at every redraw, so that the element stays and the editor's box data doesn't grow.
  const id = [editor.id, BOX_TYPE.FAKE_CARET, caret.userId, caret.caretType].join("-");
  const node = createVirtualNode(editor, createBoxData(BOX_TYPE.FAKE_CARET, id, caret));
  // However its type draws it, it must never be read back into the text.
  node.attributes.class = [...new Set([...(node.attributes.class?.split(" ") ?? []), EDITOR_CLASS.IGNORE])].join(" ");
  return node;
}
