import { createTextBlockData } from "../doc/createDoc.ts";
import { isEmbedDocBlock, isListDocBlock, MAX_LIST_LEVEL, type DocBlock, type DocData } from "../doc/DocData.ts";
import { getListNumber } from "../doc/listNumbers.ts";
import { dropLostContainers, parseAllText } from "../doc/parseDoc.ts";
import { replaceLeadSpaceToMarkdownSafeSpace, replaceMarkdownSafeSpaceToSpace } from "./richText.ts";

export interface PlainTextOptions {
  /** Only what was typed: no list marks, rules or placeholders, and no pictures collected. */
  visibleTextOnly?: boolean;
  withEmbedPlaceholder?: boolean;
}

function linePrefix(block: DocBlock, withEmbedPlaceholder = false): string {
  if (isListDocBlock(block) && !block.textOnly) {
    const level = Math.min(Math.max(block.level || 1, 1), MAX_LIST_LEVEL);
    return "  ".repeat(level - 1) + (block.ordered ? `${getListNumber(level, block.start || 1)}. ` : "• ");
  }
  if (block.type !== "embed") return "";
  if (block.embedType === "hr") return "---";
  if (withEmbedPlaceholder && block.embedType === "image") return "[图片]";
  if (withEmbedPlaceholder && block.embedType === "video") return "[视频]";
  return "";
}

/** One line per block. With `withImages` the sources of the picture blocks come along. */
export function docData2Text(doc: DocData, withImages?: false, options?: PlainTextOptions): string;
export function docData2Text(doc: DocData, withImages: true, options?: PlainTextOptions): [string, string[]];
export function docData2Text(
  doc: DocData,
  withImages = false,
  options: PlainTextOptions = {},
): string | [string, string[]] {
  const lines: string[] = [];
  const images: string[] = [];
  let line = "";
  parseAllText(dropLostContainers(doc), {
    onBeginBlock(_doc, _id, _type, block) {
      if (options.visibleTextOnly) return;
      line = linePrefix(block, options.withEmbedPlaceholder);
      if (isEmbedDocBlock(block) && block.embedType === "image" && block.embedData.src)
        images.push(block.embedData.src);
    },
    onText(_doc, _id, insert, { box, type, text, name }) {
      // Without the blank, the words on both sides of a line break would become one.
      const words = text ?? name ?? (type === "br" ? " " : "");
      if (box) line += (type === "mention" ? "@" : "") + (typeof words === "string" ? words : "");
      else line += insert;
    },
    onEndBlock() {
      lines.push(replaceMarkdownSafeSpaceToSpace(line));
      line = "";
    },
  });
  const text = lines.join("\n");
  return withImages ? [text, images] : text;
}

/** `containers` holds the child containers that the blocks name. */
export function blocks2Text(
  blocks: DocBlock[],
  comments: DocData["comments"] = {},
  containers: Record<string, unknown> = {},
  withEmbedPlaceholder = false,
): string {
  return docData2Text({ ...containers, blocks, comments, meta: {} }, false, { withEmbedPlaceholder });
}

/** The text of the first block if that is a heading of level 1, else "". */
export function getDocTitle(doc: DocData): string {
  const [first] = doc.blocks;
  if (first?.heading !== 1 || !first.text) return "";
  return blocks2Text([{ id: first.id, type: "text", text: first.text }]).trim();
}

export function docData2TextWithoutTitle(doc: DocData): string {
  const text = docData2Text(doc);
  const title = getDocTitle(doc);
  return text.startsWith(title) ? text.slice(title.length).trim() : text;
}

/** One text block per line, under a title block when a title is given, even an empty one. */
export function text2doc(text: string, title?: string): DocData {
  const blocks = text.split("\n").map((line) => createTextBlockData(replaceLeadSpaceToMarkdownSafeSpace(line)));
  if (title !== undefined) blocks.unshift({ ...createTextBlockData(title), heading: 1 });
  return { blocks, meta: {}, comments: {} };
}
