import { decodeEntities } from "./pageText.ts";

const FENCE = /^\s*(?:`{3,}|~{3,})/;
/** Rules, the lines under headings and below the first row of a table, and the addresses of links. */
const SIGNS_ONLY = /^[\s|:=*_-]*$|^\s*\[[^\]]+\]:/;
/** Of quotes, lists, boxes and headings. */
const LINE_START = /^(?:\s*(?:>|[-+*](?=\s)|\[[ x]\](?=\s)|\d{1,9}[.)](?=\s)|#{1,6}(?=\s)))+/i;
const ADDRESS = String.raw`\((?:[^()]|\([^()]*\))*\)`;
/** Each alternative ends at the next sign of its kind, so that a text of any form takes linear time. */
const INLINE = new RegExp(
  [
    String.raw`\\([!-/:-@[-\x60{-~])`,
    String.raw`(\x60{1,8})([^\x60]+)\2`,
    String.raw`!\[[^[\]]*\]${ADDRESS}`,
    String.raw`\[(?=!\[|[^[\]]*\]\()`,
    String.raw`\]${ADDRESS}`,
    String.raw`</?([a-z][\w-]*)(?![\w-])[^<>]*>`,
    // One that nothing closes is a part of a name, as in "/_next/".
    String.raw`(?<![\p{L}\p{N}_])_+(?=[^\s_][^_]*(?:(?<=[\p{L}\p{N}])_+(?=[\p{L}\p{N}])[^_]*)*(?<=\S)_+(?![\p{L}\p{N}_]))`,
    String.raw`(?<=\S)_+(?![\p{L}\p{N}])`,
    String.raw`(?<!\*)\*+(?=[^\s*])|(?<=[^\s*])\*+|~~`,
  ].join("|"),
  "giu",
);

/**
 * The words of a Markdown text, a line each, without its signs and the names of its pictures, which nobody reads or
 * searches for. It is no converter: what a sign means in its place doesn't matter here.
 */
export function markdownText(source: string): { lines: string[]; startsWithTitle: boolean } {
  // Any other "<word>" is what somebody has written.
  const closedTags = new Set(["br", "hr", "img"]);
  for (const [, tag = ""] of source.matchAll(/<\/([a-z][\w-]*)\s*>/gi)) closedTags.add(tag.toLowerCase());
  const readInline = (line: string) =>
    decodeEntities(
      line.replaceAll(INLINE, (whole, escaped?: string, _ticks?: string, code?: string, tag?: string) =>
        tag && !closedTags.has(tag.toLowerCase()) ? whole : (escaped ?? code ?? ""),
      ),
    );

  const lines: string[] = [];
  let isCode = false;
  for (const line of source.trimStart().split("\n")) {
    if (FENCE.test(line)) isCode = !isCode;
    else if (isCode) lines.push(line);
    else if (!SIGNS_ONLY.test(line)) lines.push(readInline(line.replace(LINE_START, "").replaceAll("|", " ")));
  }
  return { lines, startsWithTitle: /^\s*#\s/.test(source) };
}
