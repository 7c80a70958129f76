import DOMPurify from "dompurify";
import { LOST_ID, matchItems } from "../../../../base/index.ts";
import { findCaretAt } from "../../../editorext/moveRangeToPoint.ts";
import { findPlace, followText, readPlace } from "./textPlaces.ts";

/** What the page builder and this script have added to the note, and the styles of a browser's dark mode. */
const UNSAVED = [
  '[orv_style="unsave"], [orv_style="orv_unsave_style"], [name="orv_unsave_style"]',
  'style.darkreader, meta[name="darkreader"]',
].join();
export const LINE_PX = 20;
/** Attributes that mark an element of the note for this script. */
export const PASSING_MARKS = { tone: "data-orv-tone", upload: "data-orv-upload" };

const SAFE_ADDRESS = /^(?:(?:https?|ftp|mailto|tel|orv|orvella):|[^a-z]|[a-z+.-]+(?:[^a-z+.:-]|$))/i;

/** Whether a command of ours is at work, which Safari announces as if it were typed. */
export let isExecuting = false;

/** The browser's own editing commands are the only changes that its undo history holds. */
export function exec(command: string, value?: string): void {
  isExecuting = true;
  // oxlint-disable-next-line typescript/no-deprecated -- nothing else edits with undo
  document.execCommand(command, false, value);
  isExecuting = false;
}

export function isCommandOn(command: string): boolean {
  // oxlint-disable-next-line typescript/no-deprecated -- the counterpart of `exec`
  return document.queryCommandState(command);
}

/** At the caret, or for what is typed there next. */
export function readCommandValue(command: string): string {
  // oxlint-disable-next-line typescript/no-deprecated -- the counterpart of `exec`
  return document.queryCommandValue(command);
}

export function createUnsaved<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  parent: Element,
): HTMLElementTagNameMap[Tag] {
  const element = document.createElement(tag);
  element.setAttribute("orv_style", "unsave");
  return parent.appendChild(element);
}

/** Markup from anywhere, without what could run. */
export function sanitize(html: string): DocumentFragment {
  return (
    DOMPurify.sanitize(html, {
      RETURN_DOM_FRAGMENT: true,
      FORBID_TAGS: ["style", "form"],
      ALLOWED_URI_REGEXP: SAFE_ADDRESS,
    }) ?? new DocumentFragment()
  );
}

export function toHtml(...nodes: Node[]): string {
  const holder = document.createElement("template");
  holder.content.append(...nodes);
  return holder.innerHTML;
}

/** The note as it is stored. */
export function serializePage(): string {
  // Into a document without a window, where the copy's pictures don't load.
  const page = document.implementation.createHTMLDocument().importNode(document.documentElement, true);
  for (const element of page.querySelectorAll(UNSAVED)) element.remove();
  // Only a browser's extensions put elements beside head and body. A page of frames has no body.
  for (const element of page.querySelectorAll(":scope:has(> body) > :not(head, body)")) element.remove();
  page.querySelector("body")?.removeAttribute("translate");
  for (const name of ["contenteditable", ...Object.values(PASSING_MARKS)]) {
    for (const element of page.querySelectorAll(`[${name}]`)) element.removeAttribute(name);
  }
  for (const element of page.querySelectorAll(`[${LOST_ID}]`)) {
    element.id = element.getAttribute(LOST_ID) ?? "";
    element.removeAttribute(LOST_ID);
  }
  // The browser makes a list inside the line's paragraph. When such markup is read, the paragraph ends before the list.
  for (const paragraph of page.querySelectorAll("p:has(> :is(ol, ul))")) {
    const frame = page.ownerDocument.createElement("div");
    for (const { name, value } of paragraph.attributes) frame.setAttribute(name, value);
    frame.append(...paragraph.childNodes);
    paragraph.replaceWith(frame);
  }
  return `<!DOCTYPE html>${page.outerHTML}`;
}

/** A picture or form named "body", say, would hide the document's own member from this script. */
export function removeShadowingNames(page: Document): void {
  const named: NodeListOf<Element> = Document.prototype.querySelectorAll.call(
    page,
    ":is(img, form, embed, object, iframe)[name]",
  );
  for (const element of named) {
    if ((element.getAttribute("name") ?? "") in Document.prototype) element.removeAttribute("name");
  }
}

const isSameFrame = (a: Node | undefined, b: Node | undefined) =>
  a instanceof Element && b instanceof Element && a.cloneNode().isEqualNode(b.cloneNode());

const toText = (node: Node) => (node instanceof Element ? node.outerHTML : `${node.nodeName} ${node.nodeValue}`);

/** What is the same stays, and with it the caret, the pictures that one looks at, and the browser's undo. */
function replaceNodes(parent: Element, next: Element): void {
  const old = [...parent.childNodes].filter((node) => !(node instanceof Element && node.matches(UNSAVED)));
  const now = [...next.childNodes];
  let [start, otherStart] = [0, 0];
  const replaceUpTo = (end: number, otherEnd: number) => {
    const [removed, added] = [old.slice(start, end), now.slice(otherStart, otherEnd)];
    const [only, other] = [removed[0], added[0]];
    // Many pages have one element around all their text, and only a part of a list or table may have changed.
    if (removed.length === 1 && added.length === 1 && isSameFrame(only, other))
      replaceNodes(only as Element, other as Element);
    else {
      for (const node of removed) node.remove();
      for (const node of added) parent.insertBefore(node, old[end] ?? null);
    }
    [start, otherStart] = [end + 1, otherEnd + 1];
  };
  matchItems(old.map(toText), now.map(toText)).forEach((other, index) => other >= 0 && replaceUpTo(index, other));
  replaceUpTo(old.length, now.length);
}

/** Puts another version of the note into the page. The caret stays beside the same words. */
export function replacePage(html: string): void {
  const next = new DOMParser().parseFromString(html, "text/html");
  removeShadowingNames(next);
  // Before what it is about.
  document.head.append(...next.querySelectorAll("meta[http-equiv=Content-Security-Policy]"));
  for (const element of next.querySelectorAll(UNSAVED)) element.remove();
  for (const element of document.querySelectorAll(`[${PASSING_MARKS.tone}]`))
    element.removeAttribute(PASSING_MARKS.tone);
  const container = getRange()?.startContainer;
  const goBack = keepPlace();
  replaceNodes(document.head, next.head);
  replaceNodes(document.body, next.body);
  if (container && !document.body.contains(container)) goBack();
}

export function getRange(): Range | undefined {
  const selection = getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined;
  return range && document.body.contains(range.commonAncestorContainer) ? range : undefined;
}

export function select(range: Range): void {
  getSelection()?.setBaseAndExtent(range.startContainer, range.startOffset, range.endContainer, range.endOffset);
}

export function caretAt(
  { clientX, clientY }: Pick<MouseEvent, "clientX" | "clientY">,
  root = document.body,
): Range | undefined {
  const { node, offset = 0 } = findCaretAt(clientX, clientY);
  if (!node || !root.contains(node)) return undefined;
  const range = new Range();
  range.setStart(node, offset);
  return range;
}

/** Gives a function that finds the place beside the same words again. */
function followPlace(range: Range): () => Range | undefined {
  const place = readPlace(range);
  return () => findPlace(followText(place, document.body.textContent));
}

/** Gives a function that leads back to where the caret is now, or beside the same words if their line was replaced. */
export function keepPlace(): () => void {
  const range = getRange()?.cloneRange();
  const find = range && followPlace(range);
  const container = range?.startContainer;
  return () => {
    const place = container && document.body.contains(container) ? range : find?.();
    if (place) select(place);
  };
}

/** Of the line as it was written, however often the page wraps it. */
export function goToLineEdge(direction: "backward" | "forward", alter: "move" | "extend" = "move"): void {
  const selection = getSelection();
  const isFirefox = CSS.supports("-moz-appearance", "none");
  if (!isFirefox) return selection?.modify(alter, direction, "paragraphboundary");
  // It doesn't know that word. Where nothing wraps, this one means the same.
  const style = createUnsaved("style", document.head);
  style.textContent = "* { text-wrap-mode: nowrap !important }";
  selection?.modify(alter, direction, "lineboundary");
  style.remove();
}

/** Of all its text. Firefox knows no "documentboundary". */
export function goToEdge(direction: "backward" | "forward", element: Element = document.body): void {
  const selection = getSelection();
  const offset = direction === "backward" ? 0 : element.childNodes.length;
  selection?.collapse(element, offset);
  selection?.modify("move", direction, "lineboundary");
  // Behind a table, and in Firefox in an empty cell, there is no line, and this leads far away.
  if (!element.contains(selection?.anchorNode ?? null)) selection?.collapse(element, offset);
}

/** For a change that leaves the words as they are. */
export function keepCaret(change: () => void): void {
  const range = getRange();
  // Elsewhere the words before it don't tell its line.
  const isBehindLetter = range?.collapsed && range.startContainer instanceof Text && range.startOffset > 0;
  const find = isBehindLetter ? followPlace(range) : undefined;
  change();
  const place = find?.();
  if (place) select(place);
}

export function getCaretElement(): Element | undefined {
  const node = getRange()?.startContainer;
  return (node instanceof Element ? node : node?.parentElement) ?? undefined;
}

/** In pixels of the page; not a number for a place that isn't drawn. */
export function getCaretBottom(range = getRange()): number {
  const { height = 0, bottom = NaN } = range?.getBoundingClientRect() ?? {};
  if (!range || height > 0) return bottom;
  // Between two nodes, as in an empty line, a range measures nothing. One writes in the next line that is drawn.
  const { startContainer, startOffset } = range;
  const next = new Range();
  for (let node = startContainer.childNodes[startOffset] ?? null; node; node = node.nextSibling) {
    if (node.hasChildNodes()) next.selectNodeContents(node);
    else next.selectNode(node);
    const [line] = next.getClientRects();
    // A picture or a table may be taller than the window.
    if (line) return Math.min(line.bottom, line.top + LINE_PX);
  }
  next.selectNode(startContainer);
  return next.getClientRects()[0]?.bottom ?? NaN;
}

/** Whether the caret has neither text nor a picture between itself and that edge of the element. */
export function isCaretAt(edge: "start" | "end", element: Element): boolean {
  const caret = getRange();
  if (!caret?.collapsed) return false;
  const rest = new Range();
  rest.selectNodeContents(element);
  if (edge === "start") rest.setEnd(caret.startContainer, caret.startOffset);
  else rest.setStart(caret.startContainer, caret.startOffset);
  return rest.toString() === "" && !rest.cloneContents().querySelector("img");
}
