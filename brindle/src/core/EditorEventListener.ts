import { Emitter } from "../../../base/index.ts";
import type { Editor } from "../editor/Editor.ts";

export const COMMENTS_RESIZE_EVENT = "comments-resize-width";

/** Gathers everything that changes the width of editors into one stream, with one window listener for the page. */
export class EditorEventListener extends Emitter<{ resize: [Event]; [COMMENTS_RESIZE_EVENT]: [Event] }> {
  private readonly handleResize = (event: Event) => this.emit("resize", event);
  private readonly handleCommentsResize = (event: Event) => this.emit(COMMENTS_RESIZE_EVENT, event);

  bind(editor: Editor): void {
    window.addEventListener("resize", this.handleResize);
    editor.rootContainer().addEventListener(COMMENTS_RESIZE_EVENT, this.handleCommentsResize);
  }

  /** Stops the window's events for all editors, so an editor that merely goes away does not call it. */
  unbind(editor: Editor): void {
    window.removeEventListener("resize", this.handleResize);
    editor.rootContainer().removeEventListener(COMMENTS_RESIZE_EVENT, this.handleCommentsResize);
  }

  destroy(editor: Editor): void {
    this.unbind(editor);
  }
}

export const editorEventListener = new EditorEventListener();
