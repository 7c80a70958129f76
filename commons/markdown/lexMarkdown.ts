import { MAX_NESTING } from "../doc/isNestedDeeply.ts";
import { Lexer, type Links, type Token, Tokenizer, type Tokens, type TokensList } from "marked";
import { isFormula } from "./markdownSyntax.ts";
import { hide, hidePlainSigns, isHiding, type MarkupRules, show } from "./plainSigns.ts";

/** What the dialect adds to GitHub's Markdown. */
export type DialectToken =
  | { type: "blockFormula" | "formula" | "underline"; raw: string; text: string }
  | { type: "tag" | "plainDefinition"; raw: string; tokens: Token[] }
  | { type: "wikiLink"; raw: string; tokens: Token[]; linkId: string | undefined }
  | { type: "sizedImage"; raw: string; href: string; width: number };

/** With "$$" inside, the first pair was an inline formula and the last belongs to another. */
const BLOCK_FORMULA = /^\$\$((?:[^$]|\$(?!\$))*)\$\$[ \t]*(?:\n|$)/;
const FORMULA = /^(\$+)([^$\n]+)\$+/;
/** TeX that holds a "$" itself stands in a code span between the two. */
const QUOTED_FORMULA = /^\$(`+)(?!`)(.*?[^`\n])\1\$/;
const UNDERLINE = /^\[([^[\]\n]*)\]\{\.ul\}/;
/** Not the test "[[ -f $file ]]" of a shell. */
const WIKI_LINK = /^\[\[(?! ["$!-])((?:\\.|[^\\\n])*?)\]\]/;
/** "#12, #13" are none. */
const TAG = /^[ \n]#((?:\\.|[^\\#\n])*(?:\\.|[^\\#\s,]))#/;
/** Two signs strike out whatever they stand around, one only whole words: "9:00~10:00" and "~/a host:~/b" are text. */
const STRUCK = /^(?:~~(?=[^\s~])[^]*?[^\s~]~~(?!~)|~(?=[^\s~])[^~\n]*[^\s~([]~(?![\p{L}\p{N}\p{Sc}~/]))/u;
const SIZED_IMAGE = /^!\[[^\]\n]*\]\(((?:[^()\n]|\([^()\n]*\))*?) =(\d*)x\d* *\)/;
const ESCAPE_OR_CODE = /\\[!-/:-@[-`{-~]|(`+)(?!`)[\s\S]*?(?<!`)\1(?!`)/g;

const cover = (covered: string) => "+".repeat(covered.length);

/** For the search of a closing sign: code and escapes hold none. */
function coverCode(source: string): string {
  return /[\\`]/.test(source) ? source.replace(ESCAPE_OR_CODE, cover) : source;
}

/**
 * Plain text stops before whatever may begin an element, "$" and "#" included. Bare addresses begin none, nor does a single
 * "~" behind a word.
 */
const TEXT = /^(?:[`~]+|[^`~])(?:(?= {2,}\n)|[\s\S]*?(?:(?=[\\<![`*_$#]|~~|(?<![\p{L}\p{N}])~|$)|[^ ](?= {2,}\n)))/u;
/** Marks around plain text that begins and ends with a letter or digit: they open and close wherever they stand. */
const PLAIN_EMPHASIS = /^(\*\*?)([\p{L}\p{N}](?:[^\\<[`*\n]*[\p{L}\p{N}])?)\1(?!\*)/u;
const NOTHING = /$./g;
const PLAIN_LINE = /^[^\\<[`*~_$#\n]+$/;

/** The lexer's own link rule, with an address that may hold blanks. */
const LINK = new RegExp(
  Lexer.rules.inline.gfm.link.source.replace(String.raw`[^ \t\n\x00-\x1f]*`, String.raw`(?:\S[^\n]*)?`),
);

/** A link's title may follow on a line of its own. */
const TITLE_BELOW = /\n[ \t]*(?:"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'|\((?:\\.|[^)\\])*\))\s*\)/y;

/**
 * The text up to the last bracket that could close a link at its start; nothing when there is none. On all of the text the
 * rule would try a title at each bracket and quotation mark, again for each link.
 */
function cutToLink(source: string): string | undefined {
  const lineEnd = source.indexOf("\n", source.indexOf("]("));
  TITLE_BELOW.lastIndex = lineEnd;
  if (lineEnd >= 0 && TITLE_BELOW.test(source)) return source.slice(0, TITLE_BELOW.lastIndex);
  const close = source.lastIndexOf(")", lineEnd < 0 ? source.length : lineEnd);
  return close < 0 ? undefined : source.slice(0, close + 1);
}

/** What may begin an element. */
const MARK = /[\\<[`*~_$#]/g;
/** A link, code, a word or a sign. */
const UNIT =
  /!?\[[^[\]\n]{0,500}\]\([^()\n]{0,2000}\)|(`+)(?!`)[^`\n]{0,500}\1(?!`)|<[^<>\n]{1,500}>|[^\s\\<![`*~_$#]+|[^]/g;
const PIECE_LENGTH = 1000;
const MANY_MARKS = 200;

/**
 * For each mark the lexer may search all that follows it in its paragraph. A long paragraph that teems with them is
 * therefore read in pieces, at the price of an element here and there that reaches from one into the next.
 */
function splitCrowded(source: string): string[] {
  if (source.length < 1000) return [source];
  const marks = source.match(MARK)?.length ?? 0;
  if (marks <= MANY_MARKS || marks * source.length <= 1_000_000) return [source];
  const pieces = [""];
  let isMarked = false;
  for (const [unit] of source.matchAll(UNIT)) {
    const piece = pieces.at(-1) ?? "";
    const isFull = piece.length > PIECE_LENGTH && !isMarked && unit.trim() === "";
    if (isFull || piece.length > 3 * PIECE_LENGTH) pieces.push(unit);
    else pieces[pieces.length - 1] = piece + unit;
    if (unit === "*") isMarked = !isMarked;
  }
  return pieces;
}

/** A formula ends a paragraph, and a heading underlined below it, as a fence does. */
const endAtFormula = ({ source }: RegExp) => new RegExp(source.replace(String.raw`\n(?!`, String.raw`\n(?!\$\$|`));
const { paragraph, lheading } = Lexer.rules.block.gfm;
/** Read by lines. Letter by letter, as the lexer's own rule goes, it would run out of memory in some megabytes of text. */
const UNDERLINED = lheading.source
  .replace(String.raw`((?:.|\n(?!`, String.raw`(.+(?:\n(?!`)
  .replace(String.raw`))+?)\n`, String.raw`).+)*?)\n`);
const ENDING_AT_FORMULAS = { paragraph: endAtFormula(paragraph), lheading: endAtFormula(new RegExp(UNDERLINED)) };

/** The start of a list. The lexer's own rule misses an item of which only the marker and a blank are there. */
const LIST = /^( {0,3}(?:[*+-]|\d{1,9}[.)]))(?:[ \t][^\n]*)?(?:\n|$)/;

/** A fence may stand in items and quotes. */
const FENCE_START = /^((?:[ \t]|[*+->][ \t]|>|\d{1,9}[.)][ \t])*)(`{3,}(?=[^`]*$)|~{3,})/;

function hideTabs(text: string): string {
  return text.replaceAll("\t", hide);
}

/** The lexer hands on whatever a tokenizer gives it, but its types know only its own tokens. */
function ours<Expected>(token: DialectToken): Expected {
  return token as Expected;
}

class DialectTokenizer extends Tokenizer {
  constructor(private readonly isDefinition: MarkupRules["isDefinition"]) {
    super();
  }

  override def(source: string): Tokens.Def | undefined {
    const token = super.def(source);
    if (!token) return undefined;
    const isDefinition = this.isDefinition(token.tag, token.raw);
    // The lexer drops a second definition of a label, text and all, so it gets a label that no link has.
    if (!isDefinition || this.lexer.tokens.links[token.tag]) token.tag += `\n${source.length}`;
    // Nothing else may be left of a list's item.
    if (isDefinition && this.lexer.state.top) return token;
    return ours({ ...token, type: "plainDefinition", tokens: this.lexer.inline(token.raw.trimEnd()) });
  }

  override fences(source: string): Tokens.Code | undefined {
    const [raw, text = ""] = BLOCK_FORMULA.exec(source) ?? [];
    return raw ? ours({ type: "blockFormula", raw, text }) : super.fences(source);
  }

  override codespan(source: string): Tokens.Codespan | undefined {
    if (source[0] !== "$") return source[0] === "`" ? super.codespan(source) : undefined;
    const [quoted, , quotedTex = ""] = QUOTED_FORMULA.exec(source) ?? [];
    if (quoted) return ours({ type: "formula", raw: quoted, text: quotedTex.trim() });
    const [raw = "", signs, tex = ""] = FORMULA.exec(source) ?? [];
    if (signs === undefined || (signs === "$" && !isFormula(tex, source.charAt(raw.length)))) return undefined;
    return ours({ type: "formula", raw, text: tex.trim() });
  }

  override del(source: string): Tokens.Del | undefined {
    const [raw] = (source[0] === "~" && STRUCK.exec(coverCode(source))) || [];
    if (!raw) return undefined;
    const text = source.slice(0, raw.length).replace(/^~~?|~~?$/g, "");
    return { type: "del", raw: source.slice(0, raw.length), text, tokens: this.lexer.inlineTokens(text) };
  }

  override link(source: string): Tokens.Link | Tokens.Image | undefined {
    if (!/^(?:!?\[|[ \n]#)/.test(source)) return undefined;
    let match: RegExpExecArray | null;
    if ((match = UNDERLINE.exec(source))) return ours({ type: "underline", raw: match[0], text: match[1] ?? "" });
    if ((match = WIKI_LINK.exec(source))) {
      const [, name = match[1] ?? "", id] = /^(.*) id=(.*)$/.exec(match[1] ?? "") ?? [];
      const linkId = id
        ?.trim()
        .replace(/^"+|"+$/g, "")
        .replace(/^'+|'+$/g, "");
      return ours({ type: "wikiLink", raw: match[0], tokens: this.lexer.inlineTokens(name), linkId });
    }
    if ((match = TAG.exec(source))) {
      return ours({ type: "tag", raw: match[0], tokens: this.lexer.inlineTokens(match[1] ?? "") });
    }
    if ((match = SIZED_IMAGE.exec(source))) {
      return ours({ type: "sizedImage", raw: match[0], href: match[1] ?? "", width: Number(match[2]) });
    }
    const upToLink = cutToLink(source);
    return upToLink === undefined ? undefined : super.link(upToLink);
  }

  private isDefined(label: string): boolean {
    return label.toLowerCase().replace(/\s+/g, " ") in this.lexer.tokens.links;
  }

  /** Code and links are hidden from the search for the closing mark here, and only when the search could meet any. */
  override emStrong(source: string, masked: string, previousChar?: string): Tokens.Em | Tokens.Strong | undefined {
    if (source[0] !== "*" && source[0] !== "_") return undefined;
    const [raw, mark, text = ""] = (previousChar !== "*" && PLAIN_EMPHASIS.exec(source)) || [];
    if (raw) return { type: mark === "*" ? "em" : "strong", raw, text, tokens: this.lexer.inlineTokens(text) };
    // The lexer has hidden escapes and references, but takes a backslash in code for an escape too.
    const rest = source.includes("`") ? coverCode(source) : masked.slice(-source.length);
    const { blockSkip, reflinkSearch } = Lexer.rules.inline.gfm;
    const covered = rest
      .replace(blockSkip, cover)
      .replace(reflinkSearch, (link, _text, label?: string, alone = "") =>
        this.isDefined(label ?? String(alone)) ? cover(link) : link,
      );
    return super.emStrong(source, covered, previousChar);
  }

  override url(): undefined {
    return undefined;
  }
}

/** In the further lines of an item the lexer makes four blanks of each tab, so it must not see those of code. */
function hideCodeTabs(markdown: string): string {
  let fence = "";
  let margin = 0;
  const hideInLine = (line: string) => {
    let at = 0;
    let column = 0;
    for (; column < margin && /[ \t]/.test(line.charAt(at)); at++) column += line[at] === "\t" ? 4 - (column % 4) : 1;
    const text = line.trim();
    if (fence && (column >= margin || !text)) {
      if (text.startsWith(fence) && /^(?:`+|~+)$/.test(text)) fence = "";
      return line.slice(0, at) + hideTabs(line.slice(at));
    }
    const [, prefix = "", start = ""] = FENCE_START.exec(line) ?? [];
    fence = start;
    margin = prefix.length;
    return line.includes("`") ? line.replace(ESCAPE_OR_CODE, hideTabs) : line;
  };
  return markdown.split("\n").map(hideInLine).join("\n");
}

/** Only HTML is read once more, by its text. */
function showSigns(token: object): void {
  if ("raw" in token && !isHiding(String(token.raw))) return;
  const isHtml = "type" in token && token.type === "html";
  for (const [key, part] of Object.entries(token)) {
    if (typeof part === "string") {
      const shown = show(part, isHtml && key === "text" ? "&lt;" : "<");
      if (shown !== part) Object.assign(token, { [key]: shown });
    } else if (part && typeof part === "object") showSigns(part as object);
  }
}

/** Most labels, cells, headings and items are plain text, on which the lexer would try each of its rules. */
class DialectLexer extends Lexer {
  private nesting = 0;

  /** Quotes and items in each other. Beyond the limit their marks are text. */
  override blockTokens(source: string, tokens?: Token[], lastParagraphClipped?: boolean): Token[];
  override blockTokens(source: string, tokens?: TokensList, lastParagraphClipped?: boolean): TokensList;
  override blockTokens(source: string, tokens: Token[] = [], lastParagraphClipped = false): Token[] {
    if (this.nesting >= MAX_NESTING) {
      tokens.push({ type: "paragraph", raw: source, text: source, tokens: this.inline(source) });
      return tokens;
    }
    this.nesting++;
    try {
      return super.blockTokens(source, tokens, lastParagraphClipped);
    } finally {
      this.nesting--;
      // For each text the lexer would list all labels. It lists none that are inherited, but still finds them.
      if (this.nesting === 0) this.tokens.links = Object.create(this.tokens.links) as Links;
    }
  }

  override inlineTokens(source: string, tokens: Token[] = []): Token[] {
    if (!PLAIN_LINE.test(source) || tokens.length > 0) {
      for (const piece of splitCrowded(source)) super.inlineTokens(piece, tokens);
      return tokens;
    }
    tokens.push({ type: "text", raw: source, text: source });
    return tokens;
  }
}

export function lexMarkdown(markdown: string, { isTag, isDefinition }: MarkupRules): Token[] {
  const tokenizer = new DialectTokenizer(isDefinition);
  const lexer = new DialectLexer({ gfm: true, tokenizer });
  tokenizer.rules = {
    ...tokenizer.rules,
    block: { ...tokenizer.rules.block, list: LIST, ...ENDING_AT_FORMULAS },
    inline: { ...tokenizer.rules.inline, link: LINK, text: TEXT, blockSkip: NOTHING },
  };
  const text = hidePlainSigns(markdown, isTag);
  const source = text.includes("\t") ? hideCodeTabs(text) : text;
  const tokens = lexer.lex(source);
  if (source !== markdown) showSigns(tokens);
  return tokens;
}
