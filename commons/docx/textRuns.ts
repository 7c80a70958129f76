import { ExternalHyperlink, type IRunOptions, Tab, TextRun } from "docx";
import type { TextAttributes, TextOp } from "../doc/DocData.ts";
import { BACKGROUNDS, colorToHex, TEXT_COLORS } from "./colors.ts";

const MENTION_COLOR = "338fe5";

/** What XML cannot hold. With one of these in it, Word refuses the whole file. */
const NOT_XML = /[^\t\n\u0020-\uD7FF\uE000-\uFFFD\u{10000}-\u{10FFFF}]/gu;

export function asText(value: unknown): string {
  return typeof value === "string" || typeof value === "number" ? String(value).replace(NOT_XML, "") : "";
}

/** An address without a scheme is a web address. */
export function formatLink(link: string): string {
  if (link.startsWith("//")) return `https:${link}`;
  return link === "" || /^(https?:\/\/|ftp:\/\/|mailto:|tel:)/i.test(link) ? link : `https://${link}`;
}

/** A declaration in `inlineStyle` holds over the attribute of its own. */
function readStyle(attributes: TextAttributes, property: string): string {
  const declarations = asText(attributes.inlineStyle)
    .split(";")
    .map((declaration) => declaration.split(":").map((piece) => piece.trim().toLowerCase()));
  const declared = declarations.findLast((pieces) => pieces.length === 2 && pieces[0] === property);
  return declared?.[1] ?? asText(attributes[`inline-style-${property}`]);
}

/** What a piece of text reads in the file. */
export function readText({ insert, attributes }: TextOp): string {
  if (!attributes?.box) return asText(insert);
  const text = asText(attributes.text);
  if (attributes.type === "mention") return ` @${text} `;
  if (text) return ` ${text} `;
  return attributes.inputType ? asText(attributes.value) || "\t\t" : asText(insert);
}

function readFormats(attributes: TextAttributes, defaultSizePx: number | undefined): IRunOptions {
  const has = (name: string) => (attributes[`style-${name}`] ? true : undefined);
  const ownSize = readStyle(attributes, "font-size");
  const sizePx = (ownSize.includes("px") && Number.parseFloat(ownSize)) || defaultSizePx;
  const fill = colorToHex(readStyle(attributes, "background-color"));
  const paletteColor = TEXT_COLORS.find((_color, index) => has(`color-${index}`));
  return {
    style: attributes.link ? "Hyperlink" : has("code") && "InlineCode",
    size: sizePx && sizePx > 0 ? Math.round(1.5 * sizePx) : undefined,
    bold: has("bold"),
    italics: has("italic"),
    strike: has("strikethrough"),
    superScript: has("super"),
    subScript: has("super") ? undefined : has("sub"),
    underline: has("underline") || attributes.inputType ? { type: "single" } : undefined,
    font: readStyle(attributes, "font-family").split(",")[0]?.replace(/["']/g, "").trim() || undefined,
    shading: fill ? { type: "clear", color: "FFFFFF", fill } : undefined,
    color: attributes.type === "mention" ? MENTION_COLOR : (paletteColor ?? colorToHex(readStyle(attributes, "color"))),
    highlight: BACKGROUNDS.find((_background, index) => has(`bg-color-${index}`))?.highlight,
  };
}

/** The runs of one piece of text: one for each of its lines, inside a hyperlink when it has a link. */
export function createTextRuns(op: TextOp, defaultSizePx?: number): (TextRun | ExternalHyperlink)[] {
  const formats = readFormats(op.attributes ?? {}, defaultSizePx);
  const runs = readText(op)
    .split("\n")
    .map((line, index) => {
      const children = line.split(/(\t)/).flatMap<string | Tab>((piece) => (piece === "\t" ? new Tab() : piece || []));
      return new TextRun({ ...formats, break: index > 0 ? 1 : undefined, children });
    });
  const link = formatLink(asText(op.attributes?.link));
  // With an address that is none, Word may refuse the whole file.
  return URL.canParse(link) ? [new ExternalHyperlink({ link: link.replace(/\s/g, "%20"), children: runs })] : runs;
}
