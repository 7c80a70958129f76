/** What the types share that are edited in a panel of their own, which the suggestion list shows as its only row. */
import type { Editor } from "../../editor/Editor.ts";
import { listenToKeys } from "../../ui/dialog/dialogKeys.ts";
import { createElement } from "../../utils/dom.ts";
import { cancelEvent } from "../keyboard/cancelEvent.ts";
import { isEscape } from "../keyboard/keyboardTypes.ts";
import type { BoxClass } from "./BoxClass.ts";

export const panelHooks = {
  customSuggest: true,
  insertDefaultThenEdit: true,
  getItems: async () => [{ id: "custom-suggest-id", text: "", iconUrl: "" }],
} satisfies Partial<BoxClass>;

/**
 * The panel takes the focus. Escape closes it and gives the keys back to the note, and so does a key that is for the note,
 * which is then typed there.
 */
export function createPanel(
  editor: Editor,
  className: string,
  isForNote = (_event: KeyboardEvent): boolean => false,
): HTMLElement {
  const panel = createElement("div", [className]);
  const selection = editor.saveSelectionState();
  panel.tabIndex = -1;
  panel.addEventListener("click", (event) => event.stopPropagation());
  listenToKeys(panel, (event) => {
    if (isEscape(event)) cancelEvent(event);
    else if (!isForNote(event)) return;
    editor.closeAutoSuggest();
    editor.rootContainer().focus({ preventScroll: true });
    editor.restoreSelectionState(selection);
  });
  return panel;
}
