/** Both fields are absent where there is none. */
export function findCaretAt(x: number, y: number): { node?: Node; offset?: number } {
  if (typeof document.caretPositionFromPoint === "function") {
    const position = document.caretPositionFromPoint(x, y);
    return { node: position?.offsetNode, offset: position?.offset };
  }
  const range = document.caretRangeFromPoint(x, y);
  return { node: range?.startContainer, offset: range?.startOffset };
}

/** Puts the caret at a point of the window. Where there is no text it answers false, and the selection stays. */
export function moveRangeToPoint(x: number, y: number): boolean {
  const { node, offset } = findCaretAt(x, y);
  const selection = document.getSelection();
  if (!selection || !(node instanceof Text)) return false;
  selection.collapse(node, offset);
  return true;
}
