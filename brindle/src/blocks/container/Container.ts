import { genId } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { BLOCK_ATTR, NODE_TYPE } from "../../interface/enums.ts";
import { t } from "../../locale/i18n.ts";
import { createElement } from "../../utils/dom.ts";
import { getSelection, isEqualSelectionDetail } from "../selection/readSelection.ts";
import { handleBeforeInput, handleInput } from "./containerInput.ts";

/** Makes the element that holds a list of blocks: the editor's root container, or one inside a complex block. */
export function createContainer(editor: Editor, parent: HTMLElement, isRoot: boolean, id?: string | null): HTMLElement {
  const container = createElement("div", [
    EDITOR_CLASS.CONTAINER,
    isRoot ? EDITOR_CLASS.ROOT_CONTAINER : "sub-container",
  ]);
  container.id = id || genId();
  container.setAttribute(BLOCK_ATTR.NODE_TYPE, NODE_TYPE.CONTAINER);
  container.addEventListener("beforeinput", handleBeforeInput);
  container.addEventListener("input", handleInput);
  if (isRoot) {
    container.focus = (options) => giveFocusBack(editor, container, options);
    for (const previous of parent.querySelectorAll(`.${EDITOR_CLASS.ROOT_CONTAINER}`)) previous.remove();
    showWritable(editor, container);
    parent.prepend(container);
  } else {
    parent.append(container);
  }
  return container;
}

/**
 * Who gives the focus back, as a closing dialog does, means no line of the note: the view stays where it was scrolled to,
 * and writing goes on where it was. The browser would begin at the title when something else has been selected meanwhile.
 * The keys of who only reads are the host's.
 */
function giveFocusBack(editor: Editor, container: HTMLElement, options?: FocusOptions): void {
  if (editor.isReadOnly()) return editor.editorElement.focus({ preventScroll: true, ...options });
  const before = editor.getSelectionDetail();
  const selection = editor.getAgentSelector().isSelected() ? null : editor.saveSelectionState();
  const { range } = editor.lastSelectionDetail ?? {};
  HTMLElement.prototype.focus.call(container, { preventScroll: true, ...options });
  if (!selection || isEqualSelectionDetail(before, editor.getSelectionDetail())) return;
  if (editor.restoreSelectionState(selection) || !range || !container.contains(range.startContainer)) return;
  // Somebody has removed the line. The range is now in its gap, from where the caret is moved to the next text.
  getSelection().collapse(range.startContainer, range.startOffset);
}

function showWritable(editor: Editor, container: HTMLElement): void {
  const isWritable = !editor.isReadOnly();
  container.contentEditable = String(isWritable);
  container.role = isWritable ? "textbox" : null;
  container.ariaMultiLine = isWritable ? "true" : null;
  if (isWritable) nameTextField(editor, container);
  else container.ariaLabel = null;
}

/** The name is read when the focus comes, so nothing has to follow the title while that is written. */
export function nameTextField(editor: Editor, container: HTMLElement): void {
  const { titleInEditor, titlePlaceholder, placeholder } = editor.options;
  const title = titleInEditor ? editor.titleFromEditor() || titlePlaceholder : placeholder;
  container.ariaLabel = title || t("blocks.text");
}

/** Call when the editor's read-only state has changed. */
export function updateContainer(editor: Editor): void {
  showWritable(editor, editor.rootContainer());
  editor.closeAutoSuggest();
}

export function destroyContainer(container: HTMLElement): void {
  container.removeEventListener("beforeinput", handleBeforeInput);
  container.removeEventListener("input", handleInput);
  container.remove();
}
