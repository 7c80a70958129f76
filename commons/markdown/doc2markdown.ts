import { getLanguageKeyByInput } from "../code/languages.ts";
import { CellGrid } from "../doc/CellGrid.ts";
import {
  type CommentData,
  type DocBlock,
  type DocData,
  type EmbedDocBlock,
  getContainerBlocks,
  isCodeDocBlock,
  isEmbedDocBlock,
  isListDocBlock,
  isPlaceholder,
  isTableDocBlock,
  type ListDocBlock,
  ROOT_CONTAINER,
  type TableDocBlock,
  type TextOp,
  type CodeDocBlock,
} from "../doc/DocData.ts";
import { imageKey } from "../doc/imageKey.ts";
import {
  MARKDOWN_SAFE_SPACE,
  removeLastBr,
  replaceLeadSpaceToMarkdownSafeSpace,
  toPlainText,
} from "../text/richText.ts";
import {
  INLINE_BREAK,
  SEPARATOR,
  toReference,
  unescapeCellSigns,
  writeFence,
  writeHeading,
  writeImage,
} from "./markdownSyntax.ts";
import { richTextToMarkdown } from "./richTextToMarkdown.ts";

export interface MarkdownOptions {
  /** The address to write for the source of a picture or file. */
  buildResourceUrl?: (source: string) => string;
  keepImageSize?: boolean;
  /** Non-empty text that it gives stands for the block. */
  customConverter?: (
    doc: DocData,
    containerId: string,
    index: number,
    block: DocBlock,
    options: MarkdownOptions,
  ) => string | undefined;
  /** Appends the comment threads to the document. */
  keepComments?: boolean;
}

/** A list item that later blocks may belong to. */
interface OpenItem {
  level: number;
  /** The columns at which inner items and other blocks begin. */
  childIndent: number;
  textIndent: number;
  groupId: string;
  /** Nothing for a bullet. */
  number: number | undefined;
}

const LEVEL_INDENT = 3;

const ALIGN_RULES = new Map<unknown, string>([
  ["left", ":-----"],
  ["right", "-----:"],
  ["center", ":-----:"],
]);

const DIAGRAM_FENCES = new Map([
  ["mermaid", "mermaid"],
  ["plantuml", "plantuml"],
  ["flowchart", "flow"],
]);

/** Without those that would become links to files that there aren't. */
function childBlocks(doc: DocData, containerId: string): DocBlock[] {
  return (getContainerBlocks(doc, containerId) ?? []).filter((block) => !isPlaceholder(block));
}

function isListItem(block: DocBlock | undefined): block is ListDocBlock {
  return block !== undefined && isListDocBlock(block) && !block.textOnly;
}

/** Whether the next block needs an empty line before it. Quotes and items would take the next line in, whatever they hold. */
function isSeparating(block: DocBlock | undefined): boolean {
  if (!block || block.type === "code" || block.embedType === "hr" || block.embedType === "mermaid") return false;
  return !block.heading || block.quoted === true || isListItem(block);
}

function textOf(value: unknown): string {
  return typeof value === "string" ? value : "";
}

/** An attached file is a link under its name. */
function toFileLink({ src, fileName }: Record<string, unknown>, { buildResourceUrl }: MarkdownOptions): TextOp {
  const address = textOf(src);
  return { insert: textOf(fileName) || address, attributes: { link: buildResourceUrl?.(address) ?? address } };
}

function writeInline({ text = [] }: DocBlock, options: MarkdownOptions): string {
  const ops = text.map((op) => {
    const { box, type, src } = op.attributes ?? {};
    return box && type === "file" && src ? toFileLink(op.attributes ?? {}, options) : op;
  });
  return richTextToMarkdown(removeLastBr(ops), true);
}

function withBlockPrefixes(block: DocBlock, content: string): string {
  const margin = block.quoted ? "> " : "";
  return margin + (block.heading ? writeHeading(block.heading, content) : content.replaceAll("\n", `\n${margin}`));
}

function writeText(block: DocBlock, options: MarkdownOptions): string {
  if (block.type === "code-line") return withBlockPrefixes(block, richTextToMarkdown(block.text ?? [], false));
  const text = replaceLeadSpaceToMarkdownSafeSpace(writeInline(block, options));
  // A heading is trimmed of the safe space too.
  return withBlockPrefixes(block, block.heading ? text.replace(/^\s/, toReference) : text);
}

/** Indents by the parent's marker. An item that skips a level is written one below its parent, or it would be code. */
function writeListItem(item: ListDocBlock, openItems: OpenItem[], options: MarkdownOptions): string {
  const { groupId, ordered, checkbox } = item;
  const level = item.level || 1;
  let before: OpenItem | undefined;
  while ((openItems.at(-1)?.level ?? 0) >= level) before = openItems.pop();
  const indent = openItems.at(-1)?.childIndent ?? 0;
  const number = ordered && !checkbox ? (item.start ?? 1) : undefined;
  const bullet = checkbox ? "- " : number === undefined ? "* " : `${number}. `;
  const box = checkbox ? (checkbox === "checked" ? "[x] " : "[ ] ") : "";
  const textIndent = indent + bullet.length;
  openItems.push({ level, childIndent: Math.max(indent + LEVEL_INDENT, textIndent), textIndent, groupId, number });
  const margin = (item.quoted ? "> " : "") + " ".repeat(indent);
  const text = writeInline(item, options).replace(/^\s/, toReference);
  // Code has no escapes, and in an item's further lines a reader would turn its tabs into blanks.
  const lineBreak = text.includes("\t") ? INLINE_BREAK : `\n${margin}${" ".repeat(bullet.length)}`;
  const content = item.heading ? writeHeading(item.heading, text) : text.replaceAll("\n", lineBreak);
  // A reader counts a list's numbers on from the first.
  const isRenumbered = number !== undefined && before?.number !== undefined && number !== before.number + 1;
  const separator = isRenumbered ? `${margin}${SEPARATOR}\n\n` : "";
  return separator + margin + (content ? bullet + box + content : (bullet + box).trimEnd());
}

function writeCode(doc: DocData, { children, language = "" }: CodeDocBlock): string {
  const named = getLanguageKeyByInput(language);
  const key = named === getLanguageKeyByInput("") ? getLanguageKeyByInput(language.replace(/\s/g, "")) : named;
  const lines = (children ?? []).flatMap((id) => childBlocks(doc, id)).map((line) => toPlainText(line.text ?? []));
  return writeFence(key.replace("clike", "cpp"), lines.join("\n"));
}

function writeEmbed({ embedType, embedData }: EmbedDocBlock, options: MarkdownOptions): string {
  const fenceInfo = DIAGRAM_FENCES.get(embedType);
  if (fenceInfo) return writeFence(fenceInfo, textOf(embedData[`${embedType}Text`]));
  if (embedType === "math") {
    const tex = textOf(embedData.mathjaxText).trim();
    return tex.includes("$$") ? writeFence("math", tex) : `$$\n${tex}\n$$`;
  }
  if (embedType === "hr") return "---";
  if (embedType === "toc") return "[toc]";
  const src = textOf(embedData.src);
  if (embedType !== "image") {
    if (!src) return `[${embedType}]`;
    return richTextToMarkdown([toFileLink({ src, fileName: textOf(embedData.fileName) || embedType }, options)], true);
  }
  const sources = Array.isArray(embedData.src) ? (embedData.src as string[]) : src.split("|");
  return sources
    .map((source) => {
      const width = options.keepImageSize ? Math.round(Number(embedData[imageKey(source, "width")])) : 0;
      return writeImage(options.buildResourceUrl?.(source) ?? source, width ? ` =${width}x` : "");
    })
    .join("\n");
}

/** For each block the item that follows it, if no heading comes first. */
function findNextItems(blocks: DocBlock[]): (ListDocBlock | undefined)[] {
  let next: ListDocBlock | undefined;
  return blocks
    .toReversed()
    .map((block) => {
      const found = next;
      if (isListItem(block)) next = block;
      else if (block.heading) next = undefined;
      return found;
    })
    .toReversed();
}

/** Leaves open the items that hold this block, which is none itself. A list that goes on after it holds it too. */
function closeItems(openItems: OpenItem[], block: DocBlock, next: ListDocBlock | undefined): void {
  const nextLevel = next?.level || 1;
  const hasNextParent = openItems.some(({ level }) => level < nextLevel);
  const goesOn = next !== undefined && openItems.some(({ groupId }) => groupId === next.groupId);
  // Only a text tells whether it was read inside an item.
  const ownLevel = block.type === "text" ? Number(block.level) || 0 : goesOn ? nextLevel : 0;
  const level = hasNextParent ? Math.max(ownLevel, nextLevel) : ownLevel;
  while ((openItems.at(-1)?.level ?? 0) > level) openItems.pop();
}

function writeBlock(doc: DocData, block: DocBlock, options: MarkdownOptions): string {
  if (isTableDocBlock(block)) return tableBlockDataToMarkdown(doc, block, options);
  if (isCodeDocBlock(block)) return writeCode(doc, block);
  return isEmbedDocBlock(block) ? writeEmbed(block, options) : writeText(block, options);
}

/** Each block's Markdown. A list item brings the empty line that it needs before it; other blocks don't. */
function writeBlocks(doc: DocData, containerId: string, options: MarkdownOptions): string[] {
  const blocks = childBlocks(doc, containerId);
  const nextItems = findNextItems(blocks);
  const seenGroups = new Set<string>();
  const openItems: OpenItem[] = [];
  return blocks.map((block, index) => {
    const previous = blocks[index - 1];
    const opensGroup = isListDocBlock(block) && !seenGroups.has(block.groupId);
    if (isListDocBlock(block) && block.groupId) seenGroups.add(block.groupId);
    const leavesQuote = !previous?.quoted !== !block.quoted;
    if (leavesQuote) openItems.length = 0;

    const custom = options.customConverter?.(doc, containerId, index, block, options);
    if (isListItem(block) && !custom) {
      const followsItem = isListItem(previous) && !leavesQuote;
      const isApart = followsItem ? opensGroup && previous.level === block.level : isSeparating(previous);
      return (isApart ? "\n" : "") + writeListItem(block, openItems, options);
    }
    // A quote ends at the empty line before what an item holds, and so does an item without text.
    if (block.quoted) openItems.length = 0;
    else if (isListItem(previous) && !writeInline(previous, options)) openItems.pop();
    if (openItems.length > 0) closeItems(openItems, block, nextItems[index]);
    const indent = " ".repeat(openItems.at(-1)?.textIndent ?? 0);
    return (custom || writeBlock(doc, block, options)).replace(/^(?=.)/gm, indent);
  });
}

function writeCell(doc: DocData, cellId: string, options: MarkdownOptions): string {
  const content = unescapeCellSigns(writeBlocks(doc, cellId, options).join("\n")).replaceAll("\n", "<br>");
  // Code and formulas may hold a lone backslash, which must not escape ours: a word joiner goes between them.
  const escaped = content.replace(
    /(\\*)\|/g,
    (_bar, slashes: string) => `${slashes}${slashes.length % 2 ? "\u2060" : ""}\\|`,
  );
  return escaped || MARKDOWN_SAFE_SPACE;
}

export function tableBlockDataToMarkdown(doc: DocData, table: TableDocBlock, options: MarkdownOptions = {}): string {
  const lines: string[] = [];
  let cellIndex = 0;
  CellGrid.readOf(table).forEach((cells, row) => {
    let line = "";
    let rule = "";
    cells.forEach(({ cellId, virtual }) => {
      rule += `| ${ALIGN_RULES.get(table[`${table.children[cellIndex]}_align`]) ?? "-----"} `;
      line += virtual ? "| " : `|${writeCell(doc, cellId, options)}`;
      if (!virtual) cellIndex++;
    });
    lines.push(`${line}|`, ...(row === 0 ? [`${rule}|`] : []));
  });
  return lines.join("\n");
}

function writeRoot(doc: DocData, options: MarkdownOptions): string[] {
  const blocks = childBlocks(doc, ROOT_CONTAINER);
  return writeBlocks(doc, ROOT_CONTAINER, options).flatMap((markdown, index) =>
    isSeparating(blocks[index - 1]) && !isListItem(blocks[index]) ? ["", markdown] : markdown,
  );
}

function anchoredCommentIds(doc: DocData, blocks: DocBlock[]): unknown[] {
  return blocks.flatMap((block) => [
    ...(block.comments ?? []),
    ...(block.text ?? []).flatMap(({ attributes = {} }) =>
      Object.keys(attributes).flatMap((name) => (name.startsWith("comment-") ? [attributes[name]] : [])),
    ),
    ...(block.children ?? []).flatMap((containerId) => anchoredCommentIds(doc, childBlocks(doc, containerId))),
  ]);
}

function writeComment(comment: CommentData, options: MarkdownOptions): string[] {
  const entries = writeRoot(comment, options);
  const created = new Date(comment.created);
  const header = `> ${comment.displayName} ${created.toLocaleDateString()} ${created.toLocaleTimeString()}`;
  return entries.length > 0 ? ["", header, "", ...entries] : [];
}

function writeComments(doc: DocData, options: MarkdownOptions): string[] {
  const comments = Object.values(doc.comments);
  return [...new Set(anchoredCommentIds(doc, doc.blocks))]
    .flatMap((id) => comments.filter((comment) => comment.id === id))
    .flatMap((first) => [
      first,
      ...comments.filter((other) => other !== first && first.groupId === first.id && other.groupId === first.id),
    ])
    .flatMap((comment) => writeComment(comment, options));
}

export function doc2markdown(doc: DocData, options: MarkdownOptions = {}): string {
  return [...writeRoot(doc, options), ...(options.keepComments ? writeComments(doc, options) : [])].join("\n");
}
