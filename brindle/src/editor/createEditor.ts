import type { EditorAuth } from "../interface/EditorAuth.ts";
import { Editor } from "./Editor.ts";
import type { EditorOptions } from "./EditorOptions.ts";

/** The document loads afterwards: wait for `onLoad` or `onError`. */
export function createEditor(element: HTMLElement, options: EditorOptions, auth: EditorAuth): Editor {
  return new Editor(element, options, auth);
}

/** Settles with the first `onLoad` or `onError`. It wraps these two in the caller's own record of callbacks. */
export function createEditorPromise(element: HTMLElement, options: EditorOptions, auth: EditorAuth): Promise<Editor> {
  return new Promise((resolve, reject) => {
    const callbacks = (options.callbacks ??= {});
    const { onLoad, onError } = callbacks;
    callbacks.onLoad = (editor, data) => {
      onLoad?.(editor, data);
      resolve(editor);
    };
    callbacks.onError = (editor, error) => {
      onError?.(editor, error);
      // The load goes on after a repair, and a caller who gave up on it would leave a live editor behind.
      if (typeof error === "string" || error.code !== "DocumentRepaired") reject(error);
    };
    createEditor(element, options, auth);
  });
}
