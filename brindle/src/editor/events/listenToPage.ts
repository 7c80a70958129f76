import type { Editor } from "../Editor.ts";
import { saveLeftSelection } from "../selection.ts";
import { handleFullscreenChange, setThemeMode } from "../viewModes.ts";
import { nameTextField } from "../../blocks/container/Container.ts";
import { followCaret } from "../../blocks/container/navigation.ts";
import { editorEventListener } from "../../core/EditorEventListener.ts";
import { listen as listenTo } from "../../ui/listen.ts";
import { isSafari } from "../../utils/browser.ts";
import { handleCopy, handleCut, handlePaste } from "./clipboard.ts";
import {
  finishDroppedComposition,
  handleCompositionEnd,
  handleCompositionStart,
  handleCompositionUpdate,
} from "./composition.ts";
import { handleMouseMove } from "./hover.ts";
import { handleBeforeInput, handleKeydown } from "./keys.ts";
import { listenToDocument } from "./listenToDocument.ts";
import * as mouse from "./mouse.ts";
import { handleFocusIn, noticeTab } from "./passingTab.ts";
import { handleSelectionChanged } from "./selectionChange.ts";

/** All listeners end with the editor. */
export function listenToPage(editor: Editor): void {
  function listen<Name extends keyof DocumentEventMap>(
    target: EventTarget,
    name: Name,
    handler: (editor: Editor, event: DocumentEventMap[Name]) => void,
    options?: AddEventListenerOptions,
  ): void {
    const listener = (event: Event) => handler(editor, event as DocumentEventMap[Name]);
    target.addEventListener(name, listener, options);
    editor.own(() => target.removeEventListener(name, listener));
  }

  const root = editor.rootContainer();
  listen(root, "compositionstart", handleCompositionStart);
  listen(root, "compositionupdate", handleCompositionUpdate);
  listen(root, "compositionend", handleCompositionEnd);
  listen(root, "focus", () => nameTextField(editor, root));
  listen(root, "focusin", handleFocusIn);
  listen(root, "focusin", mouse.handlePlayerPressed);
  listen(root, "keydown", handleKeydown);
  listen(root, "beforeinput", handleBeforeInput, { capture: true });
  listen(root, "mousedown", mouse.handleMouseDown);
  listen(root, "selectstart", mouse.handleSelectStart);
  listen(root, "click", mouse.handleClick);
  listen(root, "dragstart", mouse.handleDragStart);
  listen(root, "dragenter", mouse.handleDragEnter);
  listen(root, "dragover", mouse.handleDragOver);
  listen(root, "drop", mouse.handleDrop);
  listen(root, "blur", saveLeftSelection);
  listen(root, "blur", (_, event) => editor.callbacks.onBlur?.(editor, event));

  // Before the note leaves its last steps for the next page.
  editor.own(listenTo(window, "pagehide", () => finishDroppedComposition(editor), { capture: true }));
  editor.own(listenToDocument("keydown", noticeTab));
  editor.own(listenToDocument("selectionchange", () => followCaret(root)));
  editor.own(listenToDocument("selectionchange", () => handleSelectionChanged(editor)));
  editor.own(listenToDocument("mousemove", (event) => handleMouseMove(editor, event as MouseEvent)));
  listen(document, "mouseup", mouse.handleMouseUp);
  listen(document, "contextmenu", mouse.handleContextMenu);
  listen(document, "copy", handleCopy);
  listen(document, "cut", handleCut);
  listen(document, "paste", handlePaste);
  listen(document, "fullscreenchange", handleFullscreenChange);
  if (!editor.isChildEditor() && !isSafari()) {
    listen(document, "wheel", mouse.handleWheel, { passive: true });
    listen(document, "mousedown", mouse.handleScrollbar);
  }

  listen(editor.mediaQueryList, "change", () => {
    if (editor.themeMode === "auto") setThemeMode(editor);
  });
  editorEventListener.bind(editor);
}
