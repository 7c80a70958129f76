/** The rules by which styles exclude each other. */
import { RichTextDocument } from "./RichTextDocument.ts";

export const isTextColor = (style: string): boolean => style.startsWith("style-color");
export const isBackgroundColor = (style: string): boolean => style.startsWith("style-bg-color");

/** A copy of the text in which `edit` has changed the part from start to end. */
export function editPart(
  text: RichTextDocument,
  start: number,
  end: number,
  edit: (part: RichTextDocument) => RichTextDocument,
): RichTextDocument {
  if (start >= end) return text.clone();
  const [before, part, after] = text.splitToThree(start, end - start);
  return RichTextDocument.combine(before, edit(part), after).autoMerge();
}

/**
 * A copy of the text with the style switched on or off from start to end. Text has one colour and one background at
 * most, and is never lowered and raised at once.
 */
export function withStyle(
  text: RichTextDocument,
  start: number,
  end: number,
  style: string,
  value: unknown,
): RichTextDocument {
  const apply = RichTextDocument.applyStyleToDocument;
  return editPart(text, start, end, (part) => {
    if (isTextColor(style)) part.removeColor();
    if (isBackgroundColor(style)) part.removeBackground();
    if (!value) return apply(part, style);
    const opposite = getOppositeStyle(style);
    return apply(opposite ? apply(part, opposite) : part, style, style.startsWith("style-") ? true : value);
  });
}

export function getOppositeStyle(style: string): string | undefined {
  if (style === "style-sub") return "style-super";
  return style === "style-super" ? "style-sub" : undefined;
}
