// An outline is a flat list: each child of the body is a row, and its depth is a style property. Typing, splitting,
// joining and their undo are therefore the browser's own; only depth, folding and the marks of a row are handled here.
import { isAndroid } from "../../../../base/index.ts";
import { exec, getRange, isCaretAt, select } from "./pageDom.ts";
import { readLines } from "./readLines.ts";

/** Of the element whose children are the rows. */
export const OUTLINE_CLASS = "orv-editor-outline";
export const FOLDED = "collapsed";
const HIDDEN = "orv-hide";
const DONE = "completed";
/** The width of one level, and of the room for a row's dot. */
const LEVEL_PX = 28;

export const levelOf = (row: HTMLElement) => Number(row.style.getPropertyValue("--level")) || 0;

function getRows(): HTMLElement[] {
  return [...document.body.children]
    .filter((row) => row instanceof HTMLElement)
    .filter((row) => row.localName !== "style");
}

/** Not by way of "parentNode", which a form's field of that name would hide. */
function rowOf(node: Node | null | undefined): HTMLElement | undefined {
  const element = node instanceof Element ? node : node?.parentElement;
  return element?.closest<HTMLElement>("body > *") ?? undefined;
}

const asRow = (element: Element | null) => (element instanceof HTMLElement ? element : undefined);

function descendantsOf(row: HTMLElement): HTMLElement[] {
  const found: HTMLElement[] = [];
  for (
    let next = asRow(row.nextElementSibling);
    next && levelOf(next) > levelOf(row);
    next = asRow(next.nextElementSibling)
  ) {
    found.push(next);
  }
  return found;
}

export function getSelectedRows(): HTMLElement[] {
  const range = getRange();
  const only = rowOf(range?.commonAncestorContainer);
  return only ? [only] : getRows().filter((row) => range?.intersectsNode(row));
}

/** What a selected row hides at the selection's end belongs to it. */
export function includeFoldedRows(): void {
  const range = getRange();
  const last = getSelectedRows().at(-1);
  const hidden = last?.classList.contains(FOLDED) ? descendantsOf(last).at(-1) : undefined;
  if (!range || !last || !hidden) return;
  const rest = new Range();
  rest.selectNodeContents(last);
  rest.setStart(range.endContainer, range.endOffset);
  if (rest.toString()) return;
  const whole = range.cloneRange();
  whole.setEnd(hidden, hidden.childNodes.length);
  select(whole);
}

/** Without words, a picture or a box. */
export const isBlank = (part: ParentNode & Node) => !part.textContent && !part.querySelector("img, input");

/** For rows that were copied. Behind hidden ones, browsers would go on to the next row and join it to the first. */
export function deleteSelectedRows(): void {
  const range = getRange();
  const [first, ...others] = getSelectedRows();
  const last = others.at(-1);
  if (!range || !first || !last?.classList.contains(HIDDEN)) return exec("delete");
  // In Firefox, all may be selected by way of the page, and no row would be left.
  if (!first.contains(range.startContainer)) range.setStart(first, 0);
  range.setEnd(first, first.childNodes.length);
  range.deleteContents();
  for (const row of others) row.remove();
  if (!isBlank(first)) return getSelection()?.collapse(first, first.childNodes.length);
  first.replaceChildren(document.createElement("br"));
  getSelection()?.collapse(first, 0);
}

function setClass(row: HTMLElement, name: string, isOn: boolean): void {
  if (row.classList.contains(name) !== isOn) row.classList.toggle(name, isOn);
}

function setLevel(row: HTMLElement, level: number): void {
  if (level !== levelOf(row)) row.style.setProperty("--level", String(level));
}

/** Makes every row at most one deeper than the one before, and hides those below a folded one. */
export function tidyOutline(): void {
  const rows = getRows();
  let foldedLevel = Infinity;
  let deepest = 0;
  rows.forEach((row, index) => {
    const level = Math.min(levelOf(row), deepest);
    setLevel(row, level);
    deepest = level + 1;
    const next = rows[index + 1];
    const isParent = next !== undefined && levelOf(next) > level;
    setClass(row, "parent", isParent);
    if (!isParent) setClass(row, FOLDED, false);
    if (level <= foldedLevel) foldedLevel = row.classList.contains(FOLDED) ? level : Infinity;
    setClass(row, HIDDEN, level > foldedLevel);
  });
}

export function startOutline(): void {
  const { body } = document;
  body.classList.add(OUTLINE_CLASS);
  let row: HTMLElement | undefined;
  for (const node of Array.from(body.childNodes)) {
    if (node instanceof Element && getComputedStyle(node).display !== "inline") row = undefined;
    else if (row || node instanceof Element || (node instanceof Text && node.data.trim())) {
      row ??= body.insertBefore(document.createElement("div"), node);
      row.append(node);
    }
  }
  if (getRows().length === 0) body.appendChild(document.createElement("div")).append(document.createElement("br"));
  tidyOutline();
}

/** For a version that is only shown. */
export function unfoldAll(version: ParentNode): void {
  for (const row of version.querySelectorAll(`.${FOLDED}, .${HIDDEN}`)) row.classList.remove(FOLDED, HIDDEN);
}

/** Moves the selected rows, with those below them, one level in or out. @returns Whether there was room. */
export function shiftRows(step: 1 | -1): boolean {
  const rows = getSelectedRows();
  const [first] = rows;
  const before = asRow(first?.previousElementSibling ?? null);
  if (!first || (step > 0 ? !before || levelOf(before) < levelOf(first) : levelOf(first) === 0)) return false;
  const moved = new Set(rows.flatMap((row) => [row, ...descendantsOf(row)]));
  for (const row of moved) setLevel(row, Math.max(levelOf(row) + step, 0));
  tidyOutline();
  reveal(first);
  return true;
}

/** Unfolds whatever hides this node. */
export function reveal(node: Node | null): void {
  const row = rowOf(node);
  if (!row?.classList.contains(HIDDEN)) return;
  let level = levelOf(row);
  for (let above = asRow(row.previousElementSibling); above && level > 0; above = asRow(above.previousElementSibling)) {
    if (levelOf(above) >= level) continue;
    level = levelOf(above);
    setClass(above, FOLDED, false);
  }
  tidyOutline();
}

export function toggleDone(): void {
  const rows = getSelectedRows();
  const isDone = rows[0]?.classList.contains(DONE);
  for (const row of rows) setClass(row, DONE, !isDone);
}

export function setRowHeading(level: number): void {
  for (const row of getSelectedRows()) {
    if (level) row.dataset.heading = String(level);
    else delete row.dataset.heading;
  }
}

/** Whoever wrote in rows that are hidden now writes on in the one that hides them. */
export function leaveHiddenRow(): void {
  let row = getSelectedRows().at(-1);
  if (!row?.classList.contains(HIDDEN)) return;
  while (row?.classList.contains(HIDDEN)) row = asRow(row.previousElementSibling);
  if (row) getSelection()?.collapse(row, row.childNodes.length);
}

/** Folds or unfolds the row whose dot or switch is under the pointer. @returns Whether there was one. */
export function foldAt({ target, clientX }: MouseEvent): boolean {
  const row = rowOf(target as Node);
  if (!row?.classList.contains("parent")) return false;
  const x = clientX - row.getBoundingClientRect().left - levelOf(row) * LEVEL_PX;
  if (x < -LEVEL_PX / 2 || x > LEVEL_PX - 6) return false;
  row.classList.toggle(FOLDED);
  tidyOutline();
  leaveHiddenRow();
  return true;
}

function splitRow(row: HTMLElement): void {
  const [isAtStart, isAtEnd] = [isCaretAt("start", row), isCaretAt("end", row)];
  if (isAtStart && isAtEnd && shiftRows(-1)) return;
  const isParent = row.classList.contains("parent");
  reveal(row.nextElementSibling);
  exec("insertParagraph");
  const [added] = getSelectedRows();
  if (!added || !isAtEnd) return;
  setClass(added, DONE, false);
  delete added.dataset.heading;
  // Otherwise the new row would take the children over.
  if (isParent) setLevel(added, levelOf(added) + 1);
}

/** A keyboard on Android selects the break before a row to delete it, and with it the rows that are hidden there. */
function isBreakSelected(): boolean {
  const range = getRange();
  const row = rowOf(range?.endContainer);
  const isBreak = row !== rowOf(range?.startContainer) && !String(getSelection()).trim();
  return isBreak && !!row?.previousElementSibling?.classList.contains(HIDDEN);
}

/** @returns Whether the input has been handled in the browser's place. */
export function handleOutlineInput(inputType: string): boolean {
  const isFromKeyboard = isAndroid() && inputType === "deleteContentBackward";
  const isBreak = isFromKeyboard && isBreakSelected();
  if (isBreak) getSelection()?.collapseToEnd();
  const [row] = getSelectedRows();
  if (!row) return false;
  if (inputType === "insertParagraph") {
    splitRow(row);
    return true;
  }
  const isBackward = inputType.endsWith("Backward");
  if (!/^delete.*ward$/.test(inputType) || !isCaretAt(isBackward ? "start" : "end", row)) return false;
  const other = isBackward ? row.previousElementSibling : row.nextElementSibling;
  if (!other?.classList.contains(HIDDEN)) return false;
  // Joining two rows would delete the hidden ones between them. What Safari is about to delete is settled by now.
  reveal(other);
  exec(isBackward ? "delete" : "forwardDelete");
  const caret = getRange()?.cloneRange();
  // Chromium then places the caret by a count of letters from before the rows were shown.
  if (isBreak && caret) addEventListener("keyup", () => select(caret), { once: true });
  return true;
}

/** Safari takes a row away with the last of its text. Other browsers do so where it was the only one. */
export function keepRow(row: HTMLElement | undefined): void {
  const { startContainer, startOffset = 0 } = getRange() ?? {};
  const line = startContainer === document.body ? startContainer.childNodes[startOffset] : undefined;
  if (!row || row.isConnected || !(line instanceof HTMLBRElement)) return;
  line.replaceWith(row);
  row.replaceChildren(line);
  getSelection()?.collapse(row, 0);
}

export interface OutlineNode {
  text: string;
  isDone: boolean;
  children: OutlineNode[];
}

export function readOutline(): OutlineNode[] {
  const top: OutlineNode[] = [];
  const path: OutlineNode[] = [];
  for (const row of getRows()) {
    const node = { text: readLines(row).trim(), isDone: row.classList.contains(DONE), children: [] };
    if (!node.text && !row.classList.contains("parent")) continue;
    path.length = Math.min(path.length, levelOf(row));
    (path.at(-1)?.children ?? top).push(node);
    path.push(node);
  }
  return top;
}
