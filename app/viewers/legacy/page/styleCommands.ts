// What the style palette's commands do in each kind of note, and which of them are on at the caret.
import { escape } from "es-toolkit";
import { FontBackgroundColorArr, FontColorArr } from "../../../editorext/palette/paletteColors.ts";
import type { NoteCommandStatus } from "../../../store/slices/NoteViewsSlice.ts";
import { query } from "./host.ts";
import { getSelectedRows, setRowHeading, shiftRows } from "./outline.ts";
import {
  exec,
  getCaretElement,
  getRange,
  goToLineEdge,
  isCommandOn,
  keepCaret,
  PASSING_MARKS,
  readCommandValue,
  select,
} from "./pageDom.ts";
import { fitFrame } from "./pageView.ts";
import type { CommandParams, KeyedPicture } from "./protocol.ts";

type Commands = Record<string, (params: CommandParams) => unknown>;

const LINE = "li, p, div, h1, h2, h3, h4, h5, h6, td, th, pre, body";
const CHECKBOX = "input[type=checkbox]";
const BACKGROUNDS = [...FontBackgroundColorArr.light, ...FontBackgroundColorArr.dark];
const kind = query.get("readerType");

function headings(set: (level: number) => void): Commands {
  const entries = [1, 2, 3, 4, 5].map((level) => [`heading${level}`, () => set(level)] as const);
  return { ...Object.fromEntries(entries), bodyText: () => set(0) };
}

function setColor(command: string, color: string | undefined): void {
  if (!color) return;
  exec("styleWithCSS", "true");
  exec(command, color);
  const place = getRange()?.cloneRange();
  const end = () => {
    const now = getRange();
    // At a caret the colour comes with the next words. As markup without CSS, "inherit" would be dark red.
    if (now?.collapsed && now.startContainer === place?.startContainer && now.startOffset === place.startOffset) return;
    document.removeEventListener("selectionchange", end);
    exec("styleWithCSS", "false");
  };
  document.addEventListener("selectionchange", end);
  end();
}

/** The key of the palette's colour at the caret, if it is one of these. */
function readColor(command: string, colors: typeof FontColorArr): string | undefined {
  const shown = readCommandValue(command);
  return colors.find(({ value }) => {
    const parts = [1, 3, 5].map((start) => Number.parseInt(value.slice(start, start + 2), 16));
    return shown === `rgb(${parts.join(", ")})`;
  })?.key;
}

const readBackground = () => readColor("backColor", BACKGROUNDS);

function getLineCheckbox(): Element | null | undefined {
  return getCaretElement()?.closest(LINE)?.querySelector(`:scope > ${CHECKBOX}`);
}

function toggleCheckbox(): void {
  const box = getLineCheckbox();
  if (box) getRange()?.selectNode(box);
  else goToLineEdge("backward");
  if (box) exec("delete");
  else exec("insertHTML", '<input type="checkbox">');
  goToLineEdge("forward");
}

/** The browser would leave the caret at the start of the line. */
const toggleList = (command: string) => keepCaret(() => exec(command));

function clearList(): void {
  if (getLineCheckbox()) toggleCheckbox();
  for (const list of ["insertOrderedList", "insertUnorderedList"]) if (isCommandOn(list)) toggleList(list);
}

function insertTable({ cols = 5, rows = 4 }: CommandParams): void {
  const row = `<tr>${"<td><br></td>".repeat(cols)}</tr>`;
  exec("insertHTML", `<table style="width: 100%"><tbody>${row.repeat(rows)}</tbody></table><div><br></div>`);
  // The caret is in the line below.
  const firstCell = getCaretElement()?.previousElementSibling?.querySelector("td");
  if (firstCell) getSelection()?.collapse(firstCell, 0);
}

function insertImages({ images = [] }: CommandParams): void {
  const sources = images as string[];
  for (const src of sources) exec("insertHTML", `<img src="${escape(src)}">`);
  const last = document.querySelector(`img[src="${CSS.escape(sources.at(-1) ?? "")}"]`);
  const show = () => {
    fitFrame();
    last?.scrollIntoView({ block: "nearest" });
  };
  // It had no height yet.
  last?.addEventListener("load", show, { once: true });
}

function insertAttachments({ attachments = [] }: CommandParams): void {
  for (const { attGuid, name } of attachments) {
    const address = `orv://open_attachment?guid=${attGuid}`;
    if (kind === "markdown") exec("insertText", `[${name.replace(/[\\[\]]/g, String.raw`\$&`)}](${address}) `);
    else exec("insertHTML", `<a href="${address}">${escape(name)}</a>&nbsp;`);
  }
}

/** A picture that could not be fetched keeps its address. */
function pointAtStoredImages({ images = [] }: CommandParams): void {
  for (const { key, src } of images as KeyedPicture[]) {
    const picture = document.querySelector(`img[${PASSING_MARKS.upload}="${CSS.escape(key)}"]`);
    if (src) picture?.setAttribute("src", src);
  }
}

const PICTURE_COMMANDS: Commands = {
  insertImage: insertImages,
  insertAttachments,
  uploadImagesBySrcFinished: pointAtStoredImages,
};

const TEXT_COMMANDS: Commands = {
  bold: () => exec("bold"),
  italic: () => exec("italic"),
  underline: () => exec("underline"),
  textColor: ({ color }) => setColor("foreColor", color),
  // The palette also names one that is on, to take it off.
  backgroundColor: ({ color, colorName }) =>
    setColor("hiliteColor", colorName === readBackground() ? "initial" : color),

  clearColor: () => setColor("foreColor", "inherit"),
  clearBackground: () => setColor("hiliteColor", "initial"),
  clearFormat: () => exec("removeFormat"),
  unlink: () => exec("unlink"),
};

const HTML_COMMANDS: Commands = {
  ...TEXT_COMMANDS,
  ...headings((level) => exec("formatBlock", level ? `h${level}` : "div")),
  unorderedList: () => toggleList("insertUnorderedList"),
  orderedList: () => toggleList("insertOrderedList"),
  checkedBox: toggleCheckbox,
  table: insertTable,
  clearList,
  alignLeft: () => exec("justifyLeft"),
  alignCenter: () => exec("justifyCenter"),
  alignRight: () => exec("justifyRight"),
  indent: () => exec("indent"),
  outdent: () => exec("outdent"),
  code: () => exec("formatBlock", getCaretElement()?.closest("pre") ? "div" : "pre"),
};

const OUTLINE_COMMANDS: Commands = {
  ...TEXT_COMMANDS,
  ...headings(setRowHeading),
  indent: () => shiftRows(1),
  outdent: () => shiftRows(-1),
};

function wrapSource(before: string, after = before): void {
  const text = getSelection()?.toString() ?? "";
  exec("insertText", before + text + after);
  if (!text) for (let left = after.length; left > 0; left--) getSelection()?.modify("move", "backward", "character");
}

/** Rewrites the start of the caret's line of Markdown. */
function editLineStart(old: RegExp, mark: string): void {
  const selection = getSelection();
  const place = getRange()?.cloneRange();
  goToLineEdge("backward");
  goToLineEdge("forward", "extend");
  const line = selection?.toString().replaceAll("\u00a0", " ") ?? "";
  selection?.collapseToStart();
  const { length } = old.exec(line)?.[0] ?? "";
  for (let left = length; left > 0; left--) selection?.modify("extend", "forward", "character");
  if (mark) exec("insertText", mark);
  else if (length > 0) exec("delete");
  const start = getRange();
  if (place && start && place.compareBoundaryPoints(Range.START_TO_START, start) > 0) select(place);
}

const setLineMark = (mark: string) => editLineStart(/^(#{1,6}|[-*+]( \[[ x]\])?|\d+\.) /, mark);

const MARKDOWN_COMMANDS: Commands = {
  ...headings((level) => setLineMark(level ? `${"#".repeat(level)} ` : "")),
  bold: () => wrapSource("**"),
  italic: () => wrapSource("*"),
  underline: () => wrapSource("<u>", "</u>"),
  code: () => wrapSource("`"),
  table: ({ cols = 5, rows = 4 }) => {
    const row = (cell: string) => `\n${`| ${cell} `.repeat(cols)}|`;
    exec("insertText", `\n${row("")}${row("---")}${row("").repeat(rows - 1)}\n`);
  },
  unorderedList: () => setLineMark("- "),
  orderedList: () => setLineMark("1. "),
  checkedBox: () => setLineMark("- [ ] "),
  clearList: () => setLineMark(""),
  indent: () => editLineStart(/^/, "    "),
  outdent: () => editLineStart(/^ {1,4}/, ""),
};

const COMMANDS = new Map(
  Object.entries({
    ...PICTURE_COMMANDS,
    ...(kind === "markdown" ? MARKDOWN_COMMANDS : kind === "outline" ? OUTLINE_COMMANDS : HTML_COMMANDS),
  }),
);

/** Does nothing for a command that this kind of note lacks. */
export function runCommand(name: string, params: CommandParams = {}): void {
  COMMANDS.get(name)?.(params);
}

export function readCommandStatus(): NoteCommandStatus {
  if (kind === "markdown") return { align: "disabled", textColor: "disabled", backgroundColor: "disabled" };
  const heading =
    kind === "outline"
      ? getSelectedRows()[0]?.dataset.heading
      : getCaretElement()?.closest("h1, h2, h3, h4, h5")?.localName[1];
  return {
    heading: Number(heading) || undefined,
    bold: isCommandOn("bold"),
    italic: isCommandOn("italic"),
    underline: isCommandOn("underline"),
    unorderedList: isCommandOn("insertUnorderedList"),
    orderedList: isCommandOn("insertOrderedList"),
    checkbox: Boolean(getLineCheckbox()),
    textColor: readColor("foreColor", FontColorArr),
    backgroundColor: readBackground(),
    align: isCommandOn("justifyCenter") ? "center" : isCommandOn("justifyRight") ? "right" : "left",
  };
}
