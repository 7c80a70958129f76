import { findMatches } from "../../../../base/index.ts";
import { reveal } from "./outline.ts";
import { exec, select } from "./pageDom.ts";
import { getShownRoot } from "./readingView.ts";

/** A hit may run over formats, but not from one of these into the next. */
const LINE = "li, p, div, h1, h2, h3, h4, h5, h6, td, th, pre, orv-topic";

/** The text and the number of the hit that is marked. */
let search = { keyword: "", index: 0 };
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
  return findMatches(text, keyword).map(({ start, end }) => {
    const range = new Range();
    range.setStart(...locate(start, false));
    range.setEnd(...locate(end, true));
    return range;
  });
}

/** None while it was found in what a Markdown note is rendered to, which is gone when the note is edited. */
export function getLastHit(): Range | undefined {
  return lastHit && document.body.contains(lastHit.endContainer) ? lastHit : undefined;
}

/** Marks all hits, and scrolls to the one with this number, counted round. An empty text ends the search. */
export function find(keyword: string, index = 0): void {
  const hits = findAll(keyword);
  search = { keyword, index: hits.length > 0 ? index % hits.length : 0 };
  const current = hits[search.index];
  if (keyword) lastHit = current;
  const found = new Highlight();
  for (const hit of hits) found.add(hit);
  CSS.highlights.set("found", found);
  CSS.highlights.set("current", current ? Object.assign(new Highlight(current), { priority: 1 }) : new Highlight());
  reveal(current?.startContainer ?? null);
  current?.startContainer.parentElement?.scrollIntoView({ block: "center" });
}

export function findNext(keyword: string): void {
  find(keyword, keyword === search.keyword ? search.index + 1 : 0);
}

function replaceHit(hit: Range, replacement: string): void {
  reveal(hit.startContainer);
  select(hit);
  exec(replacement ? "insertText" : "delete", replacement);
}

/** Replaces the marked hit, or all of them. */
export function replace(keyword: string, replacement: string, all: boolean): void {
  const hits = findAll(keyword);
  const index = keyword === search.keyword ? search.index : 0;
  // Selecting takes the focus from the find bar, whose next Enter would then be typed into the note.
  const focused = parent.document.activeElement as HTMLElement | null;
  for (const hit of all ? hits.toReversed() : hits.slice(index, index + 1)) replaceHit(hit, replacement);
  focused?.focus();
  // The replacement may hold the text itself.
  find(keyword, all ? 0 : index + findAll(keyword).length - hits.length + 1);
}
