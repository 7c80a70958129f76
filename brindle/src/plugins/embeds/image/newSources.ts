import type { Editor } from "../../../editor/Editor.ts";

const shownSources = new WeakMap<Editor, Set<string>>();
const newImages = new WeakSet<HTMLImageElement>();

/** To be called for each picture that is drawn. */
export function noteSource(editor: Editor, image: HTMLImageElement, source: string): void {
  const shown = shownSources.get(editor) ?? new Set();
  shownSources.set(editor, shown);
  if (shown.has(source)) return;
  shown.add(source);
  newImages.add(image);
  // An insertion follows its drawing at once. Later, the picture may be moved.
  queueMicrotask(() => newImages.delete(image));
}

/** Whether the picture has just come into the note: a moved, doubled or restored one may be anybody's. */
export function isNewSource(image: HTMLImageElement): boolean {
  return newImages.has(image);
}
