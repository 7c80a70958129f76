/** Carries out a text command in one block. Which blocks, and with which value, the container has decided. */
import { assert, type TextAttributes } from "../../../../commons/index.ts";
import { getEditor } from "../../editor/registry.ts";
import type { CommandParams } from "../../interface/commands.ts";
import type { RichTextDocument } from "../../text/RichTextDocument.ts";
import { editPart, getOppositeStyle, isBackgroundColor, isTextColor, withStyle } from "../../text/textStyles.ts";
import { readBlockText } from "../blockData.ts";
import { isHeadingBlock } from "../blockFields.ts";
import { writeBlockText } from "../selection/blockTextEdits.ts";
import { isCollapsed } from "../selection/readSelection.ts";
import { getTextElementLength } from "../text-element/textLength.ts";
import { getDirectChild, getPagePoint } from "../text-element/TextRange.ts";
import { getNodeTextAttribute as getRunAttributes } from "../text-element/VirtualNode.ts";
import { setLastBackgroundColor, setLastTextColor } from "./lastColors.ts";

/** The stretch of a block's text that a command acts on. */
interface Target {
  block: HTMLElement;
  text: RichTextDocument;
  start: number;
  end: number;
}

export function executeCommand(
  block: HTMLElement,
  textElement: HTMLElement,
  command: string,
  start: number,
  end: number,
  params: CommandParams = {},
): void {
  const target = {
    block,
    text: readBlockText(block),
    start,
    end: end === -1 ? getTextElementLength(textElement) : end,
  };
  if (/^(inline-)?style-/.test(command)) return applyStyle(target, command, params);
  switch (command) {
    case "clearFormat":
      clear(target, (part) => part.removeAllStyles());
      if (isHeadingBlock(block)) getEditor(block).executeBlockCommand("toBodyText", block);
      return;
    case "clearTextFormat":
      return clear(target, (part) => part.removeAllStyles());
    case "clearColor":
      return clear(target, (part) => part.removeColor());
    case "clearBackground":
      return clear(target, (part) => part.removeBackground());
    case "link":
      return addLink(target, params);
    case "unlink":
      return removeLink(target);
    case "comment":
      return addCommentMark(target, params);
    default:
      console.log(`unknown command: ${command}, ${JSON.stringify(params)}`);
  }
}

/** The attributes at an offset: between two runs those of the first, with `selectNext` those of the second. */
export function getNodeTextAttribute(
  textElement: HTMLElement,
  offset: number,
  options: { selectNext?: boolean } = {},
): TextAttributes {
  const [node] = getPagePoint(textElement, offset, options.selectNext);
  return node === textElement ? {} : getRunAttributes(getDirectChild(textElement, node));
}

function applyStyle({ block, text, start, end }: Target, style: string, params: CommandParams): void {
  if (start === end) {
    // An empty line inside a larger selection is no caret: nothing is going to be typed there.
    if (isCollapsed()) getEditor(block).addWaitingCommand(withoutOppositeStyle(params));
    return;
  }
  const value = params[style] === undefined ? !text.getAttributesAt(start)?.[style] : params[style];
  if (value && isTextColor(style)) setLastTextColor(style);
  if (value && isBackgroundColor(style)) setLastBackgroundColor(style);
  writeBlockText(block, withStyle(text, start, end, style, value));
}

function withoutOppositeStyle(styles: CommandParams): CommandParams {
  const opposite = Object.keys(styles).map(getOppositeStyle).findLast(Boolean);
  return opposite ? { ...styles, [opposite]: false } : { ...styles };
}

function clear({ block, text, start, end }: Target, edit: (part: RichTextDocument) => RichTextDocument): void {
  if (start < end) writeBlockText(block, editPart(text, start, end, edit));
}

function addLink({ block, text, start, end }: Target, params: CommandParams): void {
  if (start === end) return reportError(block, "No text selected before create a link");
  const linked = text.applyStyle(start, end, "link", params.link);
  const label = typeof params.text === "string" ? params.text : "";
  writeBlockText(block, label ? linked.replace(start, end, label) : linked);
}

function removeLink({ block, text, start, end }: Target): void {
  const link = text.getAttributesAt(start)?.link;
  if (!link) return;
  const aroundCaret = () => text.getAttributesRange("link", link).find((span) => span.end >= start);
  const span = start < end ? { start, end } : aroundCaret();
  if (span) writeBlockText(block, text.removeStyle(span.start, span.end, "link"));
}

function addCommentMark({ block, text, start, end }: Target, { commentId }: CommandParams): void {
  if (start === end) return reportError(block, "No text selected before add comment");
  assert(typeof commentId === "string", "no comment id");
  const editor = getEditor(block);
  const marked = text.addStyle(start, end, `comment-${commentId.toLowerCase()}`, commentId);
  // No undo step: a comment goes by being deleted.
  editor.updateBlockText(block, marked, { fromUndo: true, updateBlock: true });
  editor.updateCommentsSoon();
}

function reportError(block: HTMLElement, message: string): void {
  const editor = getEditor(block);
  editor.callbacks.onError?.(editor, new Error(message));
}
