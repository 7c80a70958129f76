const HIGHLIGHT_MS = 3000;
const FADE_MS = 1000;

/** Scrolls a block of an editor into the middle of the view and flashes it. */
export function gotoAndHighlightBlock(block: HTMLElement): void {
  let shown: HTMLElement;
  try {
    shown = window.Brindle.getEditor(block).animateScrollToBlock(block);
  } catch {
    // The block belongs to no editor any more, so there is nothing to show.
    return;
  }
  shown.classList.add("highlight");
  setTimeout(() => shown.classList.replace("highlight", "removing-highlight"), HIGHLIGHT_MS);
  setTimeout(() => shown.classList.remove("removing-highlight"), HIGHLIGHT_MS + FADE_MS);
}
