import type { MouseEvent } from "react";

/** For `onMouseDown`: the press leaves the focus and the selection where they are. */
export function keepFocus(event: MouseEvent): void {
  event.preventDefault();
}
