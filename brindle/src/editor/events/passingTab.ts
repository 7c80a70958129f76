// Tab indents, so a note would hold on to everybody who only passes it on the way to the buttons behind it.
import { commandKeyOf } from "../../../../base/index.ts";
import { isDeletingKey, isEditingKey } from "../../blocks/keyboard/blockKeys.ts";
import { isModifierKey, isNavigationKey, isShortcutEvent } from "../../blocks/keyboard/keyboardTypes.ts";
import { collapseToEnd } from "../../blocks/selection/readSelection.ts";
import type { Editor } from "../Editor.ts";

/** A Tab is being pressed somewhere on the page, so whatever gets the focus now gets it from there. */
let isTabMoving = false;

/** Has to hear the key before anything on the page does. */
export function noticeTab(event: Event): void {
  if (!(event instanceof KeyboardEvent) || event.key !== "Tab") return;
  isTabMoving = true;
  // The browser moves the focus right after the listeners, before any timer.
  setTimeout(() => (isTabMoving = false));
}

export function handleFocusIn(editor: Editor, { target, relatedTarget }: FocusEvent): void {
  const root = editor.rootContainer();
  if (relatedTarget instanceof Node && root.contains(relatedTarget)) return;
  editor.isPassedByTab = isTabMoving;
  if (target !== root || !isTabMoving || !editor.lastSelectionState || editor.getAgentSelector().isSelected()) return;
  // When a field has had the page's selection meanwhile, Tab brings the caret to the start.
  if (editor.restoreSelectionState(editor.lastSelectionState)) editor.fixSelection({ autoScroll: true });
}

/** @returns whether the browser shall take the key to the next control. Any other key means to stay in the note. */
export function passesOn(editor: Editor, event: KeyboardEvent): boolean {
  const isCommand = isShortcutEvent(event) && !event.getModifierState("AltGraph");
  if (event.key === "Tab" && !isCommand) return editor.isPassedByTab;
  if (isModifierKey(event.key)) return false;
  // The selection waits for the controls behind the note. Who comes back to write may have forgotten that it is all of it.
  const isForgotten = editor.isPassedByTab && isEditingKey(event);
  // What was commented on is in view: it isn't to be written over, but may well be deleted.
  const isDone = editor.isBackFromComment && isEditingKey(event) && !isDeletingKey(event);
  if (!isCommand && (isForgotten || isDone)) collapseToEnd();
  editor.isPassedByTab = false;
  // A command, such as the one that leads into the note, leaves those words selected, unless it selects others. So does
  // another Escape.
  const isKept = isCommand || event.key === "Escape";
  if (!isKept || isNavigationKey(event.key) || commandKeyOf(event) === "a") editor.isBackFromComment = false;
  return false;
}
