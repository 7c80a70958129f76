import { createTextBlockData } from "../doc/createDoc.ts";
import { type DocBlock, type DocData, getContainerBlocks } from "../doc/DocData.ts";
import { genId } from "../doc/genId.ts";
import { toPlainText } from "../text/richText.ts";

const FIELD = String.raw`[\p{L}\p{N}_"'][^:\n]*:(?:[ \t].*)?\n`;
/** Other text between two rules has lines that are neither fields nor parts of them. */
const FRONT_MATTER = new RegExp(
  String.raw`^(---[ \t]*\n)((?:(?:#.*\n)*${FIELD}(?:${FIELD}|(?:[# \t]|-[ \t]).*\n|-?\n)*)?)(---[ \t]*(?:\n(?:[ \t]*\n)*|$))`,
  "u",
);

/**
 * The fields at the start of a Markdown file, between two lines "---", such as its tags and date. Other programs see them
 * only above all other text, so the note's title stands below them. The editor shows them as code under the title.
 */
export class FrontMatter {
  /** With the empty lines after it. Empty when the file has none. */
  readonly text: string;
  private readonly start: string;
  private readonly fields: string;
  private readonly end: string;
  /** Its id may still change. */
  private readonly block = { id: genId(), type: "code", language: "yaml", children: [genId()] };

  constructor(markdown: string) {
    [this.text = "", this.start = "", this.fields = "", this.end = ""] = FRONT_MATTER.exec(markdown) ?? [];
  }

  /** @param doc Begins with the title. */
  addTo(doc: DocData): DocData {
    if (!this.text) return doc;
    const [linesId = ""] = this.block.children;
    const lines = this.fields.replace(/\n$/, "").split("\n");
    return {
      ...doc,
      blocks: doc.blocks.toSpliced(1, 0, this.block),
      [linesId]: lines.map((line) => ({ ...createTextBlockData(line), type: "code-line" })),
    };
  }

  /** @returns The text that it has in an edited document, and the other blocks. */
  takeFrom(doc: DocData): [text: string, blocks: DocBlock[]] {
    const code = doc.blocks.find(({ id }) => id === this.block.id);
    const lines = getContainerBlocks(doc, code?.children?.[0] ?? "");
    if (!lines) return ["", doc.blocks];
    const fields = lines.map(({ text = [] }) => toPlainText(text)).join("\n");
    return [this.start + (fields && `${fields}\n`) + this.end, doc.blocks.filter((block) => block !== code)];
  }
}
