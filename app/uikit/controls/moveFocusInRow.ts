import type { KeyboardEvent } from "react";

/** For `onKeyDown` of a row of tabs or menu entries: the left and the right key move the focus along it. */
export function moveFocusInRow({ key, target, currentTarget }: KeyboardEvent): void {
  if (!(target instanceof HTMLElement) || target.parentElement !== currentTarget) return;
  const neighbour = { ArrowLeft: target.previousElementSibling, ArrowRight: target.nextElementSibling }[key];
  if (neighbour instanceof HTMLElement) neighbour.focus();
}
