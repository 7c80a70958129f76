// On a phone an encrypted-text block has no handle to size it by: it grows with its text, and the note follows.
import { clamp } from "es-toolkit";
import type { Editor } from "../../../brindle/index.ts";
import { add } from "./elements.ts";
import { ENCRYPT_TEXT_MOBILE_INIT_HEIGHT, ENCRYPT_TEXT_MOBILE_MAX_HEIGHT } from "./EncryptTextData.ts";

export const MOBILE_PANE_CLASS = "encrypte-text-mobile-edit-textarea";

const BORDERS_PX = 2;
/** A point that comes nearer than the first to the bottom of the note's area is brought up to the second. */
const NEAR_BOTTOM_PX = 90;
const ABOVE_BOTTOM_PX = 115;

/**
 * Lays `text` out in an unseen mirror as wide as `pane`, since a text area tells neither how little room it needs nor
 * where its caret is. `height` is the block's; `caretBottom` is in the window's pixels, with the text not scrolled.
 */
export function measureText(pane: HTMLElement, text: string, caret = text.length) {
  const classes = "editor-encrypt-text-plaintext embed-encrypt-text-edit-textarea textarea-mirror";
  const mirror = add(pane, "div", classes, text.slice(0, caret));
  // Empty elements have no box, and a last empty line no height.
  const mark = add(mirror, "span", "", "\u2060");
  mirror.append(text.slice(caret), "\u2060");
  const height = clamp(
    mirror.offsetHeight + BORDERS_PX,
    ENCRYPT_TEXT_MOBILE_INIT_HEIGHT,
    ENCRYPT_TEXT_MOBILE_MAX_HEIGHT,
  );
  const caretBottom = mark.getBoundingClientRect().bottom;
  mirror.remove();
  return { height, caretBottom };
}

/** `y` is in the window's pixels. */
export function keepPointInView(editor: Editor, y: number): void {
  const { animatedScrollTo, getScrollContainer } = window.Brindle.domUtils;
  const scroller = getScrollContainer(editor.rootContainer());
  // The keyboard covers the page without making it lower.
  const seenBottom = visualViewport ? visualViewport.offsetTop + visualViewport.height : innerHeight;
  const bottom =
    scroller === document.documentElement ? seenBottom : Math.min(scroller.getBoundingClientRect().bottom, seenBottom);
  if (y > bottom - NEAR_BOTTOM_PX) void animatedScrollTo(scroller, scroller.scrollTop + y - (bottom - ABOVE_BOTTOM_PX));
}
