import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import type { BoxClass } from "../box/BoxClass.ts";
import type { RemoteCaretEnd } from "./RemoteCaretPos.ts";

export const FAKE_CARET_CLASS = "fake-caret";

/** Marks the place of another user's caret in a text. It is invisible and counts for nothing; the bar is drawn at it. */
export const fakeCaretBox: BoxClass = {
  createNode(_editor, data) {
    const caret = data as unknown as RemoteCaretEnd;
    return {
      classes: [EDITOR_CLASS.IGNORE, FAKE_CARET_CLASS],
      attributes: {
        "data-user-id": caret.userId,
        "data-user-name": caret.displayName,
        "data-caret-type": caret.caretType,
        "data-caret-color": caret.color,
        "data-caret-selection-color": caret.selectionColor,
        style: `--caret-color: ${caret.color};`,
      },
    };
  },
};
