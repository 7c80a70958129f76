// The text area in which the source of a diagram or formula is edited, with the drawing below it.
import { debounce } from "es-toolkit";
import { Owner } from "../../../../../base/index.ts";
import { followOffset, mergeSource } from "../../../../../commons/index.ts";
import { getBlockContent, getBlockToolsContainer } from "../../../blocks/blockElement.ts";
import { getNextBlock, getParentContainer } from "../../../blocks/container/navigation.ts";
import { getChildEmbed, getEmbedClass } from "../../../blocks/Embed.ts";
import { cancelEvent } from "../../../blocks/keyboard/cancelEvent.ts";
import { isTab } from "../../../blocks/keyboard/keyboardTypes.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { OBSERVE_ELEMENT_REMOVE_KEY } from "../../../editor/elementsRemoveListener.ts";
import { getEditor } from "../../../editor/registry.ts";
import { EDITOR_EVENT } from "../../../interface/enums.ts";
import { toError } from "../../../interface/errors.ts";
import { t } from "../../../locale/i18n.ts";
import { createElement } from "../../../utils/dom.ts";

export const ATTRIBUTE_DATA_CODE = "data-code";

const EDITING_CLASS = "editing";
const DEFAULT_HEIGHT_PX = 100;
const APPLY_DELAY_MS = 500;
/** After the editor's own scrolling to the caret, which knows nothing of the text area. */
const REVEAL_DELAY_MS = 100;

type EmbedCallback = (element: HTMLElement) => void;

export function getCode(element: HTMLElement): string {
  return element.getAttribute(ATTRIBUTE_DATA_CODE) ?? "";
}

export function isEditingCode(block: HTMLElement): boolean {
  return block.classList.contains(EDITING_CLASS);
}

function createOverlay(
  editor: Editor,
  block: HTMLElement,
  element: HTMLElement,
  whileOpen: Owner,
): HTMLTextAreaElement {
  const height = `${getEmbedClass(element).getEmbedOptions?.(editor).editorHeight ?? DEFAULT_HEIGHT_PX}px`;
  const content = getBlockContent(block);
  const mask = createElement("div", ["embed-code-editor-mask"], getBlockToolsContainer(block, true));
  const area = createElement("textarea", null, mask);
  Object.assign(area, { value: getCode(element).trim(), spellcheck: false, ariaLabel: t("common.edit") });
  area.setAttribute(OBSERVE_ELEMENT_REMOVE_KEY, "");
  mask.style.height = content.style.marginTop = height;
  block.classList.add(EDITING_CLASS);
  editor.exclusiveBlock(block);
  whileOpen.own(() => {
    mask.remove();
    content.style.marginTop = "";
    block.classList.remove(EDITING_CLASS);
    editor.unexclusiveBlock(block);
  });
  return area;
}

/**
 * Opens the text area and holds the block for this user until it loses the focus. `onChange` follows each writing of
 * the typed text to the element, and has to store it. Escape from a new one that is still empty takes it back.
 */
export function startEditCode(
  block: HTMLElement,
  onChange: EmbedCallback,
  onClose?: EmbedCallback,
  isNew = false,
): void {
  const editor = getEditor(block);
  if (isEditingCode(block) || !editor.isBlockWritable(block)) return;
  const element = getChildEmbed(block);
  const whileOpen = new Owner();
  const area = createOverlay(editor, block, element, whileOpen);
  let applied = area.value;

  /** A redraw of the note replaces the elements, and somebody else may have deleted the block. */
  const withElement = (callback: EmbedCallback) => {
    const current = editor.getBlockById(block.id);
    const embed = current?.querySelector<HTMLElement>(`[data-embed-type="${element.dataset.embedType}"]`);
    try {
      if (current && embed && editor.isBlockWritable(current)) callback(embed);
    } catch (error) {
      console.warn(`failed to save code: ${toError(error).message}`);
    }
  };
  /** Call before each key and before the text is stored, which would replace what others have written since. */
  const follow = () =>
    withElement((embed) => {
      const code = getCode(embed).trim();
      if (code === applied.trim()) return;
      const { value, selectionStart } = area;
      area.value = mergeSource(applied, value, code);
      const caret = followOffset(value, area.value, selectionStart);
      area.setSelectionRange(caret, caret);
      applied = code;
    });
  const apply = () => {
    if (area.value === applied) return;
    follow();
    withElement((embed) => {
      embed.setAttribute(ATTRIBUTE_DATA_CODE, (applied = area.value));
      onChange(embed);
    });
  };
  const applySoon = debounce(apply, APPLY_DELAY_MS);
  const close = () => {
    if (whileOpen.disposed) return;
    applySoon.cancel();
    whileOpen.dispose();
    apply();
    if (onClose) withElement(onClose);
  };
  const leave = (toNext: boolean) => {
    close();
    editor.rootContainer().focus({ preventScroll: true });
    const current = editor.getBlockById(block.id);
    if (!toNext && isNew && !area.value.trim() && current) editor.replaceBlockToText(current, "");
    else if (!toNext) editor.selectBlock(block, 1);
    else editor.selectBlock(getNextBlock(block) ?? editor.insertTextBlock(getParentContainer(block), -1, ""), 0);
  };

  whileOpen.own(editor.events.on(EDITOR_EVENT.ELEMENT_REMOVE, (anchor) => anchor === area && close()));
  area.addEventListener("input", () => applySoon());
  // A removal blurs too, in the middle of an edit. And a look into another window leaves the area its focus.
  area.addEventListener("blur", () => queueMicrotask(() => (document.activeElement === area ? apply() : close())));
  area.addEventListener("keydown", (event) => {
    if (event.isComposing) return;
    follow();
    // A shortcut may close the note, or end its editing.
    if (event.ctrlKey || event.metaKey) apply();
    if (event.key !== "Escape" && !isTab(event)) return;
    cancelEvent(event);
    leave(event.key === "Tab");
  });

  editor.textToolbar.hide(true);
  area.focus({ preventScroll: true });
  area.setSelectionRange(0, 0);
  area.scrollTop = 0;
  whileOpen.own(editor.later(() => block.scrollIntoView({ block: "nearest" }), REVEAL_DELAY_MS));
}
