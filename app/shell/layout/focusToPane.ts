const focusTargets = { 1: ".focus-left-pane .tree-item-selected", 2: ".focus-note-list" };

/** Moves the keyboard focus to the selected item of the left pane (1) or to the list of the middle pane (2). */
export function focusToPane(pane: 1 | 2): void {
  document.querySelector<HTMLElement>(focusTargets[pane])?.focus();
}
