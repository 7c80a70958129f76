import type { Editor } from "../Editor.ts";

export interface Point {
  x: number;
  y: number;
}

/** The last press of a key or button, with its time in ms since 1970. */
export type StampedEvent = (MouseEvent | KeyboardEvent) & { timeValue?: number };

export function rememberEvent(editor: Editor, event: StampedEvent, position: Point): void {
  editor.lastEventDateTime = event.timeValue = Date.now();
  editor.lastEvent = event;
  editor.lastPosition = position;
}

export function pointOf(event: MouseEvent): Point {
  return { x: event.clientX, y: event.clientY };
}

/** A field inside a box or a block's tools does its own editing. */
export function isFormField(target: EventTarget | null): boolean {
  return target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;
}
