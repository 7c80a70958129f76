import type { MarkedToken, Token } from "marked";
import { Logger } from "../../base/index.ts";
import type { TextAttributes, TextOp } from "../doc/DocData.ts";
import { genId } from "../doc/genId.ts";
import { mergeOps, removeLastBr, replaceMarkdownSafeSpaceToSpace } from "../text/richText.ts";
import type { DialectToken } from "./lexMarkdown.ts";

/** What stands inside a line but becomes a block of its own. */
export interface InlineHost {
  /** The style that text between such tags has. */
  readonly styleTags: Readonly<Record<string, string>>;
  decode(text: string): string;
  addImage(source: string, width?: number): void;
  addHtml(html: string): void;
}

const PLAIN: TextAttributes = {};
const STYLES = { em: "style-italic", strong: "style-bold", del: "style-strikethrough" };

/** An address may hold blanks, so the lexer leaves a title in it. */
export function withoutTitle(address: string): string {
  return address.replace(/ "(?:[^"]|"(?=\S))*"$/, "");
}

/** Collects the runs of one block's text from inline tokens. */
export class InlineReader {
  private ops: TextOp[] = [];

  constructor(private readonly host: InlineHost) {}

  /** The text read so far; reading goes on with an empty one. */
  take(): TextOp[] {
    const text = removeLastBr(mergeOps(this.ops));
    this.ops = [];
    return text;
  }

  read(tokens: Token[], attributes = PLAIN): void {
    let styles: string[] = [];
    for (const token of tokens as (MarkedToken | DialectToken)[]) {
      const [, slash, tag = ""] = (token.type === "html" && /^<(\/?)([a-z]+)>$/i.exec(token.raw)) || [];
      const style = this.host.styleTags[tag.toLowerCase()];
      if (style) styles = slash ? styles.filter((open) => open !== style) : [...styles, style];
      else if (styles.length === 0) this.readToken(token, attributes);
      else this.readToken(token, { ...attributes, ...Object.fromEntries(styles.map((name) => [name, true])) });
    }
  }

  private readToken(token: MarkedToken | DialectToken, attributes: TextAttributes): void {
    switch (token.type) {
      case "text": {
        // The end of a line is no second break after "<br>", and none at all after a picture.
        const isLineStart = this.ops.length === 0 || this.ops.at(-1)?.attributes?.type === "br";
        return this.addText(this.host.decode(isLineStart ? token.text.replace(/^\n+/, "") : token.text), attributes);
      }
      case "escape":
        return this.addText(token.text, attributes);
      case "underline":
        return this.addText(this.host.decode(token.text), { ...attributes, "style-underline": true });
      case "em":
      case "strong":
      case "del":
        return this.read(token.tokens, { ...attributes, [STYLES[token.type]]: true });
      case "codespan":
        return this.addText(token.text, { ...attributes, "style-code": true });
      case "link":
        return this.read(token.tokens, { ...attributes, link: withoutTitle(token.href) });
      case "formula":
        return this.addBox("math", { tex: token.text });
      case "wikiLink":
        return this.addBox("wiki-link", {
          name: this.plainText(token.tokens).trim(),
          ...(token.linkId && { linkId: token.linkId }),
        });
      case "tag":
        return this.addBox("tag", { text: this.plainText(token.tokens) });
      case "br":
        return this.addBreak();
      case "image":
        return this.host.addImage(token.href);
      case "sizedImage":
        return this.host.addImage(token.href, token.width);
      case "html":
        return /^<br\s*\/?>$/i.test(token.raw) ? this.addBreak() : this.host.addHtml(token.text);
      default:
        Logger.warn(`unknown text token: ${JSON.stringify(token)}`);
    }
  }

  private plainText(tokens: Token[]): string {
    const textOf = (token: Token) => ("text" in token ? String(token.text) : token.raw);
    return tokens.map((token) => (token.type === "text" ? this.host.decode(textOf(token)) : textOf(token))).join("");
  }

  private addText(text: string, attributes: TextAttributes): void {
    const spaced = this.ops.length === 0 ? replaceMarkdownSafeSpaceToSpace(text) : text;
    if (!/[\r\n]/.test(spaced)) return this.addRun(spaced, attributes);
    spaced.split(/\r\n?|\n/).forEach((line, index) => {
      if (index > 0) this.addBreak();
      this.addRun(line, attributes);
    });
  }

  private addRun(insert: string, attributes: TextAttributes): void {
    if (insert) this.ops.push(attributes === PLAIN ? { insert } : { insert, attributes: { ...attributes } });
  }

  private addBreak(): void {
    this.addBox("br", { text: "\n" });
  }

  private addBox(type: string, fields: TextAttributes): void {
    this.ops.push({ insert: " ", attributes: { box: true, type, ...fields, id: genId() } });
  }
}
