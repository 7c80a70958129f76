// The view that scrolls the page together with its title: how tall its frame is, what is on show, and what stays there.
import { caretAt, getCaretBottom, getRange, LINE_PX } from "./pageDom.ts";
import { getShownRoot } from "./readingView.ts";
import { findPlace, followText, followWords, readPlace } from "./textPlaces.ts";

const getScroller = () => frameElement?.closest(".note-scroller");

let fittedHeight = -1;
/** The first line on show, or picture, and how far below the view's edge this share of its height is. */
let readLine: { place: Range; share: number; below: number } | undefined;
/** Where the view was scrolled to for that line, which a short page may not let it reach. */
let settledTop: number | undefined;
/** The line of the text that is hidden behind what is rendered from it, until one reads on there. */
let hiddenLine: typeof readLine;

export function installView(): void {
  let width = innerWidth;
  // A wider or narrower view, and pictures that load late, move the lines.
  const handleSize = () => {
    if (innerWidth === width && isAtNewPicture()) rememberLine();
    width = innerWidth;
    stayAtLine();
  };
  new ResizeObserver(handleSize).observe(document.documentElement);
  const scroller = getScroller();
  // Firefox tells of it first, also when the note comes back in another width from behind another tab.
  const handleScroll = () => (innerWidth === width ? followReader() : handleSize());
  scroller?.addEventListener("scroll", handleScroll, { passive: true });
  addEventListener("pagehide", () => scroller?.removeEventListener("scroll", handleScroll));
}

/** Makes the frame as tall as the page, so that the view scrolls it together with the title. */
export function fitFrame(): void {
  const measure = () => Math.ceil(document.documentElement.getBoundingClientRect().height);
  const height = measure();
  // A hidden tab has no size.
  if (!frameElement || height === fittedHeight || innerWidth === 0) return;
  (frameElement as HTMLElement).style.height = `${height}px`;
  // Content that is sized by the window has just grown with it, and must not make it grow again.
  fittedHeight = measure();
  document.documentElement.scrollTop = 0;
}

/** The part of the page that its view is scrolled to, in pixels of the page. */
export function getPartOnShow(): { top: number; bottom: number } {
  const view = getScroller()?.getBoundingClientRect();
  const pageTop = frameElement?.getBoundingClientRect().top ?? 0;
  return { top: (view?.top ?? 0) - pageTop, bottom: (view?.bottom ?? innerHeight) - pageTop };
}

/** Scrolls the view to what was found or changed, unless it is on show. Its line may be longer than the window. */
export function showPlace(range: Range | undefined): void {
  const { top, bottom } = getPartOnShow();
  const lowest = getCaretBottom(range);
  const highest = lowest - (range?.getBoundingClientRect().height || LINE_PX);
  if (highest > bottom - LINE_PX || lowest < top + LINE_PX) getScroller()?.scrollBy(0, highest - (top + bottom) / 2);
  // The page may get another height before the browser tells of the scrolling.
  rememberLine();
}

/** The first words that reach below this height, in pixels of the page. A picture or a margin has no place to write. */
export function findTextBelow(clientY: number): Range | undefined {
  const root = getShownRoot();
  const placeAt = (clientX: number) => caretAt({ clientX, clientY }, root);
  const nodeAt = (clientX: number): Node => {
    const { startContainer = root, startOffset = 0 } = placeAt(clientX) ?? {};
    const [before, after] = [startContainer.childNodes[startOffset - 1], startContainer.childNodes[startOffset]];
    // Browsers find a place on either side of a picture.
    return before?.hasChildNodes() === false ? before : (after ?? startContainer);
  };
  // Measuring a long note, or a long table, from its start on would hold up who scrolls. Words may also stand in another
  // column, beside a picture or an empty line, and what follows those isn't what one reads.
  const margin = nodeAt(1);
  let start = margin;
  for (let clientX = LINE_PX; start.hasChildNodes() && clientX < innerWidth; clientX += LINE_PX)
    start = nodeAt(clientX);
  const texts = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  texts.currentNode = start.hasChildNodes() ? margin : start;
  do {
    if (!(texts.currentNode instanceof Text)) continue;
    const range = new Range();
    range.selectNodeContents(texts.currentNode);
    const { left, top, bottom, height } = range.getBoundingClientRect();
    if (height === 0 || bottom <= clientY) continue;
    range.collapse(true);
    // A long paragraph may begin far above.
    return top < clientY ? placeAt(left + 1) : range;
  } while (texts.nextNode());
  return undefined;
}

/** Leads the caret on by one view. The browser would take the height of the frame, which is the whole note's. */
export function turnPage(direction: 1 | -1, alter: "collapse" | "extend"): void {
  const { focusNode, focusOffset } = getSelection() ?? {};
  if (!focusNode) return;
  const caret = new Range();
  caret.setStart(focusNode, focusOffset ?? 0);
  const { top, bottom } = getPartOnShow();
  const way = direction * (bottom - top - 2 * LINE_PX);
  // Who has read on, or sees only a tall picture, writes on there.
  const from = Math.min(Math.max(getCaretBottom(caret), top + LINE_PX), bottom) || top + LINE_PX;
  // Before a table, or in an empty line, the caret tells no column.
  const line = caret.getClientRects().length > 0 ? caret : findTextBelow(from - LINE_PX / 2);
  const clientX = line?.getBoundingClientRect().left ?? 0;
  let clientY = Math.min(Math.max(from - LINE_PX / 2 + way, 1), innerHeight - 1);
  let place = caretAt({ clientX, clientY });
  // Where no line is, as below a mail's table, browsers may find the first one of the page.
  while (direction * (clientY - from) > 0 && !(place && Math.abs(getCaretBottom(place) - clientY) < 3 * LINE_PX))
    place = caretAt({ clientX, clientY: (clientY -= direction * LINE_PX) });
  if (place) getSelection()?.[alter](place.startContainer, place.startOffset);
  getScroller()?.scrollBy(0, way);
}

/** The first words on show or, before them, a picture, which may be all that is on show. */
function findLine(top: number): Range | undefined {
  const text = findTextBelow(top);
  const picture = [...getShownRoot().querySelectorAll("img")].find((each) => each.getBoundingClientRect().bottom > top);
  if (!picture || (text && getCaretBottom(text) <= picture.getBoundingClientRect().bottom)) return text;
  const range = new Range();
  range.selectNode(picture);
  return range;
}

/** How far below the view's edge a place is, or this share of its height: a picture may be taller than the window. */
function measureBelow(place: Range, share: number): number {
  return getCaretBottom(place) - (1 - share) * place.getBoundingClientRect().height - getPartOnShow().top;
}

function readLineBy(find: typeof findLine): typeof readLine {
  const { top } = getPartOnShow();
  const place = top > 0 ? find(top) : undefined;
  const { top: start = 0, height = 0 } = place?.getBoundingClientRect() ?? {};
  // A picture that still loads grows below its upper edge.
  const share = place?.collapsed ? 1 : start < top ? (top - start) / height : 0;
  return place && { place, share, below: measureBelow(place, share) };
}

/** How far the line that one reads has moved in the view. Nothing while something else is shown in its place. */
function measureMove(): number | undefined {
  if (!readLine || !getShownRoot().contains(readLine.place.startContainer)) return undefined;
  return measureBelow(readLine.place, readLine.share) - readLine.below;
}

/** One that was just pasted grows on show, and may push down the line that would be held. */
function isAtNewPicture(): boolean {
  const { startContainer, startOffset = 0 } = getRange() ?? {};
  const picture = startContainer?.childNodes[startOffset - 1];
  return picture instanceof HTMLImageElement && picture.getBoundingClientRect().bottom > getPartOnShow().top;
}

/** After the person has scrolled or written. */
export function rememberLine(): void {
  // Behind a mind map the note keeps its line.
  const isBehind = getShownRoot() !== document.body && document.body.contains(readLine?.place.startContainer ?? null);
  // Another word of the same line may wrap elsewhere when the view gets its width back.
  if (innerWidth === 0 || isBehind || Math.abs(measureMove() ?? NaN) < 1) return;
  settledTop = hiddenLine = undefined;
  readLine = readLineBy(findLine);
}

function followReader(): void {
  if (getScroller()?.scrollTop !== settledTop) rememberLine();
}

function stayAtLine(): void {
  fitFrame();
  if (innerWidth === 0) return;
  getScroller()?.scrollBy(0, measureMove() ?? 0);
  settledTop = getScroller()?.scrollTop;
}

/** Lets the page show other text, as rendered or from another device, with the same words in view. */
export function keepReading<Result>(change: () => Result): Result {
  // A key may come before the browser tells of the scrolling.
  followReader();
  const root = getShownRoot();
  const { startContainer = null, startOffset = 0, collapsed = true } = readLine?.place ?? {};
  const picture = collapsed ? undefined : startContainer?.childNodes[startOffset];
  const node = picture ?? startContainer;
  const wasShown = root.contains(node);
  // A picture that is drawn anew can't be followed, unlike the words below it.
  const words = picture ? readLineBy(findTextBelow) : readLine;
  const line = words && wasShown ? readPlace(words.place, root) : undefined;
  if (root === document.body) hiddenLine = words;
  const result = change();
  const shown = getShownRoot();
  if (wasShown && !shown.contains(node)) {
    const isSameForm = (root === document.body) === (shown === document.body);
    const follow = isSameForm ? followText : followWords;
    const offset = line && follow(line, shown.textContent);
    const place = offset === undefined ? undefined : findPlace(offset + 1, shown);
    // Between two lines, the end of the upper one would be found.
    place?.setStart(place.startContainer, place.startOffset - 1);
    readLine = words && place && { ...words, place };
    // Not every line has words to follow. Its text is gone if another device has changed it.
    if (shown === document.body && hiddenLine?.place.startContainer instanceof Text) readLine = hiddenLine;
    // What has come right before the picture isn't part of it.
  } else if (picture) readLine?.place.selectNode(picture);
  stayAtLine();
  return result;
}
