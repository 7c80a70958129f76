// The package that reads Word files tells of a list only whether it is numbered, and nothing of equations, fields and
// readings. They are written here into what it does hand on.
import { strFromU8, strToU8 } from "fflate";

/** The files of a package by their names. */
export type WordParts = Record<string, Uint8Array>;

const NUMBERING = "word/numbering.xml";
const STYLES = "word/styles.xml";

function valueOf(xml: string, element: string): string | undefined {
  return new RegExp(`<w:${element}\\s[^>]*?w:val="([^"]*)"`).exec(xml)?.[1];
}

/** The elements of that name, each with one attribute and its content. */
function elementsOf(xml: string, element: string, attribute: string): [string, string][] {
  const pattern = new RegExp(`<w:${element}(\\s[^>]*)?>([^]*?)</w:${element}>`, "g");
  return Array.from(xml.matchAll(pattern), ([, attributes = "", content = ""]) => [
    new RegExp(`w:${attribute}="([^"]*)"`).exec(attributes)?.[1] ?? "0",
    content,
  ]);
}

/**
 * By a list's id and level: how the level is defined, and its new name, "LEVEL DEFINITION START". Lists of one definition
 * count on together. One that begins anew has its own id as a fourth word.
 */
type Levels = Map<string, { name: string; definition: string }>;

function readLevels(numbering: string, styles: string): Levels {
  const definitions = new Map(elementsOf(numbering, "abstractNum", "abstractNumId"));
  const lists = new Map(elementsOf(numbering, "num", "numId"));
  const levels: Levels = new Map();
  for (const [listId, list] of lists) {
    let definitionId = valueOf(list, "abstractNumId") ?? "";
    // A definition may only name a style, which names the list that has the levels.
    const styleId = valueOf(definitions.get(definitionId) ?? "", "numStyleLink");
    if (styleId) {
      const style = elementsOf(styles, "style", "styleId").find(([id]) => id === styleId)?.[1] ?? "";
      definitionId = valueOf(lists.get(valueOf(style, "numId") ?? "") ?? "", "abstractNumId") ?? "";
    }
    const overrides = new Map(elementsOf(list, "lvlOverride", "ilvl"));
    for (const [level, definition] of elementsOf(definitions.get(definitionId) ?? "", "lvl", "ilvl")) {
      const restart = valueOf(overrides.get(level) ?? "", "startOverride");
      const start = restart === undefined ? (valueOf(definition, "start") ?? "1") : `${restart} ${listId}`;
      const name = `${level} ${definitionId} ${start}`;
      levels.set(`${listId} ${level}`, { name, definition });
    }
  }
  return levels;
}

function writeNumbering(levels: Levels): string {
  const lists = new Map<string, string>();
  for (const [key, { name, definition }] of levels) {
    const [listId = ""] = key.split(" ");
    const format = valueOf(definition, "numFmt") ?? "decimal";
    const style = valueOf(definition, "pStyle");
    // Headings are often counted without showing it.
    const level =
      format === "none"
        ? ""
        : `<w:lvl w:ilvl="${name}"><w:numFmt w:val="${format}"/>${style ? `<w:pStyle w:val="${style}"/>` : ""}</w:lvl>`;
    lists.set(listId, (lists.get(listId) ?? "") + level);
  }
  const parts = Array.from(
    lists,
    ([id, content]) =>
      `<w:abstractNum w:abstractNumId="${id}">${content}</w:abstractNum><w:num w:numId="${id}"><w:abstractNumId w:val="${id}"/></w:num>`,
  );
  return `<w:numbering xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main">${parts.join("")}</w:numbering>`;
}

function nameLevels(xml: string, levels: Levels): string {
  return xml.replace(/<w:numPr>[^]*?<\/w:numPr>/g, (properties) => {
    const listId = valueOf(properties, "numId");
    const level = levels.get(`${listId} ${valueOf(properties, "ilvl") ?? "0"}`);
    return level ? `<w:numPr><w:ilvl w:val="${level.name}"/><w:numId w:val="${listId}"/></w:numPr>` : properties;
  });
}

/** In brackets unless it is a word, a number or a single sign. */
function grouped(part: string): string {
  return /^(?:[\p{L}\d]*|&\w+;)$/u.test(part) ? part : `(${part})`;
}

/** How the parts of an equation stand in one line. The signs are those that the part names, by the names of their elements. */
const MATH_FORMS: Record<string, (part: string, signs: Record<string, string>) => string> = {
  sup: (part) => part && `^${grouped(part)}`,
  sub: (part) => part && `_${grouped(part)}`,
  lim: (part) => `_${grouped(part)}`,
  num: grouped,
  den: (part) => `/${grouped(part)}`,
  deg: (part) => part && `[${part}]`,
  rad: (part) => `√${grouped(part)}`,
  d: (part, { begChr = "(", endChr = ")" }) => begChr + part + endChr,
  nary: (part, { chr = "∫" }) => chr + part,
  acc: (part, { chr = "\u0302" }) => part + chr,
  groupChr: (part) => part,
};

/** An equation in one line, like "x^2/(a+b)". */
function toLinearText(equation: string): string {
  const open: { tag: string; start: number; signs: Record<string, string> }[] = [];
  let text = "";
  let closed = "";
  for (const [, slash, tag = "", attributes = "", content = ""] of equation.matchAll(/<(\/?)m:(\w+)([^>]*)>([^<]*)/g)) {
    const part = open.at(-1);
    const form = MATH_FORMS[tag];
    if (tag.endsWith("hr") && part) part.signs[tag] = /m:val="([^"]*)"/.exec(attributes)?.[1] ?? "";
    if (attributes.endsWith("/")) continue;
    // What follows a limit, a function's name, or another cell or row.
    if (!slash && closed && /^(?:e|mr)$/.test(tag)) text += part?.tag === "d" ? (part.signs.sepChr ?? "|") : " ";
    if (!slash && tag === "t") text += content;
    if (!slash && form) open.push({ tag, start: text.length, signs: {} });
    if (slash && form && part) {
      text = text.slice(0, part.start) + form(text.slice(part.start), part.signs);
      open.pop();
    }
    closed = slash && !tag.endsWith("Pr") ? tag : "";
  }
  return text;
}

/** What a field or a reading beside a word shows is text of the paragraph. */
function unwrapTexts(xml: string): string {
  const run = (text: string) => `<w:r><w:t>${text}</w:t></w:r>`;
  return xml
    .replace(/<\/?w:fldSimple(?:\s[^>]*)?>/g, "")
    .replace(/<w:rt>([^]*?)<\/w:rt><w:rubyBase>([^]*?)<\/w:rubyBase>/g, `$2${run("(")}$1${run(")")}`)
    .replace(/<w:rubyPr>[^]*?<\/w:rubyPr>|<\/?w:ruby>/g, "");
}

function writeEquations(xml: string): string {
  return xml
    .replace(/<m:oMath(?:\s[^>]*)?>([^]*?)<\/m:oMath>/g, (_element, equation: string) => {
      return `<w:r><w:t xml:space="preserve">${toLinearText(equation)}</w:t></w:r>`;
    })
    .replace(/<\/?m:oMathPara(?:\s[^>]*)?>|<m:oMathParaPr>[^]*?<\/m:oMathParaPr>/g, "");
}

export function describeWordParts(parts: WordParts): WordParts {
  const textOf = (name: string) => (parts[name] ? strFromU8(parts[name]) : "");
  const levels = readLevels(textOf(NUMBERING), textOf(STYLES));
  const described = Object.entries(parts).map(([name, bytes]): [string, Uint8Array] => {
    if (name === NUMBERING && levels.size > 0) return [name, strToU8(writeNumbering(levels))];
    if (!/^word\/\w+\.xml$/.test(name)) return [name, bytes];
    return [name, strToU8(unwrapTexts(writeEquations(nameLevels(strFromU8(bytes), levels))))];
  });
  return Object.fromEntries(described);
}
