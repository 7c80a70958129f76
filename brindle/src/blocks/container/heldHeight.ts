// A key in a cell or a line of code would have the browser lay out the whole table or block again. While the typed
// block has a size of its own, the work stops there. The style sheets say where it may have one.
import type { Disposer } from "../../../../base/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { getBlockContent } from "../blockElement.ts";
import { getParentComplexBlock } from "../blockKinds.ts";

const HELD_CLASS = "editor-height-held";
const HEIGHT_PROPERTY = "--held-height";
const WIDTH_PROPERTY = "--held-width";
/** What changes the block without a key, somebody else's edit for one, gets its room after this at the latest. */
const HOLD_MS = 500;

let held: { block: HTMLElement; content: HTMLElement; contentHeight: number; stopTimer?: Disposer } | undefined;

/** Before the browser types a character into the block. */
export function holdHeight(editor: Editor, block: HTMLElement): void {
  if (held?.block !== block) releaseHeight();
  if (!held) {
    if (!getParentComplexBlock(block)) return;
    const content = getBlockContent(block);
    held = { block, content, contentHeight: content.offsetHeight };
    const { width, height } = getComputedStyle(block);
    block.style.setProperty(HEIGHT_PROPERTY, height);
    // The browser names it rounded. A word that just fits would break.
    block.style.setProperty(WIDTH_PROPERTY, `calc(${width} + 0.002px)`);
    block.classList.add(HELD_CLASS);
  }
  held.stopTimer?.();
  held.stopTimer = editor.later(releaseHeight, HOLD_MS);
}

/** After the character, which may have begun a new line. */
export function checkHeldHeight(): void {
  if (held && held.content.offsetHeight !== held.contentHeight) releaseHeight();
}

export function releaseHeight(): void {
  if (!held) return;
  const { block, stopTimer } = held;
  held = undefined;
  stopTimer?.();
  block.classList.remove(HELD_CLASS);
  block.style.removeProperty(HEIGHT_PROPERTY);
  block.style.removeProperty(WIDTH_PROPERTY);
  if (!block.getAttribute("style")) block.removeAttribute("style");
}
