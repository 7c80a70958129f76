import { focusToNote } from "../../store/tabs/noteCommands.ts";
import { getAppStore } from "../../store/useAppStore.ts";

/** The left pane (1), the list (2) or the note (3). */
export type Pane = 1 | 2 | 3;

const focusTargets = { 1: ".focus-left-pane .tree-item-selected", 2: ".focus-note-list" };

/** Moves the keyboard focus to the left pane's selected item, the middle pane's list or the active note. */
export function focusToPane(pane: Pane): void {
  const note = getAppStore().tabs.activeNote;
  if (pane !== 3) document.querySelector<HTMLElement>(focusTargets[pane])?.focus();
  else if (note) void focusToNote(note.docGuid);
}
