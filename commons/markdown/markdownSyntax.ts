// How text, code and addresses are written so that a Markdown reader takes none of it for markup.

/** A line break that ends no line. */
export const INLINE_BREAK = "&#10;";

/** Reads as nothing. Keeps neighbours apart: the delimiters of two texts, and two lists. */
export const SEPARATOR = "<!---->";

/** The styles that Markdown has no signs for, by the tag that stands for them. */
export const SCRIPT_TAGS: Readonly<Record<string, string>> = { sup: "style-super", sub: "style-sub" };

/**
 * "<" is safe only before a blank: anything up to a later ">" would hide the marks in between. "_" in a word is none, nor
 * are the brackets of "[^1]" and "[!NOTE]".
 */
const INLINE_MARKS = /\[[\^!][a-z\d]+\](?=[\s.,]|$)|[\\*`~$[\]]|(?<![a-z\d])_|_(?![a-z\d])|<(?! )|&(?=#?\w+;)/gi;

/** The start of a list item, heading, quote, rule, heading underline or table rule. */
const BLOCK_MARKS =
  /^([ \t]*)(?:(?=[-=>]|\+(?:[ \t]|$)|#{1,6}(?:\s|$)|[|:][|: \t]*-[-|: \t]*$)|(\d+)(?=[.)](?:[ \t]|$)))/gm;

export function escapeInline(text: string): string {
  const escaped = text.replace(INLINE_MARKS, (mark) => (mark.length > 1 ? mark : `\\${mark}`));
  // With a backslash "D:_old" would be read as a path.
  return escaped.replace(/(?<=\b[a-z]:)\\_/gi, "&#95;");
}

export function escapeLineStarts(markdown: string): string {
  // After an escape, a blank and "#" would begin a tag.
  return markdown.replace(BLOCK_MARKS, "$1$2\\").replace(/^([ \t]*\d*\\.\s)#/gm, "$1\\#");
}

/** For text that may stand anywhere in a line, the start included. */
export function escapeMarkdownText(text: string): string {
  return escapeLineStarts(escapeInline(text));
}

/** In a table's cell these are text: "- 12 €", "+5", "-", "> 100", ">= 5", "# 4" and "#". */
const CELL_SIGN = String.raw`(?:[-+](?! \[[ x]\](?: |$))|[>#](?= ?[\d=]|$))`;
const CELL_SIGNS = new RegExp(`^${CELL_SIGN}`, "gim");
const ESCAPED_CELL_SIGNS = new RegExp(String.raw`^\\(?=${CELL_SIGN})`, "gim");

export function escapeCellSigns(cell: string): string {
  return cell.replace(CELL_SIGNS, "\\$&");
}

export function unescapeCellSigns(cell: string): string {
  return cell.replace(ESCAPED_CELL_SIGNS, "");
}

/** A character reference, for white space that a reader would drop or act on. */
export function toReference(char: string): string {
  return `&#${char.codePointAt(0)};`;
}

export function writeHeading(level: number, content: string): string {
  // A last run of "#" would be read as decoration.
  const line = content.replaceAll("\n", INLINE_BREAK).replace(/(^|\s)(?=#+\s*$)/, "$1\\");
  // Markdown has six levels. With more signs it would be read as text.
  return `${"#".repeat(Math.min(level, 6))} ${line}`;
}

function backquotesAround(code: string, least: number): string {
  const longest = (code.match(/`+/g) ?? []).reduce((length, run) => Math.max(length, run.length), 0);
  return "`".repeat(Math.max(least, longest + 1));
}

export function writeCodeSpan(code: string): string {
  const fence = backquotesAround(code, 1);
  // A reader takes one blank off each side when both have one.
  const pad = /^`|`$/.test(code) || (code.startsWith(" ") && code.endsWith(" ") && /[^ ]/.test(code)) ? " " : "";
  return fence + pad + code + pad + fence;
}

/** How no formula begins: "5$, 6$", "$HOME/bin:$PATH", "^a$|^b$", "grep 'a$' b | sed 's/$/;/'". But "$]0, 1[$" is one. */
const NO_FORMULA = /^(?:[\s,;:)/'"]|\. |\|\^|\](?![-+(\\\w][^,;[\]]*[,;][^[\]]+[[\]]))/;
/** "$5 and US$ 6", "$5 per item, 10$ in total". But "$2 sin x$" is a formula. */
const PRICE = /^\d[\d.,]* \p{L}{2,} \p{L}[\p{L}:]/u;

/** Prices and variables are none: "$5 and $6", "${a}${b}". But "$n$th" is one. */
export function isFormula(tex: string, next: string): boolean {
  if (NO_FORMULA.test(tex) || PRICE.test(tex) || /[\s\\]$/.test(tex) || /[\d{]/.test(next)) return false;
  return !/[a-z_(]/i.test(next) || !/^[a-z]{2}|[^\w)}\]'|!]$/i.test(tex);
}

/** An inline formula. */
export function writeFormula(tex: string): string {
  // A "%" at a line's end hides the break, and would hide all that follows in the same line.
  const line = tex.trim().replace(/(?:(?<!(?:^|[^\\])\\)%)?(?:\r?\n|\r)/g, " ");
  return line && `$${/[$`]/.test(line) || !isFormula(line, "") ? writeCodeSpan(line) : line}$`;
}

export function writeFence(info: string, code: string): string {
  const fence = backquotesAround(code, 3);
  return `${fence}${info}\n${code}\n${fence}`;
}

function percentEncode(char: string): string {
  return `%${char.charCodeAt(0).toString(16).toUpperCase().padStart(2, "0")}`;
}

/** An address for the parentheses of a link. What would end it early is percent-encoded. */
export function writeAddress(address: string): string {
  if (!/[\s<`()\\]/.test(address)) return address;
  const chars = address
    .trim()
    .replace(/^<|[\t\r\n`]|(?<= )"/g, percentEncode)
    .split("");
  const open: number[] = [];
  chars.forEach((char, index) => {
    if (char === "(") open.push(index);
    else if (char === ")" && open.pop() === undefined) chars[index] = percentEncode(char);
  });
  for (const index of open) chars[index] = percentEncode("(");
  return chars.join("").replaceAll("\\", "\\\\");
}

/** The import takes brackets off the ends of a picture's address, so they are encoded, pairs included. */
export function writeImage(address: string, size = ""): string {
  const safe = /^[[(]|[\])]$/.test(address) ? address.replace(/^\[|\]$|[()]/g, percentEncode) : address;
  return `![image](${writeAddress(safe)}${size})`;
}
