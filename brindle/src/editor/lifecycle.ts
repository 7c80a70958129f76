import { addAssertionFailureListener, removeAssertionFailureListener } from "../../../commons/index.ts";
import { destroyContainer } from "../blocks/container/Container.ts";
import { cancelSelectionRepair } from "../blocks/container/fixSelection.ts";
import { editorResizeObserver } from "../core/EditorResizeObserver.ts";
import { editorScrollTopObserver } from "../core/EditorScrollTopObserver.ts";
import { EDITOR_EVENT } from "../interface/enums.ts";
import { closeEditorPopups, handleElementRemoveEvents } from "../ui/popoverRegistry.ts";
import type { Editor } from "./Editor.ts";
import { createElementRemoveListener, destroyElementRemoveListener } from "./elementsRemoveListener.ts";
import { listenToPage } from "./events/listenToPage.ts";
import { followTime } from "./followTime.ts";
import { writePlaceholders } from "./placeholders.ts";
import { editors, getCurrentCommandTarget, registerCurrentCommandTarget, removeEditor, setEditor } from "./registry.ts";
import { createOtClient } from "./remote/connection.ts";
import { holdView } from "./scrolling.ts";
import { autoShowHideTemplates } from "./templates/selectTemplate.ts";

/** Makes a new editor known to the page and lets it listen. It has no document yet. */
export function attach(editor: Editor): void {
  setEditor(editor.editorElement, editor);
  console.log(`create editor: ${editors.size}`);

  listenToAssertionFailures(editor);
  editor.textToolbar.on("show", () => {
    if (editor.textToolbar.isVisibleForTextBlock()) editor.blockMenuButton?.hide();
    editor.editableToolbar.hide();
  });
  editor.events.on(EDITOR_EVENT.ELEMENT_REMOVE, handleElementRemoveEvents);
  editor.events.on(EDITOR_EVENT.RESIZE, () => autoShowHideTemplates(editor, { reset: true }));
  writePlaceholders(editor);
  listenToPage(editor);
  followTime(editor);
  editorResizeObserver.observe(editor, editor.rootContainer(), (entry) =>
    editor.events.emit(EDITOR_EVENT.RESIZE, entry),
  );
  if (editor.isChildEditor()) return;
  editorScrollTopObserver.init(editor);
  holdView(editor);
}

export function watchRemovedElements(editor: Editor): void {
  if (!editor.isValid()) return;
  console.log("document loaded");
  if (editor.isChildEditor()) return;
  const observer = createElementRemoveListener(editor.rootElement, editor.events);
  editor.own(() => destroyElementRemoveListener(observer));
}

function listenToAssertionFailures(editor: Editor): void {
  const report = (message: string) => {
    editor.callbacks.onError?.(editor, message);
    if (!editor.options.debug) console.error(`fault error: ${JSON.stringify(message)}`);
    else if (editor.undoState.hasGroup())
      console.error(`Fault error occurred in undo group, ${JSON.stringify(message)}`);
  };
  addAssertionFailureListener(report);
  editor.own(() => removeAssertionFailureListener(report));
}

/** Removes all blocks, and forgets whatever pointed at one. */
export function clearPage(editor: Editor): void {
  if (!editor.isChildEditor()) editorScrollTopObserver.destroy(editor);
  editor.focusedBlock = editor.hoverBlock = editor.hoverComplexBlock = editor.entireSelectedBlock = null;
  editor.hoverImage = editor.lastSelectionDetail = editor.compositionLockData = null;
  editor.compositionData.block = editor.compositionData.complexBlock = null;
  editor.compositing = false;
  editor.rootContainer().replaceChildren();
  editor.boxDataMap.clear();
}

/** Closes all popups. They can open again. */
export function clearEditorPlugin(editor: Editor): void {
  editor.editableToolbar.hide();
  for (const widget of [editor.autoSuggest, editor.tooltip]) {
    if (widget?.destroy) widget.destroy();
    else widget?.hide();
  }
  editor.textToolbar.hide(true);
  editor.contextMenu.destroy();
  editor.findDialog.destroy();
  editor.blockMenuButton?.destroy();
  editor.blockCommentButton?.hide();
  closeEditorPopups(editor);
}

/** Closes the document and empties the page. `logout` also ends the session with the editing service. */
export function resetContent(editor: Editor, logout: boolean): void {
  editor.otClient.close(logout && !editor.options.disableLogout);
  editor.otClient = createOtClient(editor);
  editor.presence.reset();
  editor.doc = editor.currentLoad = null;
  editor.loaded = editor.isWriteForbidden = false;
  clearEditorPlugin(editor);
  clearPage(editor);
  editor.undoState.reset();
  editor.unlockedBlocksByPassword.clear();
}

export function destroy(editor: Editor): void {
  if (editor.resources.disposed) return;
  editor.editableToolbar.destroy();
  if (editor.loaded && editor.isCommentable()) editor.commentsContainer?.closeEmptyEditors();
  editor.onChange.flush();
  // The command target would keep the editor's elements, and through them the editor, for the life of the page.
  if (editor.rootElement.contains(getCurrentCommandTarget()?.target ?? null)) registerCurrentCommandTarget(null);
  editor.resetContent(!editor.isChildEditor() && (!editor.isLocal() || Boolean(editor.options.localNeedAuth)));
  editor.textToolbar.destroy();
  editor.floatMenu.destroy();
  editor.headingScroll?.destroy();
  editor.commentsContainer?.destroy();
  editor.getAgentSelector().destroy();
  editor.resources.dispose();
  cancelSelectionRepair(editor);
  editorResizeObserver.destroy(editor);
  editor.events.removeAllListeners();
  editor.options.callbacks = undefined;
  destroyContainer(editor.rootContainer());
  removeEditor(editor);
  console.log(`destroy editor: ${editors.size}`);
}
