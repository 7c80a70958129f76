import { type RefObject, useEffect } from "react";

interface ResizeObserverOptions {
  element: RefObject<Element | null>;
  callback: ResizeObserverCallback;
}

/** Calls back whenever the element's size changes. A new callback starts a new observer, so keep it stable. */
export function useResizeObserver({ element, callback }: ResizeObserverOptions): void {
  useEffect(() => {
    const observer = new ResizeObserver(callback);
    if (element.current) observer.observe(element.current);
    return () => observer.disconnect();
  }, [element, callback]);
}
