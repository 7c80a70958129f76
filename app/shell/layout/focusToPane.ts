import { focusToNote } from "../../store/tabs/noteCommands.ts";
import { getAppStore } from "../../store/useAppStore.ts";

const focusTargets = { 1: ".focus-left-pane .tree-item-selected", 2: ".focus-note-list" };

/** Moves the keyboard focus to the left pane's selected item (1), the middle pane's list (2) or the active note (3). */
export function focusToPane(pane: 1 | 2 | 3): void {
  const note = getAppStore().tabs.activeNote;
  if (pane !== 3) document.querySelector<HTMLElement>(focusTargets[pane])?.focus();
  else if (note) void focusToNote(note.docGuid);
}
