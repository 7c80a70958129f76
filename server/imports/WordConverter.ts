import { type DocBlock, type DocData, genId, mergeOps, type TextAttributes, type TextOp } from "../../commons/index.ts";

/** An element of a parsed Word file, with the members that we read of any kind of them. */
interface WordNode {
  type: string;
  children?: WordNode[];
  value?: string;
  styleName?: string | null;
  alignment?: string | null;
  /** The level is named as `describeWordParts` does. */
  numbering?: { level: string; isOrdered: boolean } | null;
  isBold?: boolean;
  isItalic?: boolean;
  isUnderline?: boolean;
  isStrikethrough?: boolean;
  verticalAlignment?: string;
  highlight?: string | null;
  href?: string;
  breakType?: string;
  checked?: boolean;
  colSpan?: number;
  rowSpan?: number;
  isHeader?: boolean;
  contentType?: string;
  readAsBuffer?(): Promise<Buffer>;
}

export interface WordDocument {
  children: WordNode[];
  notes: { resolve(reference: WordNode): { body: WordNode[] } | null };
}

/** Gives the picture's resource name. */
export type StorePicture = (bytes: Buffer, contentType: string) => Promise<string>;

const MAX_LEVEL = 8;
const MAX_COLUMNS = 64;
/** What a note has in a window of the default size. */
const TABLE_WIDTH_PX = 576;
const MIN_COLUMN_PX = 60;
const CODE_STYLE = /^(source |inline )?code$|^html (code|preformatted)$/i;
const HIGHLIGHTS: Record<string, number> = { red: 7, yellow: 2, green: 3, cyan: 4, blue: 4, magenta: 5, lightGray: 6 };

function textBlock(text: TextOp[]): DocBlock {
  return { id: genId(), type: "text", text };
}

function plainTextOf({ type, value, children }: WordNode): string {
  if (type === "tab") return "\t";
  return type === "break" ? "\n" : (value ?? children?.map(plainTextOf).join("") ?? "");
}

function formatsOf(node: WordNode): TextAttributes {
  const formats = {
    "style-bold": node.isBold,
    "style-italic": node.isItalic,
    "style-underline": node.isUnderline,
    "style-strikethrough": node.isStrikethrough,
    "style-super": node.verticalAlignment === "superscript",
    "style-sub": node.verticalAlignment === "subscript",
    "style-code": CODE_STYLE.test(node.styleName ?? ""),
    [`style-bg-color-${HIGHLIGHTS[node.highlight ?? ""] ?? 2}`]: !!node.highlight,
    link: /^(https?|ftp|mailto|tel):/i.test(node.href ?? "") && node.href,
  };
  return Object.fromEntries(Object.entries(formats).filter(([, value]) => value));
}

/** Turns one parsed Word file into a note. Footnotes become numbered lines at its end. */
export class WordConverter {
  private readonly doc: DocData = { blocks: [], comments: {}, meta: {} };
  /** How far each list has counted, by level. It goes on after other paragraphs. */
  private readonly lists = new Map<string, { groupId: string; number: number }[]>();
  private readonly begun = new Set<string>();
  private readonly footnotes: WordNode[] = [];

  constructor(private readonly storePicture: StorePicture) {}

  async convert(document: WordDocument, title: string): Promise<DocData> {
    const blocks = await this.convertBlocks(document.children);
    // A copy, since a footnote could refer to itself.
    for (const [index, reference] of this.footnotes.slice().entries()) {
      const lines = await this.convertBlocks(document.notes.resolve(reference)?.body ?? []);
      blocks.push(
        ...lines.map((line, at) =>
          at === 0 && line.text ? { ...line, text: [{ insert: `[${index + 1}]` }, ...line.text] } : line,
        ),
      );
    }
    // A note's first line is its title.
    if (blocks[0]?.text?.map(({ insert }) => insert).join("") === title) blocks.shift();
    return { ...this.doc, blocks: [{ ...textBlock(title ? [{ insert: title }] : []), heading: 1 }, ...blocks] };
  }

  private addContainer(blocks: DocBlock[]): string {
    const key = genId();
    this.doc[key] = blocks.length > 0 ? blocks : [textBlock([])];
    return key;
  }

  private async convertBlocks(nodes: WordNode[], isInCell = false): Promise<DocBlock[]> {
    const blocks: DocBlock[] = [];
    let codeLines: DocBlock[] | undefined;
    for (const node of nodes) {
      if (node.type === "paragraph" && !isInCell && CODE_STYLE.test(node.styleName ?? "")) {
        const lines = plainTextOf(node)
          .split("\n")
          .map((insert) => ({ ...textBlock(insert ? [{ insert }] : []), type: "code-line" }));
        if (codeLines) codeLines.push(...lines);
        else blocks.push({ id: genId(), type: "code", children: [this.addContainer((codeLines = lines))] });
        continue;
      }
      codeLines = undefined;
      if (node.type === "table") blocks.push(...(await this.convertTable(node, isInCell)));
      // The reader puts the pictures of old and grouped drawings behind their paragraph.
      const paragraph = node.type === "image" ? { type: "paragraph", children: [node] } : node;
      if (paragraph.type !== "paragraph") continue;
      const parts = await this.convertParagraph(paragraph);
      const item = parts.find((part) => part.text);
      if (node.numbering && item) Object.assign(item, this.countItem(node.numbering));
      blocks.push(...parts);
    }
    return blocks;
  }

  private countItem({ level: name, isOrdered }: { level: string; isOrdered: boolean }): Partial<DocBlock> {
    const [depth = "", definition = "", first = "1", restart] = name.split(" ");
    const level = Math.min(Number(depth) + 1 || 1, MAX_LEVEL);
    const beginsAnew = restart && !this.begun.has(name);
    const open = this.lists.get(definition)?.slice(0, beginsAnew ? level - 1 : level) ?? [];
    this.begun.add(name);
    const list = (open[level - 1] ??= { groupId: genId(), number: Number(first) - 1 || 0 });
    this.lists.set(definition, open);
    return { type: "list", level, ordered: isOrdered, groupId: list.groupId, start: ++list.number };
  }

  /** A picture is a block of its own here, so it divides the paragraph that it stands in. */
  private async convertParagraph(node: WordNode): Promise<DocBlock[]> {
    const style = node.styleName ?? "";
    const heading = /^title$/i.test(style) ? 1 : Number(/^heading ?([1-8])$/i.exec(style)?.[1]);
    const align = (["center", "right"] as const).find((known) => known === node.alignment);
    const look = {
      ...(heading && { heading }),
      ...(align && { align }),
      ...(/quote$/i.test(style) && { quoted: true }),
    };
    const blocks: DocBlock[] = [];
    let text: TextOp[] = [];
    const visit = async (child: WordNode, inherited: TextAttributes): Promise<void> => {
      const write = (insert: string, attributes = inherited) => {
        if (insert) text.push(Object.keys(attributes).length > 0 ? { insert, attributes } : { insert });
      };
      if (child.type === "text" || child.type === "tab") write(plainTextOf(child).replace(/[\r\n]/g, " "));
      else if (child.type === "break" && child.breakType === "line") write(" ", { box: true, id: genId(), type: "br" });
      else if (child.type === "checkbox") write(child.checked ? "☑" : "☐");
      else if (child.type === "noteReference") write(`[${this.footnotes.push(child)}]`, { "style-super": true });
      else if (child.type === "image") {
        // A picture that is only linked has no bytes in the file, and nothing is read from the server's disk for it.
        const bytes = await Promise.resolve()
          .then(() => child.readAsBuffer?.())
          .catch(() => undefined);
        if (!bytes) return;
        if (text.some(({ insert }) => insert.trim())) blocks.push({ ...textBlock(mergeOps(text)), ...look });
        text = [];
        const embedData = { src: await this.storePicture(bytes, child.contentType ?? "") };
        blocks.push({ id: genId(), type: "embed", embedType: "image", align: align ?? "left", embedData });
      }
      for (const inner of child.children ?? []) await visit(inner, { ...inherited, ...formatsOf(child) });
    };
    for (const child of node.children ?? []) await visit(child, {});
    if (blocks.length === 0 || text.some(({ insert }) => insert.trim()))
      blocks.push({ ...textBlock(mergeOps(text)), ...look });
    return blocks;
  }

  /** Short rows are filled up. A table inside a cell gives its contents one below the other: ours don't nest. */
  private async convertTable(node: WordNode, isInCell: boolean): Promise<DocBlock[]> {
    const rowNodes = node.children?.filter(({ type }) => type === "tableRow") ?? [];
    const rows = rowNodes.map((row) => row.children?.filter(({ type }) => type === "tableCell") ?? []);
    if (isInCell)
      return this.convertBlocks(
        rows.flat().flatMap((cell) => cell.children ?? []),
        true,
      );

    type Placed = { key: string; colSpan: number; rowSpan: number };
    /** By row and column: the cell that begins there, or null for a slot that one covers. */
    const slots = rows.map((): (Placed | null | undefined)[] => []);
    for (const [row, cells] of rows.entries()) {
      const line = slots[row] ?? [];
      let col = 0;
      for (const cell of cells) {
        while (line[col] !== undefined) col++;
        let colSpan = 1;
        while (colSpan < Math.min(cell.colSpan ?? 1, MAX_COLUMNS) && line[col + colSpan] === undefined) colSpan++;
        const covered = slots.slice(row, row + Math.max(cell.rowSpan ?? 1, 1));
        for (const below of covered) for (let across = 0; across < colSpan; across++) below[col + across] = null;
        const key = this.addContainer(await this.convertBlocks(cell.children ?? [], true));
        line[col] = { key, colSpan, rowSpan: covered.length };
      }
    }
    const cols = slots.reduce((most, line) => Math.max(most, line.length), 0);
    if (cols === 0) return [];

    const children: string[] = [];
    const colsWidth = Array.from({ length: cols }, () => Math.max(Math.floor(TABLE_WIDTH_PX / cols), MIN_COLUMN_PX));
    const table: DocBlock = { id: genId(), type: "table", rows: rows.length, cols, children, colsWidth };
    if (rowNodes[0]?.isHeader) table.hasRowTitle = true;
    for (const slot of slots.flatMap((line) => Array.from({ length: cols }, (_each, col) => line[col]))) {
      if (slot === null) continue;
      const { key, colSpan, rowSpan } = slot ?? { key: this.addContainer([]), colSpan: 1, rowSpan: 1 };
      children.push(key);
      if (colSpan > 1) table[`${key}_colSpan`] = colSpan;
      if (rowSpan > 1) table[`${key}_rowSpan`] = rowSpan;
    }
    return [table];
  }
}
