/** Ends a selection without losing the caret. A document that has none is left alone. */
export function collapseRangeEnd(document: Document): void {
  const selection = document.getSelection();
  if (selection?.rangeCount) selection.collapseToEnd();
}
