import type { MarkedToken, Token, Tokens } from "marked";
import { Logger } from "../../base/index.ts";
import { parseForeignDoc } from "../clipboard/parseForeignDoc.ts";
import { getLanguageKeyByInput } from "../code/languages.ts";
import { createTextBlockData } from "../doc/createDoc.ts";
import {
  type DocBlock,
  type DocData,
  type EmbedData,
  getContainerBlocks,
  MAX_LIST_LEVEL,
  type TextOp,
} from "../doc/DocData.ts";
import { genId } from "../doc/genId.ts";
import { imageKey } from "../doc/imageKey.ts";
import { fromBase64 } from "../support/base64.ts";
import { createRichText } from "../text/richText.ts";
import { type InlineHost, InlineReader, withoutTitle } from "./InlineReader.ts";
import { type DialectToken, lexMarkdown } from "./lexMarkdown.ts";
import { escapeCellSigns, SCRIPT_TAGS, SEPARATOR } from "./markdownSyntax.ts";
import { createMarkupRules, type MarkupRules } from "./plainSigns.ts";

export interface MarkdownImportOptions {
  /** Empty lines make no empty blocks. */
  ignoreEmptyLine?: boolean;
  /** Text from the clipboard, most of which nobody wrote as Markdown: few tags count. */
  isPasted?: boolean;
  /** What the text is a part of, and which tells what "<…>" in it are tags. */
  file?: string;
  /** Hears, in order, each top-level stretch of the text and the blocks made of it, which may be none. */
  onStretch?: (text: string, blocks: DocBlock[]) => void;
}

/** How to read the HTML that Markdown may hold. */
export interface HtmlTools {
  html2Doc(html: string): DocData | undefined;
  /** Resolves the character references of a text. */
  htmlDecode(text: string): string;
  /** Further tags that only give a style to the text between them. */
  styleTags?: Readonly<Record<string, string>>;
  /** The text was made from a page, and all of its tags count. */
  isPage?: boolean;
}

/** What the walk hands down; it becomes the fields of the text blocks that it reaches. */
interface BlockContext {
  level: number;
  /** The items of a bullet list store their index as text. */
  start?: number | string;
  ordered?: boolean;
  groupId?: string;
  checkbox?: "checked" | "unchecked";
  quoted?: true;
  heading?: number;
}

/** A line of blanks counts as empty, except in code. */
const FENCE_OR_BLANK_LINE = /^ {0,3}(`{3,}(?=[^`\n]*\n)|~{3,})[^]*?(?:\n {0,3}\1|$(?![^]))|^[^\S\r\n]+$/gm;

const DIAGRAM_TYPES = new Map([
  ["mermaid", "mermaid"],
  ["plantuml", "plantuml"],
  ["flow", "flowchart"],
  ["flowchart", "flowchart"],
]);

function isEmptyText(block: DocBlock): boolean {
  return block.type === "text" && !block.text?.some((op) => op.insert);
}

/** The document that a fence carries in Base64: this is how the HTML import gets tables through. */
function decodeFence(code: string): DocData | undefined {
  // Every encoded JSON record begins with these letters.
  if (!code.startsWith("eyJ")) return undefined;
  try {
    return parseForeignDoc(fromBase64(code));
  } catch {
    // Then it is ordinary code.
    return undefined;
  }
}

/** Walks the tokens of one Markdown text into a document. */
class DocBuilder implements InlineHost {
  readonly doc: DocData = { blocks: [], comments: {}, meta: {} };
  readonly styleTags: Readonly<Record<string, string>>;
  private readonly inline = new InlineReader(this);
  /** The fields of the text block being read. What follows a picture has none, and is a block only if it has text. */
  private openBlock: BlockContext | undefined;

  constructor(
    private readonly options: MarkdownImportOptions,
    private readonly html: HtmlTools,
    private readonly rules: MarkupRules,
  ) {
    this.styleTags = { ...SCRIPT_TAGS, ...html.styleTags };
  }

  decode(text: string): string {
    return this.html.htmlDecode(text);
  }

  addImage(address: string, width?: number): void {
    const source = withoutTitle(address.replace(/^[[(]+|[\])]+$/g, "")).replaceAll("|", "%7C");
    const src = source.startsWith("//") ? `https:${source}` : source;
    this.closeText();
    this.addEmbed("image", width ? { src, [imageKey(src, "width")]: width } : { src });
  }

  addHtml(html: string): void {
    const [, , quoted, bare] = html.startsWith("<img ") ? (/\ssrc=(?:(["'])(.*?)\1|([^\s>]+))/.exec(html) ?? []) : [];
    const source = quoted ?? bare;
    // A block of HTML runs to the next empty line, and may hold more than the picture that it begins with.
    if (source && /^<[^>]*>\s*$/.test(html)) return this.addImage(this.decode(source));
    const doc = html.trim() === SEPARATOR ? undefined : this.html.html2Doc(html);
    if (doc)
      this.addBlocks(
        doc,
        doc.blocks.filter((block) => !isEmptyText(block)),
      );
  }

  walk(tokens: Token[], context: BlockContext): void {
    for (const token of tokens as (MarkedToken | DialectToken)[]) this.walkToken(token, context);
  }

  private walkToken(token: MarkedToken | DialectToken, context: BlockContext): void {
    switch (token.type) {
      case "space": {
        const count = this.options.ignoreEmptyLine ? 0 : Math.floor((token.raw.split("\n").length - 2) / 2);
        for (let i = 0; i < count; i++) this.doc.blocks.push(createTextBlockData());
        return;
      }
      case "hr":
        return this.addEmbed("hr", {});
      case "blockFormula":
        return this.addEmbed("math", { mathjaxText: token.text });
      case "code":
        return this.addCode(token.text, token.lang ?? "");
      case "heading":
        return this.addParagraph(token.tokens, { ...context, heading: token.depth });
      case "blockquote":
        return this.walk(token.tokens, { level: 0, quoted: true });
      case "table":
        return this.addTable(token);
      case "list":
        return this.addList(token, context);
      case "html":
        return this.addHtml(token.text);
      case "paragraph":
      case "text":
        // Not as the text of an item.
        if (token.raw.trim().toLowerCase() === "[toc]" && !context.groupId) return this.addEmbed("toc", {});
        return this.addParagraph(token.tokens ?? [], context);
      case "plainDefinition":
        return this.addParagraph(token.tokens, context);
      default:
    }
  }

  private addParagraph(tokens: Token[], context: BlockContext): void {
    const [first] = tokens as MarkedToken[];
    const content = tokens.length === 1 && first?.type === "link" ? first.tokens : tokens;
    const isLonePicture = content.length === 1 && ["image", "sizedImage"].includes(content[0]?.type ?? "");
    this.openBlock = isLonePicture ? undefined : context;
    this.inline.read(tokens);
    this.closeText();
  }

  private closeText(): void {
    const context = this.openBlock;
    this.openBlock = undefined;
    const text = this.inline.take();
    if (context || text.length > 0) this.addText(text, context);
  }

  private addText(text: TextOp[], context: BlockContext | undefined): void {
    const block = { id: genId(), type: context?.groupId ? "list" : "text", text, ...context };
    if (!(this.options.ignoreEmptyLine && isEmptyText(block))) this.doc.blocks.push(block);
  }

  private addList({ items, ordered, start }: Tokens.List, { level, quoted }: BlockContext): void {
    const groupId = genId();
    const inner: BlockContext = { level: Math.min(level + 1, MAX_LIST_LEVEL), ...(quoted && { quoted }) };
    items.forEach((item, index) => {
      // The lexer knows a task by the blank after its box, which an empty one may have lost.
      const emptyBox = item.task ? undefined : /^\[([ xX])\]$/.exec(item.tokens[0]?.raw.trim() ?? "")?.[1];
      const context: BlockContext = { ...inner, start: start === "" ? String(index) : start + index, ordered, groupId };
      if (item.task || emptyBox) context.checkbox = item.checked || emptyBox?.trim() ? "checked" : "unchecked";
      const [first, ...others] = emptyBox ? item.tokens.slice(1) : item.tokens;
      const hasOwnText = first !== undefined && !emptyBox && first.type !== "space" && first.type !== "list";
      if (hasOwnText) this.walk([first], context);
      else this.addText([], context);
      this.walk(hasOwnText || !first ? others : [first, ...others], inner);
    });
  }

  private addCode(code: string, info: string): void {
    const carried = decodeFence(code);
    if (carried) return this.addBlocks(carried, carried.blocks);
    if (info === "math") return this.addEmbed("math", { mathjaxText: code });
    const diagramType = DIAGRAM_TYPES.get(info);
    if (diagramType) return this.addEmbed(diagramType, { [`${diagramType}Text`]: code });
    const lines = code.split("\n").map((line) => ({ id: genId(), type: "code-line", text: createRichText(line) }));
    this.doc.blocks.push({
      id: genId(),
      type: "code",
      language: getLanguageKeyByInput(info),
      children: [this.addContainer(lines)],
    });
  }

  private addTable({ header, rows }: Tokens.Table): void {
    const table: DocBlock = { id: genId(), type: "table", cols: header.length, rows: rows.length + 1 };
    table.children = [header, ...rows].flat().map(({ tokens, align }) => {
      const cellId = this.addContainer(this.readCell(tokens));
      if (align) table[`${cellId}_align`] = align;
      return cellId;
    });
    this.doc.blocks.push(table);
  }

  private readCell(tokens: Token[]): DocBlock[] {
    const markdown = tokens.map(({ type, raw }) => (type === "html" && raw === "<br>" ? "\n" : raw)).join("");
    // The writer's word joiner has kept a backslash of code from escaping the bar.
    const text = escapeCellSigns(markdown.replaceAll("\\\u2060|", "\\|"));
    const blocks = readTokens(text, {}, this.html, this.rules).blocks.filter((block) => {
      if (block.children) Logger.warn(`unsupported block in table: ${JSON.stringify(block)}`);
      return !block.children;
    });
    const first = blocks.findIndex((block) => !isEmptyText(block));
    return first < 0
      ? [createTextBlockData()]
      : blocks.slice(first, blocks.findLastIndex((block) => !isEmptyText(block)) + 1);
  }

  private addEmbed(embedType: string, embedData: EmbedData): void {
    this.doc.blocks.push({ id: genId(), type: "embed", embedType, embedData });
  }

  private addContainer(blocks: DocBlock[]): string {
    const containerId = genId();
    this.doc[containerId] = blocks;
    return containerId;
  }

  /** Takes blocks of another document over, with the containers that they name. */
  private addBlocks(source: DocData, blocks: DocBlock[]): void {
    const copyContainers = ({ children = [] }: DocBlock) => {
      for (const containerId of children) {
        this.doc[containerId] ??= source[containerId];
        getContainerBlocks(source, containerId)?.forEach(copyContainers);
      }
    };
    for (const block of blocks) {
      copyContainers(block);
      this.doc.blocks.push(block);
    }
  }
}

function readTokens(markdown: string, options: MarkdownImportOptions, html: HtmlTools, rules: MarkupRules): DocData {
  const builder = new DocBuilder(options, html, rules);
  const text = markdown.replace(FENCE_OR_BLANK_LINE, (match) => (match.trim() ? match : ""));
  const { blocks } = builder.doc;
  for (const token of lexMarkdown(text, rules)) {
    const start = blocks.length;
    builder.walk([token], { level: 0 });
    options.onStretch?.(token.raw, blocks.slice(start));
  }
  return builder.doc;
}

/** Reads our dialect, and GitHub's Markdown beyond it. */
export function readMarkdown(markdown: string, options: MarkdownImportOptions, html: HtmlTools): DocData {
  const scope = html.isPage ? "page" : options.isPasted ? "pasted" : "file";
  return readTokens(markdown, options, html, createMarkupRules(options.file ?? markdown, scope));
}
