import { strToU8, type Unzipped } from "fflate";
import { UNWRITTEN_FORMATS } from "./formatCell.ts";
import { find, parsePart } from "./packageParts.ts";

const STYLES = "xl/styles.xml";

/** The colours that a file can name by a number, from 8 on. */
const PALETTE =
  "000 fff f00 0f0 00f ff0 f0f 0ff 800000 008000 000080 808000 800080 008080 c0c0c0 808080 99f 936 ffc cff 606 ff8080 06c ccf 000080 f0f ff0 0ff 800080 800000 008080 00f 0cf cff cfc ff9 9cf f9c c9f fc9 36f 3cc 9c0 fc0 f90 f60 669 969696 036 396 030 330 930 936 339 333".split(
    " ",
  );

const BORDERS: Record<string, string> = {
  medium: "2px solid",
  thick: "3px solid",
  double: "3px double",
  dotted: "1px dotted",
  hair: "1px dotted",
  dashed: "1px dashed",
  mediumDashed: "2px dashed",
};

const ALIGNMENTS: Record<string, string> = {
  left: "left",
  center: "center",
  centerContinuous: "center",
  right: "right",
  justify: "justify",
};

const childrenOf = (parent: Document | Element, name: string) => [...(find(parent, name)?.children ?? [])];

/** In the order in which cells number them, which isn't that of the file. */
function readThemeColors(files: Unzipped): string[] {
  const theme = Object.keys(files).find((name) => /^xl\/theme\/[^/]*\.xml$/.test(name));
  const colors = childrenOf(parsePart(files, theme), "clrScheme").map(
    ({ firstElementChild: color }) => color?.getAttribute("lastClr") ?? color?.getAttribute("val") ?? "",
  );
  const [dark = "", light = "", dark2 = "", light2 = "", ...others] = colors;
  return [light, dark, light2, dark2, ...others];
}

class LookWriter {
  constructor(private readonly themeColors: string[]) {}

  /** "" for the usual one. */
  private toColor(element: Element | undefined): string {
    const read = (name: string) => element?.getAttribute(name) ?? "";
    const code =
      read("rgb").slice(-6) ||
      this.themeColors[Number(read("theme") || NaN)] ||
      PALETTE[Number(read("indexed") || NaN) - 8];
    if (!code || !/^[\da-f]{3,6}$/i.test(code)) return "";
    const tint = Number(read("tint")) || 0;
    const share = Math.round(Math.min(1, Math.abs(tint)) * 100);
    return share ? `color-mix(in srgb, #${code}, ${tint > 0 ? "white" : "black"} ${share}%)` : `#${code}`;
  }

  readonly writeFont = (font: Element): string => {
    const isOn = (name: string) =>
      !/^(?:0|false|none)$/.test(find(font, name)?.getAttribute("val") ?? (find(font, name) ? "1" : "0"));
    const lines = [isOn("u") && "underline", isOn("strike") && "line-through"].filter(Boolean).join(" ");
    const color = this.toColor(find(font, "color"));
    const size = Number(find(font, "sz")?.getAttribute("val")) || 11;
    const name = find(font, "name")
      ?.getAttribute("val")
      ?.replace(/[^\p{L}\p{N} -]/gu, "");
    return [
      `font: ${isOn("i") ? "italic " : ""}${isOn("b") ? "bold " : ""}${size}pt "${name ?? ""}", Carlito, Arial, sans-serif`,
      lines && `text-decoration: ${lines}`,
      color && `color: ${color}`,
    ]
      .filter(Boolean)
      .join("; ");
  };

  readonly writeFill = (fill: Element): string => {
    const pattern = find(fill, "patternFill")?.getAttribute("patternType");
    const color = this.toColor(pattern === "none" ? undefined : (find(fill, "fgColor") ?? find(fill, "color")));
    return color && `background: ${color}`;
  };

  readonly writeBorder = (border: Element): string =>
    ["left", "right", "top", "bottom"]
      .map((side) => {
        const edge = find(border, side);
        const style = edge?.getAttribute("style") ?? "none";
        if (!edge || style === "none") return "";
        return `border-${side}: ${BORDERS[style] ?? "1px solid"} ${this.toColor(find(edge, "color")) || "#000"}`;
      })
      .filter(Boolean)
      .join("; ");
}

/** @param turn In degrees to the left, from 91 on to the right, and 255 for one letter below the other. */
function writeTurn(turn: number, down: string): string {
  const isUp = turn <= 90;
  const mode = isUp ? "sideways-lr" : "sideways-rl";
  const side = { top: isUp ? "right" : "left", center: "center" }[down] ?? (isUp ? "left" : "right");
  return [
    `writing-mode: ${turn > 180 ? "vertical-rl; text-orientation: upright" : mode}`,
    `padding: 3px 0; text-align: ${side}; vertical-align: middle`,
  ].join("; ");
}

function writeAlignment(look: Element): string {
  const alignment = find(look, "alignment");
  const read = (name: string) => alignment?.getAttribute(name) ?? "";
  const turn = Number(read("textRotation")) || 0;
  const across = ALIGNMENTS[read("horizontal")];
  const down = { top: "top", center: "middle" }[read("vertical")];
  const indent = Math.min(20, Number(read("indent")) || 0);
  const isWrapped = /^(?:1|true)$/.test(read("wrapText"));
  return [
    across && `text-align: ${across}`,
    down && `vertical-align: ${down}`,
    isWrapped && "white-space: pre-wrap",
    // The narrow days of a plan have just enough room for what stands in their middle.
    across === "center" && !isWrapped && "padding: 0",
    indent > 0 && `padding-${across === "right" ? "right" : "left"}: ${indent * 9}px`,
    turn > 0 && writeTurn(turn, read("vertical")),
  ]
    .filter(Boolean)
    .join("; ");
}

/** Formats that the file names without writing them down. */
function writeFormats(styles: Document): void {
  const root = styles.documentElement;
  const formats = find(styles, "numFmts") ?? root.appendChild(styles.createElementNS(root.namespaceURI, "numFmts"));
  const written = new Set([...formats.children].map((format) => format.getAttribute("numFmtId")));
  for (const [id, code] of UNWRITTEN_FORMATS) {
    if (written.has(String(id))) continue;
    const format = formats.appendChild(styles.createElementNS(root.namespaceURI, "numFmt"));
    format.setAttribute("numFmtId", String(id));
    format.setAttribute("formatCode", code);
  }
}

/**
 * The declarations of each look that cells can have, by its number. The package that reads the cells tells only their
 * fill. So each look gets a fill of its own, whose colour is the look's number.
 */
export function readCellLooks(files: Unzipped): string[] {
  const styles = parsePart(files, STYLES);
  const looks = childrenOf(styles, "cellXfs");
  const fills = find(styles, "fills");
  if (!fills || looks.length === 0) return [];
  const writer = new LookWriter(readThemeColors(files));
  const parts = {
    fontId: childrenOf(styles, "fonts").map(writer.writeFont),
    fillId: childrenOf(styles, "fills").map(writer.writeFill),
    borderId: childrenOf(styles, "borders").map(writer.writeBorder),
  };
  const written = looks.map((look) => {
    const shared = Object.entries(parts).map(([name, texts]) => texts[Number(look.getAttribute(name))]);
    return [...shared, writeAlignment(look)].filter(Boolean).join("; ");
  });

  writeFormats(styles);
  for (const [index, look] of looks.entries()) look.setAttribute("fillId", String(index));
  const numbers = looks.map((_, index) => index.toString(16).padStart(6, "0"));
  const numbered = numbers.map(
    (rgb) => `<fill><patternFill patternType="solid"><fgColor rgb="FF${rgb}"/></patternFill></fill>`,
  );
  const text = new XMLSerializer().serializeToString(styles);
  files[STYLES] = strToU8(text.replace(/<(?:\w+:)?fills[^]*<\/(?:\w+:)?fills>/, `<fills>${numbered.join("")}</fills>`));
  return written;
}
