// What the application reads from the Markdown of a lite note.
import { Lexer, type MarkedToken, type Token } from "marked";
import { getMarkdownFromHtml } from "../../../base/index.ts";
import { htmlDecode } from "../../../commons/index.ts";

/**
 * Escapes come first: an escaped backquote opens no code, and must not hide the picture that follows it. A fence may stand
 * in items and quotes, and ends at a line of as many marks or more, or with the text.
 */
const ESCAPE_OR_CODE =
  /\\[\\`]|(?=[`~]{3})(?<=^[ \t>*+\-\d.)]*)(?<fence>`{3,}(?=[^`\n]*$)|~{3,})[^]*?(?:\n[ \t>]*\k<fence>[`~]*[ \t]*$|$(?![^]))|(?<!`)(?<ticks>`+)(?!`)[^\n]*?(?<!`)\k<ticks>(?!`)/gm;
const OWN_ADDRESS = /(?:\]\(|^ {0,3}\[[^[\]\n]+\]:)\s*<?index_files\/([^)>\n]*)|\ssrc=["']?index_files\/([^"'>\s]*)/gim;

/** The note's own pictures and files, each once, in the order of the text. Those quoted in code don't count. */
export function getResourcesFromMarkdown(markdown = ""): { name: string }[] {
  const addresses = markdown.replace(ESCAPE_OR_CODE, "\n").matchAll(OWN_ADDRESS);
  const names = Array.from(
    addresses,
    ([, inLink, inTag = ""]) => inLink?.replace(/\s+(?:=[^.]*|["'(].*)?\s*$/, "") ?? inTag,
  );
  return Array.from(new Set(names), (name) => ({ name }));
}

/** Gives pictures and files other addresses, and leaves the rest of the text as it was written. */
export function replaceAddresses(markdown: string, addresses: ReadonlyMap<string, string>): string {
  if (addresses.size === 0) return markdown;
  // Any punctuation may be escaped.
  const toPattern = (address: string) =>
    address.replace(/[!-/:-@[-`{-~]/g, (char) => (char === "&" ? "(?:&amp;|\\\\?&)" : `\\\\?\\${char}`));
  const longestFirst = [...addresses.keys()].sort((a, b) => b.length - a.length);
  const place = String.raw`(?:\]\(\s*<?|^ {0,3}\[[^\]\n]+\]:\s*<?|\ssrc=["']?)`;
  const pattern = new RegExp(
    `${ESCAPE_OR_CODE.source}|(${place})(${longestFirst.map(toPattern).join("|")})(?=[\\s)>"']|$)`,
    "gim",
  );
  const unescape = (text: string) => text.replace(/\\([!-/:-@[-`{-~])/g, "$1").replaceAll("&amp;", "&");
  return markdown.replace(pattern, (match, _fence, _ticks, before?: string, found?: string) => {
    const address = found && (addresses.get(found) ?? addresses.get(unescape(found)));
    return before && address ? before + address : match;
  });
}

function joinText(tokens: Token[], separator: string): string {
  return (tokens as MarkedToken[])
    .filter(({ type }) => type !== "space")
    .map(textOf)
    .join(separator);
}

function textOf(token: MarkedToken): string {
  switch (token.type) {
    case "list":
      return joinText(token.items, "\n");
    case "list_item":
    case "blockquote":
      return joinText(token.tokens, "\n");
    case "table":
      return [token.header, ...token.rows]
        .map((row) => row.map((cell) => joinText(cell.tokens, "")).join(" "))
        .join("\n");
    case "html":
      return htmlDecode(token.text.replace(/<[^>]*>/g, ""));
    case "br":
      return "\n";
    case "code":
    case "codespan":
    case "escape":
    case "image":
      return token.text;
    default:
      if ("tokens" in token && token.tokens) return joinText(token.tokens, "");
      return "text" in token ? htmlDecode(token.text) : "";
  }
}

/** The text without its marks, a line for each block; a picture leaves its alternative text. */
export function markdownToText(markdown: string, { removeTitle = false, title = "" } = {}): string {
  const text = joinText(new Lexer({ gfm: true }).lex(markdown), "\n");
  return removeTitle && title && text.startsWith(`${title}\n`) ? text.slice(title.length).trim() : text;
}

/** False for some other page that shows text, which the lite editor would take for empty and overwrite. */
export function isValidLiteMarkdownHtml(html: string): boolean {
  if (getMarkdownFromHtml(html).trim()) return true;
  const body = html.indexOf("<body");
  const start = body < 0 ? -1 : html.indexOf(">", body);
  const end = html.lastIndexOf("</body>");
  if (start < 0 || end < start) return true;
  return (
    html
      .slice(start + 1, end)
      .replace(/<[^>]*>?/g, "")
      .trim() === ""
  );
}
