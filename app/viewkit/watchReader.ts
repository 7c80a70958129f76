/**
 * Gives a function that tells whether a reader is still at the place where they are now. Once it is out of sight they have
 * read on, unless nobody has scrolled: a panel that opens or closes gives the lines another width, and so moves them.
 */
export function watchReader(note: Element | null, isPlaceOnShow: () => boolean): () => boolean {
  const scroller = note?.closest(".note-scroller");
  const top = isPlaceOnShow() ? scroller?.scrollTop : undefined;
  return () => {
    if (isPlaceOnShow()) return true;
    if (!scroller || top === undefined) return false;
    // A note that has become shorter moves up by itself.
    const lowest = scroller.scrollHeight - scroller.clientHeight;
    return Math.abs(scroller.scrollTop - Math.min(top, lowest)) <= 1;
  };
}
