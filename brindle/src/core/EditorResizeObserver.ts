/*
 * Shares one ResizeObserver among all editors and passes each size change to the callback
 * registered for its element. The map ties elements to editor ids, which serve both to skip hidden
 * editors and to clean up after one.
 */
import type { Editor } from "../editor/Editor.ts";

type ResizeCallback = (entry: ResizeObserverEntry) => void;

/**
 * An editor whose element is not on the page counts as hidden too.
 */
function isHidden(editorId: string): boolean {
  const rect = document.getElementById(editorId)?.getBoundingClientRect();
  return !rect || (rect.width === 0 && rect.height === 0);
}

/** Reports size changes a frame late, and not at all for an editor in a background tab, where everything measures 0. */
export class EditorResizeObserver {
  private readonly watched = new Map<Element, { callback: ResizeCallback; editorId: string }>();
  private readonly observer = new ResizeObserver((entries) => requestAnimationFrame(() => this.report(entries)));

  observe(editor: Editor, element: Element, callback: ResizeCallback): void {
    // An element has one callback; observing it again replaces the former one.
    this.unobserve(element);
    this.observer.observe(element);
    this.watched.set(element, { callback, editorId: editor.id });
  }

  unobserve(element: Element): void {
    this.observer.unobserve(element);
    this.watched.delete(element);
  }

  destroy(editor: Editor): void {
    for (const [element, { editorId }] of this.watched) {
      if (editorId === editor.id) this.unobserve(element);
    }
  }

  private report(entries: ResizeObserverEntry[]): void {
    const hiddenEditorIds = new Set<string>();
    for (const entry of entries) {
      // Looked up only now, so an element that was unobserved during the frame's delay is skipped.
      const watch = this.watched.get(entry.target);
      if (!watch || hiddenEditorIds.has(watch.editorId)) continue;
      if (isHidden(watch.editorId)) hiddenEditorIds.add(watch.editorId);
      else watch.callback(entry);
    }
  }
}

export const editorResizeObserver = new EditorResizeObserver();
