// Rows on the clipboard keep their levels: as they are for outlines, as a nested list and as tabs for everybody else.
import { gatherLists } from "../../../../commons/index.ts";
import {
  deleteSelectedRows,
  getSelectedRows,
  includeFoldedRows,
  isBlank,
  leaveHiddenRow,
  levelOf,
  reveal,
  tidyOutline,
} from "./outline.ts";
import { exec, getRange, sanitize, toHtml } from "./pageDom.ts";
import { readLines } from "./readLines.ts";

const ROWS_TYPE = "text/orv-outline";
const ROW_MARKS = ["class", "data-heading"];
/** Office has no lists, but paragraphs with a level, and a bullet or number as text in them. */
const OFFICE_ITEM = "p[style*='mso-list']";
const OFFICE_MARKER = "span[style*='mso-list']";

/** `html` is what stands in the row, `marks` its attributes. */
interface CopiedRow {
  level: number;
  html: string;
  marks?: Record<string, string>;
}

function copySelected(row: HTMLElement, selected: Range, top: number): CopiedRow & { text: string } {
  const part = new Range();
  part.selectNodeContents(row);
  if (row.contains(selected.startContainer)) part.setStart(selected.startContainer, selected.startOffset);
  if (row.contains(selected.endContainer)) part.setEnd(selected.endContainer, selected.endOffset);
  const holder = document.createElement("div");
  holder.append(part.cloneContents());
  const marks = Object.fromEntries(
    ROW_MARKS.flatMap((name) => (row.hasAttribute(name) ? [[name, row.getAttribute(name) ?? ""]] : [])),
  );
  return { level: levelOf(row) - top, html: holder.innerHTML, marks, text: readLines(holder).replaceAll("\n", " ") };
}

function toNestedList(rows: CopiedRow[]): string {
  let html = "";
  let depth = 0;
  for (const { level, html: content } of rows) {
    const next = Math.min(level + 1, depth + 1);
    html += next > depth ? "<ul>" : `</li>${"</ul></li>".repeat(depth - next)}`;
    html += `<li>${content}`;
    depth = next;
  }
  return html + "</li></ul>".repeat(depth);
}

/** @returns False when the selection lies in one row, which the browser copies as well. */
export function copyRows(data: DataTransfer): boolean {
  if (getRange()?.collapsed !== false) return false;
  includeFoldedRows();
  const selected = getRange();
  const rows = getSelectedRows();
  if (!selected || rows.length < 2) return false;
  const top = Math.min(...rows.map(levelOf));
  const copied = rows.map((row) => copySelected(row, selected, top));
  data.setData("text/plain", copied.map(({ level, text }) => "\t".repeat(level) + text).join("\n"));
  data.setData("text/html", toNestedList(copied));
  data.setData(ROWS_TYPE, JSON.stringify(copied.map(({ level, html, marks }) => ({ level, html, marks }))));
  return true;
}

/** Lines are as deep as they are indented, by tabs or by blanks. */
function toRows(text: string, level = 0): CopiedRow[] {
  const lines = text.split("\n");
  const step = Math.min(...Array.from(text.matchAll(/^ +(?=\S)/gm), ([blanks]) => blanks.length));
  return lines.map((line) => {
    const [, tabs = "", blanks = "", content = ""] = (lines.length > 1 && /^(\t*)( *)(.*)$/.exec(line)) || [
      "",
      "",
      "",
      line,
    ];
    const depth = tabs.length + Math.floor(blanks.length / step);
    return { level: level + depth, html: toHtml(document.createTextNode(content)) };
  });
}

/** The lines of a page, each as deep as the lists around it. */
function readLists(root: ParentNode & Node, level: number): CopiedRow[] {
  const rows: CopiedRow[] = [];
  let lines = document.createElement("div");
  const flush = (depth = level) => {
    const text = readLines(lines).replace(/^\s+|\s+$/gm, "");
    if (text) rows.push(...toRows(text, Math.max(depth, 0)));
    lines = document.createElement("div");
  };
  for (const node of Array.from(root.childNodes)) {
    const element = node instanceof Element ? node : undefined;
    const isList = element?.matches("ol, ul");
    const officeLevel = element?.matches(OFFICE_ITEM) && /\blevel(\d)/.exec(element.getAttribute("style") ?? "")?.[1];
    if (isList || officeLevel || element?.querySelector(`ol, ul, ${OFFICE_ITEM}`)) flush();
    else {
      lines.append(node);
      continue;
    }
    if (officeLevel) {
      lines.append(node);
      flush(Number(officeLevel) - 1);
    } else rows.push(...readLists(element ?? root, isList ? level + 1 : level));
  }
  flush();
  return rows;
}

function readRows(data: DataTransfer): CopiedRow[] {
  // Between the paragraphs of a page there are empty lines, which would become rows.
  const text = data
    .getData("text/plain")
    .replace(/\r\n?/g, "\n")
    .replace(/\n\s*(?=\n|$)/g, "");
  const own = data.getData(ROWS_TYPE);
  if (own) return JSON.parse(own) as CopiedRow[];
  const html = data.getData("text/html");
  const page = sanitize(html);
  for (const marker of page.querySelectorAll(OFFICE_MARKER)) marker.remove();
  gatherLists(page);
  const hasLevels = !/^\t/m.test(text) && page.querySelector(`li li, ${OFFICE_ITEM}`);
  return hasLevels || !text ? readLists(page, -1) : toRows(text);
}

function setMarks(row: HTMLElement, marks: CopiedRow["marks"] = {}): void {
  for (const name of ROW_MARKS) if (typeof marks[name] === "string") row.setAttribute(name, marks[name]);
}

/**
 * Puts rows at the caret, relative to its row. Browsers would drop the words of hidden ones, and Firefox makes paragraphs
 * of the caret's row of them.
 */
export function pasteRows(data: DataTransfer): void {
  const [first, ...others] = readRows(data);
  if (others.length > 0 && !getRange()?.collapsed) deleteSelectedRows();
  // Who has deleted everything is in no row.
  if (getSelectedRows().length === 0) exec("formatBlock", "div");
  const [caretRow] = getSelectedRows();
  const range = getRange();
  if (!first || !caretRow || !range) return;
  if (others.length === 0) return exec("insertHTML", toHtml(sanitize(first.html)));

  // What follows the caret goes along.
  range.setEnd(caretRow, caretRow.childNodes.length);
  const rest = range.extractContents();
  const hasRest = !isBlank(rest);
  if (isBlank(caretRow)) {
    caretRow.replaceChildren();
    setMarks(caretRow, first.marks);
  }
  caretRow.append(sanitize(first.html));

  const added = others.map(({ level, html, marks }) => {
    const row = document.createElement("div");
    setMarks(row, marks);
    row.style.setProperty("--level", String(levelOf(caretRow) + (Number(level) || 0)));
    row.append(sanitize(html));
    return row;
  });
  caretRow.after(...added);
  const last = added.at(-1) ?? caretRow;
  const caret = last.childNodes.length;
  if (hasRest) last.append(rest);
  for (const row of [caretRow, ...added]) if (!row.firstChild) row.append(document.createElement("br"));
  getSelection()?.collapse(last, caret);
  tidyOutline();
  if (hasRest) reveal(last);
  else leaveHiddenRow();
}
