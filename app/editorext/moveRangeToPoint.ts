function findCaret(x: number, y: number): { node: Node; offset: number } | null {
  if (typeof document.caretPositionFromPoint === "function") {
    const position = document.caretPositionFromPoint(x, y);
    return position && { node: position.offsetNode, offset: position.offset };
  }
  const range = document.caretRangeFromPoint(x, y);
  return range && { node: range.startContainer, offset: range.startOffset };
}

/** Puts the caret at a point of the window. False, with the selection as it was, when there is no place for it. */
export function moveRangeToPoint(x: number, y: number): boolean {
  const caret = findCaret(x, y);
  const selection = document.getSelection();
  // In a form field the offset counts the characters of its value, which no range can name.
  if (!caret || !selection || /^(input|textarea)$/i.test(caret.node.nodeName)) return false;
  selection.collapse(caret.node, caret.offset);
  return true;
}
