/**
 * For a dialog of the browser's own, which gives the focus back behind the editor's back, with the caret at the start.
 * The place is kept by block and offset, since colours and other people's edits replace the nodes that a range names.
 */
export function saveCaret(): () => void {
  const element = document.activeElement;
  if (!(element instanceof HTMLElement) || !element.matches(".root-container")) return () => {};
  const editor = window.Brindle.getEditor(element);
  const state = editor.saveSelectionState();
  return () => {
    if (editor.isValid()) editor.restoreSelectionState(state);
  };
}
