import type { TextAttributes, TextOp } from "../doc/DocData.ts";
import {
  escapeInline,
  escapeLineStarts,
  INLINE_BREAK,
  SCRIPT_TAGS,
  SEPARATOR,
  toReference,
  writeAddress,
  writeCodeSpan,
  writeFormula,
} from "./markdownSyntax.ts";

type Mark = "" | "***" | "**" | "*" | "~~" | "`";

/** Text with the one mark and the link that the dialect can give it, or a box that is written already. */
interface Run {
  text: string;
  mark: Mark;
  link: string;
  /** Stands around all of it. */
  tag: string;
  isBox?: boolean;
}

const EDGE_CHAR = /[\s\p{P}\p{S}]/u;
const HAS_EDGE_CHAR = new RegExp(`^${EDGE_CHAR.source}|${EDGE_CHAR.source}$`, "u");

function plain(text: string, tag = ""): Run {
  return { text, mark: "", link: "", tag };
}

function isPlain(run: Run): boolean {
  return !run.mark && !run.link && !run.tag && !run.isBox;
}

function textOf(value: unknown): string {
  return typeof value === "string" ? value : "";
}

function markOf(attributes: TextAttributes): Mark {
  if (attributes["style-bold"]) return attributes["style-italic"] ? "***" : "**";
  if (attributes["style-italic"]) return "*";
  if (attributes["style-strikethrough"]) return "~~";
  return attributes["style-code"] ? "`" : "";
}

function tagOf(attributes: TextAttributes): string {
  return Object.keys(SCRIPT_TAGS).find((tag) => attributes[SCRIPT_TAGS[tag] ?? ""]) ?? "";
}

function boxToRun(box: TextAttributes, escape: (text: string) => string): Run {
  const written = (text: string) => ({ ...plain(text), isBox: true });
  switch (box.type) {
    case "br":
      return plain("\n");
    case "math":
      return written(writeFormula(textOf(box.tex)));
    case "wiki-link":
      return written(`[[${escape(textOf(box.name))}${box.linkId ? ` id=${textOf(box.linkId)}` : ""}]]`);
    case "tag":
      return written(`#${escape(textOf(box.text))}#`);
    case "mention":
      return plain(`@${textOf(box.text)}`);
    default:
      return plain(textOf(box.text));
  }
}

/** Runs that differ only in what the dialect cannot say become one. */
function addRun(runs: Run[], run: Run): void {
  if (run.text === "") return;
  const last = runs.at(-1);
  const isSame = last?.mark === run.mark && last.link === run.link && last.tag === run.tag;
  if (isSame && !last.isBox && !run.isBox) last.text += run.text;
  else runs.push(run);
}

/** Whether a delimiter between this character and punctuation still opens or closes. */
function allowsPunctuation(neighbour: string | undefined): boolean {
  return neighbour === undefined || (EDGE_CHAR.test(neighbour) && !"*_~".includes(neighbour));
}

/** A mark does not open before a blank, nor between a letter and punctuation; closing is the mirror of that. */
function splitEdges(text: string, before: string | undefined, after: string | undefined): [string, string, string] {
  const chars = Array.from(text);
  const isOutside = (char: string | undefined, neighbour: string | undefined) =>
    char !== undefined && (/\s/.test(char) || (EDGE_CHAR.test(char) && !allowsPunctuation(neighbour)));
  let start = 0;
  while (isOutside(chars[start], start === 0 ? before : chars[start - 1]?.at(-1))) start++;
  let end = chars.length;
  while (end > start && isOutside(chars[end - 1], end === chars.length ? after : chars[end]?.[0])) end--;
  return [chars.slice(0, start).join(""), chars.slice(start, end).join(""), chars.slice(end).join("")];
}

/** Moves what a mark cannot hold at its edges into the text beside it. */
function trimMarks(runs: Run[]): Run[] {
  const trimmed: Run[] = [];
  runs.forEach((run, index) => {
    if (!isEmphasis(run) || !HAS_EDGE_CHAR.test(run.text)) return addRun(trimmed, { ...run });
    // A tag between two texts is as good as a blank.
    const textBeside = (other: Run | undefined) =>
      other && !run.tag && !other.tag && (isPlain(other) || isEmphasis(other)) ? other.text : undefined;
    const [head, text, tail] = splitEdges(
      run.text,
      textBeside(runs[index - 1])?.at(-1),
      textBeside(runs[index + 1])?.[0],
    );
    for (const part of [plain(head, run.tag), { ...run, text }, plain(tail, run.tag)]) addRun(trimmed, part);
  });
  return trimmed;
}

function isEmphasis(run: Run): boolean {
  return run.mark !== "" && run.mark !== "`" && !run.link;
}

function writeLink({ text, mark, link }: Run, escape: (text: string) => string): string {
  // A reader unescapes the brackets of a link's text before it reads that text.
  const escapeLabel = (part: string) =>
    escape(part).replace(/\\(.)/gs, (pair, char: string) => ("[]".includes(char) ? toReference(char) : pair));
  let label = escapeLabel(text);
  if (mark === "`") {
    if (!/[[\]`\\]/.test(text)) label = writeCodeSpan(text);
  } else if (mark) {
    const [head, core, tail] = splitEdges(text, undefined, undefined);
    if (core) label = escape(head) + mark + escapeLabel(core) + mark + escape(tail);
  }
  return `[${label}](${writeAddress(link)})`;
}

function writeRuns(runs: Run[], escape: (text: string) => string): string {
  let markdown = "";
  runs.forEach((run, index) => {
    const previous = runs[index - 1];
    const next = runs[index + 1];
    const isMath = (box: Run | undefined) => box?.isBox && box.text.startsWith("$");
    if ((previous && isEmphasis(previous) && isEmphasis(run)) || (isMath(previous) && isMath(run)))
      markdown += SEPARATOR;
    if (run.tag) markdown += `<${run.tag}>`;
    if (run.isBox) markdown += run.text;
    else if (run.link) markdown += writeLink(run, escape);
    else if (run.mark === "`") markdown += writeCodeSpan(run.text);
    else markdown += run.mark + escape(run.text) + run.mark;
    if (run.tag) markdown += `</${run.tag}>`;
    // "!" before a bracket would make a picture.
    if (isPlain(run) && run.text.endsWith("!") && (next?.link || next?.text.startsWith("[["))) {
      markdown = `${markdown.slice(0, -1)}\\!`;
    }
  });
  return markdown;
}

/** Besides the marks: a blank and "#" right after an element or an escape would begin a tag, and a tab may become blanks. */
function escapeRun(text: string): string {
  const escaped = escapeInline(text);
  return /[#\t]/.test(text) ? escaped.replace(/(?<=(?:^|\\.|#)\s)#/gs, "\\#").replaceAll("\t", toReference) : escaped;
}

/** An empty line would end the block, and a line break swallows two blanks before it and any after it. */
function protectLines(markdown: string): string {
  if (!markdown.includes("\n")) return markdown;
  return markdown
    .replace(/(?<= ) (?=\n)|(?<=\n)[^\S\n]/g, toReference)
    .replace(/(?<=^|\n)([^\S\n]*)\n|\n(?=[^\S\n]*$)/g, (_break, blanks = "") => `${String(blanks)}${INLINE_BREAK}`);
}

/** One block's text in the inline dialect. With `escapeText`, reading it back gives the same text. */
export function richTextToMarkdown(ops: readonly TextOp[], escapeText: boolean): string {
  const escape = escapeText ? escapeRun : (text: string) => text;
  const runs: Run[] = [];
  for (const { insert, attributes = {} } of ops) {
    if (attributes.box) {
      if (insert) addRun(runs, boxToRun(attributes, escape));
      continue;
    }
    const lines = /[\r\n]/.test(insert) ? insert.split(/\r\n?|\n/) : [insert];
    lines.forEach((text, index) => {
      if (index > 0) addRun(runs, plain("\n"));
      addRun(runs, { text, mark: markOf(attributes), link: textOf(attributes.link), tag: tagOf(attributes) });
    });
  }
  const markdown = writeRuns(trimMarks(runs), escape);
  return escapeText ? escapeLineStarts(protectLines(markdown)) : markdown;
}
