import { genId } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { BLOCK_ATTR, NODE_TYPE } from "../../interface/enums.ts";
import { createElement } from "../../utils/dom.ts";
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
    for (const previous of parent.querySelectorAll(`.${EDITOR_CLASS.ROOT_CONTAINER}`)) previous.remove();
    container.contentEditable = String(!editor.isReadOnly());
    parent.prepend(container);
  } else {
    parent.append(container);
  }
  return container;
}

/** Call when the editor's read-only state has changed. */
export function updateContainer(editor: Editor): void {
  editor.rootContainer().contentEditable = String(!editor.isReadOnly());
  editor.closeAutoSuggest();
}

export function destroyContainer(container: HTMLElement): void {
  container.removeEventListener("beforeinput", handleBeforeInput);
  container.removeEventListener("input", handleInput);
  container.remove();
}
