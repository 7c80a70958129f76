import type { TextAttributes, TextOp } from "../doc/DocData.ts";
import { boxToText, getGapBefore } from "../text/boxToText.ts";
import { hidePlainSigns } from "./plainSigns.ts";
import {
  escapeInline,
  escapeLineStarts,
  INLINE_BREAK,
  isFormula,
  SCRIPT_TAGS,
  SEPARATOR,
  toReference,
  writeAddress,
  writeCodeSpan,
  writeFormula,
} from "./markdownSyntax.ts";

/** Text with the marks and the link that the dialect can give it, or a box that is written already. */
interface Run {
  text: string;
  /** The signs before it. Behind it they stand the other way round. */
  mark: string;
  isCode?: boolean;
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
  return !run.mark && !run.isCode && !run.link && !run.tag && !run.isBox;
}

function textOf(value: unknown): string {
  return typeof value === "string" ? value : "";
}

function markOf(attributes: TextAttributes): string {
  const signs = { "style-strikethrough": "~~", "style-bold": "**", "style-italic": "*" };
  return Object.entries(signs)
    .map(([style, sign]) => (attributes[style] ? sign : ""))
    .join("");
}

function endOf(mark: string): string {
  return mark.startsWith("~~") ? `${mark.slice(2)}~~` : mark;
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
      return plain(boxToText(box));
  }
}

/** Runs that differ only in what the dialect cannot say become one. */
function addRun(runs: Run[], run: Run): void {
  if (run.text === "") return;
  const last = runs.at(-1);
  const isSame =
    last?.mark === run.mark && !last.isCode === !run.isCode && last.link === run.link && last.tag === run.tag;
  if (isSame && !last.isBox && !run.isBox) last.text += run.text;
  else runs.push(run);
}

/** Whether a delimiter between this character and punctuation still opens or closes. */
function allowsPunctuation(neighbour: string | undefined): boolean {
  return neighbour === undefined || (EDGE_CHAR.test(neighbour) && !"*_~".includes(neighbour));
}

/** A mark does not open before a blank, nor between a letter and punctuation; closing is the mirror of that. */
function isOutside(char: string, neighbour: string | undefined): boolean {
  return /\s/.test(char) || (EDGE_CHAR.test(char) && !allowsPunctuation(neighbour));
}

function splitStart(text: string, before?: string): [head: string, rest: string] {
  let length = 0;
  for (const char of text) {
    // "*.txt" are files.
    if (char !== "." && !isOutside(char, length > 0 ? text[length - 1] : before)) break;
    length += char.length;
  }
  return [text.slice(0, length), text.slice(length)];
}

function splitEnd(text: string, after?: string): [rest: string, tail: string] {
  let length = text.length;
  for (const char of Array.from(text).reverse()) {
    if (!isOutside(char, length < text.length ? text[length] : after)) break;
    length -= char.length;
  }
  return [text.slice(0, length), text.slice(length)];
}

function isEmphasis(run: Run | undefined): boolean {
  return run !== undefined && run.mark !== "" && !run.link;
}

/** Text and code beside each other stand between one pair of marks. */
function sharesMark(run: Run | undefined, next: Run | undefined): boolean {
  return isEmphasis(run) && run?.mark === next?.mark && !next?.link && !run?.tag && !next?.tag;
}

/** The character that a mark around the run would meet. A tag, code or a link is as good as a blank. */
function edgeOf(run: Run, other: Run | undefined, at: 0 | -1): string | undefined {
  return other && !run.tag && !other.tag && !other.isCode && !other.link && !other.isBox
    ? other.text.at(at)
    : undefined;
}

/** Moves what a mark cannot hold at its edges into the text beside it. */
function trimMarks(runs: Run[]): Run[] {
  const trimmed: Run[] = [];
  runs.forEach((run, index) => {
    const [previous, next] = [runs[index - 1], runs[index + 1]];
    if (!isEmphasis(run) || run.isCode || !HAS_EDGE_CHAR.test(run.text)) return addRun(trimmed, { ...run });
    let [head, text, tail] = ["", run.text, ""];
    if (!sharesMark(previous, run)) [head, text] = splitStart(text, edgeOf(run, previous, -1));
    if (!sharesMark(run, next)) [text, tail] = splitEnd(text, edgeOf(run, next, 0));
    for (const part of [plain(head, run.tag), { ...run, text }, plain(tail, run.tag)]) addRun(trimmed, part);
  });
  return trimmed;
}

function sharesLink(run: Run | undefined, next: Run | undefined): boolean {
  return Boolean(run?.link) && run?.link === next?.link && !run?.tag && !next?.tag;
}

/** One link for all runs from here on that have it. */
function writeLink(runs: Run[], escape: (text: string) => string): string {
  const end = runs.findIndex((run, index) => index > 0 && !sharesLink(runs[index - 1], run));
  const label = runs.slice(0, end < 0 ? undefined : end).map(({ text, mark, isCode }) => {
    // Code has no escapes, and these signs would end the label.
    const isText = isCode && /[[\]`\\]/.test(text);
    return { ...plain(text), mark: isText ? "" : mark, isCode: isCode && !isText };
  });
  // A reader unescapes the brackets of a link's text before it reads that text.
  const escapeLabel = (part: string) =>
    escape(part).replace(/\\?([^])/g, (pair, char: string) => ("[]".includes(char) ? toReference(char) : pair));
  return `[${writeRuns(trimMarks(label), escapeLabel)}](${writeAddress(runs[0]?.link ?? "")})`;
}

/** Between some neighbours a mark would be read as text: a star between two figures, a bold code span beside a letter. */
function keepApart(before: string, written: string, after: string): string {
  const seen = hidePlainSigns(before + written + after, () => true);
  const isCut = (neighbour: string) => neighbour !== "" && !allowsPunctuation(neighbour);
  const [, tex] = /^\$([^`].*)\$$/.exec(written) ?? [];
  const endsBadly = tex ? !isFormula(tex, after) : /`[*~]+$/.test(written) && isCut(after);
  const isOpenHidden = seen[before.length] !== written[0];
  const isEndHidden = seen[seen.length - after.length - 1] !== written.at(-1);
  return (
    (isOpenHidden || (/^[*~]+`/.test(written) && isCut(before)) ? SEPARATOR : "") +
    written +
    (isEndHidden || endsBadly ? SEPARATOR : "")
  );
}

function writeRuns(runs: Run[], escape: (text: string) => string): string {
  let markdown = "";
  /** Where the marks that are open began, and the character before them. */
  let markStart = 0;
  let before = "";
  runs.forEach((run, index) => {
    const [previous, next] = [runs[index - 1], runs[index + 1]];
    if (sharesLink(previous, run)) return;
    const after = edgeOf(run, next, 0) ?? "";
    const opens = isEmphasis(run) && !sharesMark(previous, run);
    const isMath = (box: Run | undefined) => box?.isBox && box.text.startsWith("$");
    if ((opens && isEmphasis(previous)) || (isMath(previous) && isMath(run))) markdown += SEPARATOR;
    if (run.tag) markdown += `<${run.tag}>`;
    if (opens || run.isBox) before = edgeOf(run, previous, -1) ?? "";
    if (opens) {
      markStart = markdown.length;
      markdown += run.mark;
    }
    if (run.isBox) markdown += keepApart(before, run.text, after);
    else if (run.link) markdown += writeLink(runs.slice(index), escape);
    else markdown += run.isCode ? writeCodeSpan(run.text) : escape(run.text);
    if (isEmphasis(run) && !sharesMark(run, next)) {
      const marked = markdown.slice(markStart) + endOf(run.mark);
      markdown = markdown.slice(0, markStart) + keepApart(before, marked, after);
    }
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
      if (insert) {
        addRun(runs, plain(getGapBefore(attributes, runs.at(-1)?.text)));
        addRun(runs, boxToRun(attributes, escape));
      }
      continue;
    }
    const lines = /[\r\n]/.test(insert) ? insert.split(/\r\n?|\n/) : [insert];
    lines.forEach((text, index) => {
      if (index > 0) addRun(runs, plain("\n"));
      addRun(runs, {
        text,
        mark: markOf(attributes),
        isCode: attributes["style-code"] === true,
        link: textOf(attributes.link),
        tag: tagOf(attributes),
      });
    });
  }
  const markdown = writeRuns(trimMarks(runs), escape);
  return escapeText ? escapeLineStarts(protectLines(markdown)) : markdown;
}
