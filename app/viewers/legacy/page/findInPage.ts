import { memoize } from "es-toolkit";
import { findMatches } from "../../../../base/index.ts";
import { query } from "./host.ts";
import { reveal } from "./outline.ts";
import { exec, getCaretBottom, getRange, select } from "./pageDom.ts";
import { findTextBelow, getPartOnShow, showPlace } from "./pageView.ts";
import { getShownRoot } from "./readingView.ts";

/** A hit may run over formats, but not from one of these into the next. */
const LINE = "li, p, div, h1, h2, h3, h4, h5, h6, td, th, pre, orv-topic";
const isOutline = query.get("readerType") === "outline";

/** The text, the number of the hit that is marked, and the caret meanwhile. */
let search: { keyword: string; index: number; caret?: Range } = { keyword: "", index: 0 };
/** Where the last search has led, also after its end. */
let lastHit: Range | undefined;

function findAll(keyword: string): Range[] {
  if (!keyword) return [];
  const starts: { node: Text; start: number }[] = [];
  let text = "";
  let line: Element | null | undefined;
  const walker = document.createTreeWalker(getShownRoot(), NodeFilter.SHOW_TEXT);
  for (let node = walker.nextNode(); node instanceof Text; node = walker.nextNode()) {
    if (node.parentElement?.localName === "style") continue;
    const own = node.parentElement?.closest(LINE);
    if (own !== line || node.previousSibling instanceof HTMLBRElement) text += "\n";
    line = own;
    starts.push({ node, start: text.length });
    text += node.data.replaceAll("\u00a0", " ");
  }

  let passed = 0;
  const locate = (offset: number, isEnd: boolean): [Node, number] => {
    while ((starts[passed + 1]?.start ?? Infinity) <= offset - Number(isEnd)) passed++;
    const { node = document.body, start = offset } = starts[passed] ?? {};
    return [node, offset - start];
  };
  const hits = findMatches(text, keyword).map(({ start, end }) => {
    const range = new Range();
    range.setStart(...locate(start, false));
    range.setEnd(...locate(end, true));
    return range;
  });
  // Nobody can write in the hidden preview of a mail, say. What an outline hides is unfolded.
  if (isOutline) return hits;
  // Each text once: in a long log, measuring every hit takes seconds.
  const isDrawn = memoize((node: Node) => {
    const text = new Range();
    text.selectNodeContents(node);
    return text.getClientRects().length > 0;
  });
  return hits.filter((hit) => isDrawn(hit.startContainer));
}

/**
 * None while it was found in what a Markdown note is rendered to, which is gone when the note is edited, nor when another
 * device has changed its line.
 */
export function getLastHit(): Range | undefined {
  return lastHit && !lastHit.collapsed && document.body.contains(lastHit.endContainer) ? lastHit : undefined;
}

/** Whether the text is what is searched for now, so that its hits are marked. */
export function isMarked(keyword: string): boolean {
  return keyword === search.keyword;
}

/** Whether nobody has chosen another place in the note since the last hit was marked. */
function isCaretThere(): boolean {
  const range = getRange();
  return range && search.caret
    ? range.compareBoundaryPoints(Range.END_TO_END, search.caret) === 0
    : range === search.caret;
}

/** Lets in what another device has written. That may move the caret, but nobody has chosen another place. */
export function keepSearch(change: () => void): void {
  const isThere = isCaretThere();
  change();
  if (isThere) search.caret = getRange()?.cloneRange();
}

/** The number of the first hit from the last one on, from the caret or, if that isn't on show, from what is. */
function findNearest(hits: Range[]): number {
  const { top, bottom } = getPartOnShow();
  const caret = (isCaretThere() && lastHit) || getRange();
  const height = getCaretBottom(caret);
  const place = height > top && height < bottom ? caret : findTextBelow(top);
  const isAhead = (hit: Range) => !!place && hit.compareBoundaryPoints(Range.START_TO_START, place) >= 0;
  return Math.max(0, hits.findIndex(isAhead));
}

/** Marks all hits, and scrolls to the one with this number, counted round. An empty text ends the search. */
export function find(keyword: string, number?: number): void {
  const hits = findAll(keyword);
  const index = (number ?? findNearest(hits)) % (hits.length || 1);
  search = { keyword, index, caret: getRange()?.cloneRange() };
  const current = hits[search.index];
  if (keyword) lastHit = current;
  const found = new Highlight();
  for (const hit of hits) found.add(hit);
  CSS.highlights.set("found", found);
  CSS.highlights.set("current", current ? Object.assign(new Highlight(current), { priority: 1 }) : new Highlight());
  showHit();
}

/** Scrolls to the marked hit. */
export function showHit(): void {
  if (!search.keyword || !lastHit) return;
  reveal(lastHit.startContainer);
  lastHit.startContainer.parentElement?.scrollIntoView({ block: "center" });
  showPlace(lastHit);
}

export function findNext(keyword: string): void {
  find(keyword, isMarked(keyword) && isCaretThere() ? search.index + 1 : undefined);
}

/** Who writes goes on behind the hit that was marked, unless they have chosen another place meanwhile. */
export function closeFind(): void {
  const hit = search.keyword && isCaretThere() && document.body.isContentEditable ? getLastHit() : undefined;
  find("");
  if (hit) getSelection()?.collapse(hit.endContainer, hit.endOffset);
}

function replaceHit(hit: Range, replacement: string): void {
  reveal(hit.startContainer);
  select(hit);
  exec(replacement ? "insertText" : "delete", replacement);
}

/** Replaces the marked hit, or all of them. The caret is then where that one was. */
export function replace(keyword: string, replacement: string, all: boolean): void {
  const hits = findAll(keyword);
  const index = isMarked(keyword) ? search.index : findNearest(hits);
  // Selecting takes the focus from the find bar, whose next Enter would then be typed into the note.
  const focused = parent.document.activeElement as HTMLElement | null;
  let caret: Range | undefined;
  for (const hit of all ? hits.toReversed() : hits.slice(index, index + 1)) {
    replaceHit(hit, replacement);
    if (hit === hits[index]) caret = getRange()?.cloneRange();
  }
  if (caret) select(caret);
  focused?.focus();
  // The replacement may hold the text itself.
  find(keyword, all ? undefined : index + findAll(keyword).length - hits.length + 1);
}
