import { notify } from "../blocks/blockHooks.ts";
import { isHighlightAffordable } from "../blocks/code/highlighting.ts";
import { updateContainer } from "../blocks/container/Container.ts";
import { updateBlockToolsFixedButton } from "../blocks/container/fixedButtons.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { EDITOR_EVENT } from "../interface/enums.ts";
import { createStyle, requestFullscreen } from "../utils/dom.ts";
import type { Editor } from "./Editor.ts";
import type { ThemeMode } from "./EditorOptions.ts";
import { finishDroppedComposition } from "./events/composition.ts";
import { updatePlaceholder } from "./placeholders.ts";
import { getCurrentCommandTarget } from "./registry.ts";
import { scrollToMiddleView } from "./scrolling.ts";
import { autoShowHideTemplates } from "./templates/selectTemplate.ts";
import { resumeUploads } from "./uploads/resumeUploads.ts";

const CURSOR_STYLE_ID = "editor-cursor";

/** Such as the link dialog, whose OK could do nothing any more. A reader may go on searching. */
function closeCommandPopover(editor: Editor): void {
  const current = getCurrentCommandTarget();
  if (current && editor.isInEditor(current.target) && !editor.findDialog.isMyPopover(current.srcPopover))
    current.srcPopover.hide(true);
}

export function setReadOnly(editor: Editor, readonly: boolean): void {
  const { rootElement } = editor;
  if (readonly) {
    // A panel, such as a formula's, writes down what is typed there when it closes.
    editor.closeAutoSuggest();
    // The browser drops what is being composed in a text that can't be edited any more.
    finishDroppedComposition(editor);
  }
  editor.readonly = readonly;
  // The host may know of a right that was given back. Without one the next edit is refused again.
  if (!readonly) editor.isWriteForbidden = false;
  if (!readonly && editor.loaded && editor.missedRemoteOps) editor.redrawDocument();
  if (!readonly) updatePlaceholder(editor);
  // A reader stays a reader when the switch is turned off.
  const inEffect = editor.isReadOnly();
  rootElement.classList.toggle("comment-readonly", !editor.isCommentable());
  updateContainer(editor);
  for (const embed of editor.rootContainer().querySelectorAll<HTMLElement>(`.${EDITOR_CLASS.EMBED_CONTAINER}`)) {
    embed.contentEditable = String(!inEffect);
  }
  rootElement.classList.toggle("readonly", inEffect);
  for (const block of new Set([editor.hoverBlock, editor.hoverComplexBlock, editor.focusedBlock])) {
    if (block?.isConnected) updateBlockToolsFixedButton(editor, block);
  }
  if (readonly) {
    editor.textToolbar.hide(true);
    editor.editableToolbar.hide(true);
    editor.blockMenuButton?.hide();
    editor.contextMenu.destroy();
    closeCommandPopover(editor);
    editor.getAgentSelector().clearSelection();
  }
  editor.scheduleCodeHighlightUpdate();
  autoShowHideTemplates(editor);
  resumeUploads(editor);
  editor.callbacks.onReadonlyChange?.(editor, readonly);
  for (const element of rootElement.querySelectorAll<HTMLElement>(".hide-when-readonly")) {
    element.style.opacity = inEffect ? "0" : "1";
  }
}

export function updateCodeHighlightForPerformance(editor: Editor): void {
  const root = editor.rootContainer();
  const affordable = isHighlightAffordable(editor);
  for (const block of root.querySelectorAll<HTMLElement>(".editor-block.code-block")) {
    notify(block, affordable ? "highlight" : "removeHighlight");
  }
}

/** The classes are the page's: the last editor to apply its mode decides for all. */
export function applyThemeMode(mode: ThemeMode): void {
  if (!["auto", "dark", "light"].includes(mode)) return;
  document.body.classList.toggle(EDITOR_CLASS.AUTO_DARK_MODE, mode === "auto");
  document.body.classList.toggle(EDITOR_CLASS.DARK_MODE, mode === "dark");
}

export function setThemeMode(editor: Editor, mode: ThemeMode = editor.themeMode): void {
  editor.themeMode = mode;
  applyThemeMode(mode);
  editor.events.emit(EDITOR_EVENT.THEME_MODE_CHANGE, editor);
}

export function isTypewriterMode(editor: Editor): boolean {
  return editor.rootContainer().classList.contains(EDITOR_CLASS.TYPEWRITER_MODE);
}

export function setTypewriterMode(editor: Editor, on: boolean): void {
  if (on && !isTypewriterMode(editor)) scrollToMiddleView(editor);
  editor.rootContainer().classList.toggle(EDITOR_CLASS.TYPEWRITER_MODE, on);
}

export function isFocusMode(editor: Editor): boolean {
  return editor.rootContainer().classList.contains(EDITOR_CLASS.FOCUS_MODE);
}

export function setFocusMode(editor: Editor, on: boolean): void {
  editor.rootContainer().classList.toggle(EDITOR_CLASS.FOCUS_MODE, on);
}

export function setBlockIconVisible(editor: Editor, on: boolean): void {
  editor.rootElement.classList.toggle("block-icon", on);
}

/** Read-only until the page leaves full screen. */
export async function fullscreen(editor: Editor): Promise<void> {
  if (editor.readonlyBeforeFullscreen !== null) return;
  editor.readonlyBeforeFullscreen = editor.readonly;
  setReadOnly(editor, true);
  try {
    await requestFullscreen(editor.rootElement);
  } finally {
    // A page that cannot go full screen sends no event, and need not throw.
    handleFullscreenChange(editor);
  }
}

export function handleFullscreenChange(editor: Editor): void {
  const before = editor.readonlyBeforeFullscreen;
  if (before === null || document.fullscreenElement) return;
  editor.readonlyBeforeFullscreen = null;
  setReadOnly(editor, before);
}

/** The mouse cursor of the whole page; null gives it back. */
export function setCursor(cursor: string | null): void {
  if (cursor === null) document.getElementById(CURSOR_STYLE_ID)?.remove();
  else createStyle(`body { cursor: ${cursor}; }`, CURSOR_STYLE_ID);
}
