import type { Editor } from "../editor/Editor.ts";
import { getScrollContainer } from "../utils/dom.ts";

type IntersectionCallback = (entry: IntersectionObserverEntry) => void;

/** Reports when an element comes near the visible part of an editor, and when it leaves. */
export class EditorScrollTopObserver {
  /** An element stays with the observer that was current when it came. */
  private readonly watched = new Map<Element, { callback: IntersectionCallback; observer?: IntersectionObserver }>();
  private current?: IntersectionObserver;

  /** From now on, new elements are measured against this editor's scroll container. */
  init(editor: Editor): void {
    const scroller = getScrollContainer(editor.rootContainer());
    const report = (entries: IntersectionObserverEntry[]) => {
      for (const entry of entries) this.watched.get(entry.target)?.callback(entry);
    };
    const root = scroller === document.documentElement ? null : scroller;
    this.current = new IntersectionObserver(report, { root, rootMargin: "20px", threshold: 0 });
  }

  observe(element: Element, callback: IntersectionCallback): void {
    this.unobserve(element);
    this.current?.observe(element);
    this.watched.set(element, { callback, observer: this.current });
  }

  unobserve(element: Element): void {
    this.watched.get(element)?.observer?.unobserve(element);
    this.watched.delete(element);
  }

  /** Call while the blocks are still on the page. */
  destroy(editor: Editor): void {
    const root = (editor.parentEditor ?? editor).rootContainer();
    for (const element of this.watched.keys()) {
      if (root.contains(element)) this.unobserve(element);
    }
  }
}

export const editorScrollTopObserver = new EditorScrollTopObserver();
