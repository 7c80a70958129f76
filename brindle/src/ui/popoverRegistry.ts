// Ties each open popup to its anchor and to its editor, so that it closes when either goes away.
import type { Disposer } from "../../../base/index.ts";
import type { Editor } from "../editor/Editor.ts";
import { OBSERVE_ELEMENT_REMOVE_KEY } from "../editor/elementsRemoveListener.ts";
import type { Popup } from "./positioning.ts";

interface Registered {
  hide(force?: boolean): void;
}

const objects = new Map<string, Registered>();
const closersByEditor = new WeakMap<Editor, Set<() => void>>();
const lastKey = { timeMs: 0, count: 0 };

export function addPopoverObj(object: Registered): string {
  const timeMs = Date.now();
  lastKey.count = timeMs === lastKey.timeMs ? lastKey.count + 1 : 1;
  lastKey.timeMs = timeMs;
  const key = `${object.constructor.name}-${timeMs}-${lastKey.count}`;
  objects.set(key, object);
  return key;
}

export function removePopoverObj(key: string): void {
  objects.delete(key);
}

export function getPopoverObj(key: string): Registered | undefined {
  return objects.get(key);
}

function getKey(anchor: Element): string {
  return anchor.getAttribute(OBSERVE_ELEMENT_REMOVE_KEY) ?? "";
}

/** Registers the object in place of whatever the anchor had, and answers its key. */
export function registerAtAnchor(anchor: Element, object: Registered): string {
  removePopoverObj(getKey(anchor));
  const key = addPopoverObj(object);
  anchor.setAttribute(OBSERVE_ELEMENT_REMOVE_KEY, key);
  return key;
}

export function unregisterFromAnchor(anchor: Element | null | undefined, key: string): void {
  removePopoverObj(key);
  if (anchor && getKey(anchor) === key) anchor.removeAttribute(OBSERVE_ELEMENT_REMOVE_KEY);
}

export function handleElementRemoveEvents(element: Element): void {
  getPopoverObj(getKey(element))?.hide(true);
}

function getEditorMark(editor: Editor): string {
  return `popover_in_${(editor.parentEditor ?? editor).id}`;
}

export function markPopoverForEditor(popup: Popup, editor: Editor): void {
  popup.popper.classList.add(getEditorMark(editor));
}

export function isInEditorPopover(element: Element, editor: Editor): boolean {
  return element.closest(`.${CSS.escape(getEditorMark(editor))}`) !== null;
}

/** For popups that the editor has no field for, such as a host's dialog. */
export function closeWithEditor(editor: Editor, close: () => void): Disposer {
  const closers = closersByEditor.get(editor) ?? new Set();
  closersByEditor.set(editor, closers.add(close));
  return () => closers.delete(close);
}

export function closeEditorPopups(editor: Editor): void {
  for (const close of closersByEditor.get(editor) ?? []) close();
}
