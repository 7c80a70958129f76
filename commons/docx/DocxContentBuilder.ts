import { Paragraph, type ParagraphChild, type Table, TextRun } from "docx";
import {
  type DocBlock,
  type DocData,
  type EmbedDocBlock,
  getContainerBlocks,
  isEmbedDocBlock,
  isListDocBlock,
  isTableDocBlock,
  type TextOp,
} from "../doc/DocData.ts";
import { genId } from "../doc/genId.ts";
import { getGapBefore } from "../text/boxToText.ts";
import { createTable } from "./createTable.ts";
import type { DocxExportOptions } from "./DocxExportOptions.ts";
import { inchesToTwips, ListNumbering } from "./ListNumbering.ts";
import { cutForPages, getImageDim, type ImageDim, PackedPictures, reCalculateImageDims } from "./pictures.ts";
import { asText, createTextRuns, formatLink } from "./textRuns.ts";

const PICTURE_TYPES = new Set(["image", "drawio", "plantuml", "mermaid"]);
const ALIGNMENTS = ["center", "right", "left"] as const;

type BodyElement = Paragraph | Table;

/**
 * Where a block stands: its container, the document that holds the child containers, the pixels that it has, and in a
 * table how the cell aligns its text.
 */
interface Place {
  key: string;
  doc: DocData;
  width: number;
  align?: unknown;
}

function asSize(value: unknown): number {
  return Math.max(Number(value) || 0, 0);
}

/** An embed may list what stands for it in an export, as a picture does that failed to load. */
function expand(block: DocBlock): DocBlock[] {
  const spec = isEmbedDocBlock(block) ? block.embedData.exportSpec : undefined;
  if (!Array.isArray(spec)) return [block];
  return (spec as { type?: string; data?: { url?: string; title?: string } }[]).flatMap<DocBlock>(({ type, data }) => {
    const embed = { id: genId(), type: "embed" };
    if (type === "text") return { id: genId(), type, text: [{ insert: asText(data) }] };
    if (type === "image") return { ...embed, embedType: "image", align: "left", embedData: { src: data } };
    if (type === "link") return { ...embed, embedType: "webpage", embedData: { src: data?.url, title: data?.title } };
    return [];
  });
}

function placeholder(text: string): Paragraph[] {
  const shading = { type: "clear", color: "FFFFFF", fill: "CCCCCC" } as const;
  return [new Paragraph({ children: [new TextRun({ text, shading })] })];
}

function separator(): Paragraph[] {
  const top = { style: "dashed", size: 4, color: "auto", space: 1 } as const;
  return [new Paragraph({ border: { top }, spacing: { before: 300 } }), new Paragraph({ spacing: { line: 0 } })];
}

function linkParagraph(link: string, text: string): Paragraph[] {
  return link ? [new Paragraph({ children: createTextRuns({ insert: text || link, attributes: { link } }) })] : [];
}

function headingStyle({ heading }: DocBlock): string | undefined {
  return heading ? `Heading${heading}` : undefined;
}

function alignmentOf({ align }: { align?: unknown }) {
  return ALIGNMENTS.find((known) => known === align);
}

/** Turns the blocks of one export into the elements of a Word body, strictly in document order. It changes no block. */
export class DocxContentBuilder {
  readonly numbering = new ListNumbering();
  readonly pictures = new PackedPictures();

  constructor(private readonly options: DocxExportOptions) {}

  async convertBlocksOfDoc(blocks: DocBlock[], place: Place): Promise<BodyElement[]> {
    const { appId, docId, getDocByBlock } = this.options;
    const elements: BodyElement[][] = [];
    for (const block of blocks.flatMap(expand)) {
      const doc = await getDocByBlock?.(appId, docId, block);
      elements.push(
        await (doc ? this.convertBlocksOfDoc(doc.blocks, { ...place, doc }) : this.convertBlock(block, place)),
      );
    }
    return elements.flat();
  }

  private async convertBlock(block: DocBlock, place: Place): Promise<BodyElement[]> {
    if (block.type === "text" || block.textOnly === true) return [await this.convertText(block, place)];
    if (block.type === "code") return this.convertCode(block, place.doc);
    if (isListDocBlock(block)) {
      const numbering = this.numbering.numberingOf(place.key, block);
      if (!block.text) return [];
      const alignment = alignmentOf(block) ?? alignmentOf(place);
      return [
        new Paragraph({ style: headingStyle(block), numbering, alignment, children: await this.convertRuns(block) }),
      ];
    }
    if (isEmbedDocBlock(block)) return this.convertEmbed(block, place.width);
    // Headings once had a type of their own.
    if (!isTableDocBlock(block)) return block.text ? [await this.convertText(block, place)] : [];
    const { doc } = place;
    if (!block.children?.length) return [];
    const getBlocks = (key: string) => getContainerBlocks(doc, key) ?? [];
    const table = await createTable(block, getBlocks, (key, width) =>
      this.convertBlocksOfDoc(getBlocks(key), { key, doc, width, align: block[`${key}_align`] }),
    );
    return [table, new Paragraph({})];
  }

  private async convertText(block: DocBlock, place: Place): Promise<Paragraph> {
    const level = block.textOnly === true ? asSize(block.level) : 0;
    const left = inchesToTwips(level ? 0.3 * level - 0.2 : 0.3 * asSize(block.padding));
    return new Paragraph({
      style: headingStyle(block),
      alignment: alignmentOf(block) ?? alignmentOf(place),
      indent: left > 0 ? { left } : undefined,
      children: await this.convertRuns(block),
    });
  }

  private async convertCode({ children = [] }: DocBlock, doc: DocData): Promise<Paragraph[]> {
    const paragraphs: Paragraph[] = [];
    for (const line of children.flatMap((key) => getContainerBlocks(doc, key) ?? [])) {
      paragraphs.push(new Paragraph({ style: "Code", children: await this.convertRuns(line) }));
    }
    return paragraphs;
  }

  private async convertEmbed(block: EmbedDocBlock, width: number): Promise<Paragraph[]> {
    const { embedType, embedData } = block;
    if (embedType === "image" && embedData.src === "error") return placeholder("[图片加载失败]");
    if (PICTURE_TYPES.has(embedType)) return this.convertPictures(block, width);
    if (embedType === "hr") return separator();
    if (embedType === "video") return placeholder("[视频暂不支持导出]");
    if (embedType === "audio") return placeholder("[音频暂不支持导出]");
    return embedType === "webpage" ? linkParagraph(formatLink(asText(embedData.src)), asText(embedData.title)) : [];
  }

  /** Pictures that cannot be read follow as links. */
  private async convertPictures(block: EmbedDocBlock, width: number): Promise<Paragraph[]> {
    const sources = asText(block.embedData.src).split("|").filter(Boolean);
    const stored = (source: string, side: string) => block.embedData[`${this.options.md5(source)}_${side}`];
    const dims = await Promise.all(
      sources.map((each) => this.readPicture(each, stored(each, "width"), stored(each, "height"))),
    );
    const links = sources.flatMap((source, index) => (dims[index] ? [] : linkParagraph(source, source)));
    const fitted = reCalculateImageDims(
      dims.filter((dim) => dim !== undefined),
      width,
    );
    const [first, ...others] = fitted;
    if (!first) return links;
    // Where several stand side by side, none can go on on the next page.
    const rows = others.length > 0 ? [fitted] : (await cutForPages(first)).map((piece) => [piece]);
    const paragraphs = rows.map((row) => {
      const runs = row.map((dim) => this.pictures.createRun(dim));
      const children = runs.flatMap((run, index) => (index > 0 ? [new TextRun(" "), run] : [run]));
      return new Paragraph({ alignment: alignmentOf(block) ?? "center", children });
    });
    return [...paragraphs, ...links];
  }

  private async readPicture(source: string, width?: unknown, height?: unknown): Promise<ImageDim | undefined> {
    const { appId, docId, readImage } = this.options;
    const picture = source ? await readImage(appId, docId, source) : undefined;
    return picture ? getImageDim({ width: asSize(width), height: asSize(height) }, picture) : undefined;
  }

  private async convertRuns({ text, heading }: DocBlock): Promise<ParagraphChild[]> {
    const sizePx = this.options.defaultFontSize?.[heading ? (`heading${heading}` as const) : "normal"];
    const runs: ParagraphChild[] = [];
    for (const op of await this.expandBoxes(text ?? [])) {
      const box = op.attributes?.box && !op.attributes.link ? op.attributes : undefined;
      if (box?.type === "br") runs.push(new TextRun({ break: 1 }));
      else if (box?.type === "image" || (box?.type === "math" && box.src)) {
        const dim = await this.readPicture(asText(box.src), box.type === "image" ? box.width : 0);
        if (dim) runs.push(this.pictures.createRun(dim));
      } else runs.push(...createTextRuns(op, sizePx));
    }
    return runs;
  }

  private async expandBoxes(ops: TextOp[]): Promise<TextOp[]> {
    const expanded: TextOp[] = [];
    for (const op of ops) {
      const replacement = op.attributes?.box ? await this.options.getTextsByBox?.(op) : undefined;
      const gap = getGapBefore(op.attributes ?? {}, expanded.at(-1)?.insert);
      if (gap) expanded.push({ insert: gap });
      expanded.push(...(replacement ? await this.expandBoxes(replacement) : [op]));
    }
    return expanded;
  }
}
