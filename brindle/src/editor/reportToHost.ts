import { toError } from "../interface/errors.ts";
import type { Editor } from "./Editor.ts";

const reported = new WeakSet<Error>();

/** Tells the host of a failure: once, however many callers it passes on its way up. */
export function reportToHost<Failure>(editor: Editor, thrown: Failure): Failure {
  const error = toError(thrown);
  if (!reported.has(error)) {
    reported.add(error);
    if (editor.callbacks.onError) editor.callbacks.onError(editor, error);
    else console.error(error);
  }
  return thrown;
}
