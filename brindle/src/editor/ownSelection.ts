// The browser reports a moved selection later, on a busy machine much later. What the editor shows for a selection of
// its own making therefore lasts while the selection is that one, whenever the report comes.
import { flushSelectionRepair } from "../blocks/container/fixSelection.ts";
import { getSelection } from "../blocks/selection/readSelection.ts";
import type { Editor } from "./Editor.ts";

export type OwnSelection = Pick<Selection, "anchorNode" | "anchorOffset" | "focusNode" | "focusOffset">;

function readSelection(): OwnSelection {
  const { anchorNode, anchorOffset, focusNode, focusOffset } = getSelection();
  return { anchorNode, anchorOffset, focusNode, focusOffset };
}

/** Repairs the selection first, or the repair would count as a move. */
export function takeOwnSelection(editor: Editor): OwnSelection {
  editor.fixSelection();
  flushSelectionRepair();
  return readSelection();
}

/** For work that draws the selected text anew: in other nodes, or further on in its line, it is still the same one. */
export function keepingOwnSelections(editor: Editor, work: () => void): void {
  const kept = [editor.contextMenuSelection, editor.entireBlockSelection].filter(isStillSelected);
  work();
  for (const own of kept) if (own) Object.assign(own, readSelection());
}

export function isStillSelected(own: OwnSelection | null): boolean {
  if (!own) return false;
  const now = getSelection();
  return (
    now.anchorNode === own.anchorNode &&
    now.anchorOffset === own.anchorOffset &&
    now.focusNode === own.focusNode &&
    now.focusOffset === own.focusOffset
  );
}
