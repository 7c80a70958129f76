/** Reading and rewriting one link, and turning an address into one. */
import { assert } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { RichTextDocument } from "../../text/RichTextDocument.ts";
import { editPart } from "../../text/textStyles.ts";
import { readBlockText } from "../blockData.ts";
import { getTextElement, isBlockRemoved } from "../blockKinds.ts";
import { getParentBlock } from "../container/navigation.ts";
import { writeBlockText } from "../selection/blockTextEdits.ts";
import { getChildRange } from "../text-element/TextRange.ts";

interface LinkInfo {
  text: string;
  link: string;
  /** Where the link begins in the text of its block. */
  offset: number;
  length: number;
}

export function getLinkInfo(anchor: HTMLElement): LinkInfo {
  const block = getAnchorBlock(anchor);
  const { start, end } = getChildRange(getTextElement(block), anchor);
  const run = readBlockText(block).sub(start, end - start);
  const link = run.getAttributesAt(0)?.link;
  assert(typeof link === "string", "not a link");
  return { text: run.toPlainText(), link, offset: start, length: end - start };
}

/** A key that is left out keeps its value. No text removes the link with its text; no address leaves plain text. */
export function setLinkInfo(
  _editor: Editor,
  anchor: HTMLElement,
  change: { text?: string | null; link?: string | null },
): void {
  const { offset, length, text, link } = { ...getLinkInfo(anchor), ...change };
  const block = getAnchorBlock(anchor);
  const replacement = RichTextDocument.fromAttributedText(text ?? "", link ? { link } : undefined);
  writeBlockText(
    block,
    editPart(readBlockText(block), offset, offset + length, () => replacement),
  );
}

/** Turns a stretch of text into a link if the editor, or its host, takes it for an address. */
export function replaceTextToLink(editor: Editor, block: HTMLElement, offset: number, count: number): Promise<boolean> {
  const address = readBlockText(block)
    .toPlainText()
    .slice(offset, offset + count);
  return putRecognizedLink(editor, block, address, { offset, count });
}

export function insertLink(
  editor: Editor,
  block: HTMLElement,
  offset: number,
  text: string,
  displayText?: string,
): Promise<boolean> {
  return putRecognizedLink(editor, block, text, { offset, count: 0 }, displayText);
}

async function putRecognizedLink(
  editor: Editor,
  block: HTMLElement,
  address: string,
  place: { offset: number; count: number },
  displayText?: string,
): Promise<boolean> {
  try {
    const earlier = readBlockText(block);
    const answer = await editor.recognizeNormalLink(address, block, place);
    if (!answer?.text || !answer.link || isBlockRemoved(block) || !editor.isBlockWritable(block)) return false;

    // The text may have changed while the host was asked. What was typed behind the address stays outside it.
    const text = readBlockText(block);
    const change = earlier.diff(text);
    const start = change.transformOffset(place.offset);
    const end = start + place.count;
    if (place.count > 0 && text.toPlainText().slice(start, end) !== address) return false;
    const link = RichTextDocument.fromAttributedText(displayText || answer.text, { link: answer.link });
    const linked = place.count > 0 ? editPart(text, start, end, () => link) : text.insert(start, link);
    editor.inUndoGroup(() => writeBlockText(block, linked));
    return true;
  } catch (error) {
    console.error(error);
    return false;
  }
}

function getAnchorBlock(anchor: HTMLElement): HTMLElement {
  const block = getParentBlock(anchor);
  assert(block, "link outside a block");
  return block;
}
