// Rows on the clipboard keep their levels: as they are for outlines, as a nested list and as tabs for everybody else.
import { getSelectedRows, includeFoldedRows, levelOf } from "./outline.ts";
import { exec, getRange, readLines, sanitize, toHtml } from "./pageDom.ts";

const ROWS_TYPE = "text/orv-outline";
const ROW_MARKS = ["class", "data-heading"];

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

function toRows(text: string, level = 0): CopiedRow[] {
  return text.split("\n").map((line) => {
    const [, tabs = "", content = ""] = /^(\t*)(.*)$/.exec(line) ?? [];
    return { level: level + tabs.length, html: toHtml(document.createTextNode(content)) };
  });
}

/** The lines of a page, each as deep as the lists around it. */
function readLists(root: ParentNode & Node, level: number): CopiedRow[] {
  const rows: CopiedRow[] = [];
  let lines = document.createElement("div");
  const flush = () => {
    const text = readLines(lines).replace(/^\s+|\s+$/gm, "");
    if (text) rows.push(...toRows(text, Math.max(level, 0)));
    lines = document.createElement("div");
  };
  for (const node of Array.from(root.childNodes)) {
    const isList = node instanceof Element && node.matches("ol, ul");
    if (isList || (node instanceof Element && node.querySelector("ol, ul"))) {
      flush();
      rows.push(...readLists(node, isList ? level + 1 : level));
    } else lines.append(node);
  }
  flush();
  return rows;
}

function readRows(data: DataTransfer): CopiedRow[] {
  const text = data.getData("text/plain").replace(/\r\n?/g, "\n");
  const own = data.getData(ROWS_TYPE);
  if (own) return JSON.parse(own) as CopiedRow[];
  const html = data.getData("text/html");
  const lists = html && !text.includes("\t") ? sanitize(html) : undefined;
  return lists?.querySelector("li li, ul ul, ol ol, ul ol, ol ul") || !text
    ? readLists(lists ?? sanitize(html), -1)
    : toRows(text);
}

function setMarks(row: HTMLElement, marks: CopiedRow["marks"] = {}): void {
  for (const name of ROW_MARKS) if (typeof marks[name] === "string") row.setAttribute(name, marks[name]);
}

/** Puts rows at the caret, relative to its row. It is one step of the browser's undo, which joins texts with typing. */
export function pasteRows(data: DataTransfer): void {
  const [first, ...others] = readRows(data);
  const [caretRow] = getSelectedRows();
  const range = getRange();
  if (!first || !caretRow || !range) return;
  if (others.length === 0) return exec("insertHTML", toHtml(sanitize(first.html)));

  const elements = [first, ...others].map(({ level, html, marks }) => {
    const row = document.createElement("div");
    setMarks(row, marks);
    row.style.setProperty("--level", String(levelOf(caretRow) + (Number(level) || 0)));
    row.append(sanitize(html));
    if (!row.firstChild) row.append(document.createElement("br"));
    return row;
  });
  const before = new Range();
  before.selectNodeContents(caretRow);
  before.setEnd(range.startContainer, range.startOffset);
  if (before.toString()) return exec("insertHTML", toHtml(...elements));
  // Into a row with nothing before the caret, the browser would put whole rows.
  const filler = document.createElement("span");
  filler.textContent = "x";
  const [end, endOffset] = [range.endContainer, range.endOffset];
  caretRow.prepend(filler);
  getSelection()?.setBaseAndExtent(caretRow, 1, end, end === caretRow ? endOffset + 1 : endOffset);
  exec("insertHTML", toHtml(...elements));
  filler.remove();
  setMarks(caretRow, first.marks);
}

/** After an undo of such a paste the caret stands behind the line break that fills an empty row. */
export function returnToEmptyRow(): void {
  const { startContainer: row, startOffset } = getRange() ?? {};
  if (startOffset === 1 && row?.childNodes.length === 1 && row.firstChild instanceof HTMLBRElement)
    getSelection()?.collapse(row, 0);
}
