// Reads markup as far as it counts for what a browser builds of it. It runs where there is no page, and never expands
// anything. Whatever it can't follow for sure, it refuses.

import { hasExtraMarks } from "../extraMarks.ts";
import { readDrawing } from "./readDrawing.ts";

export interface SvgPart {
  name: string;
  id: string;
  /** The name of what it makes, as a step of a filter. */
  result: string;
  classes: string[];
  /** Ids of the parts that its attributes name. */
  references: string[];
  children: SvgPart[];
  /** Itself, its data and text, its corners if they can carry markers, the pictures in it, and slow steps of filters. */
  weight: number;
}

export interface SvgMarkup {
  /** The outermost elements: one of a file, any number of a page. */
  roots: SvgPart[];
  styles: string;
  /** Elements with their data and text, and corners that can carry markers. */
  size: number;
  /** Of pictures outside all parts, as in a style. */
  weight: number;
  /** Whether a picture in it is drawn anew again and again. */
  moves: boolean;
}

export interface SvgWeight {
  /** See `SvgMarkup`. */
  size: number;
  /** Of all that the browser builds and draws. */
  weight: number;
  /** Whether it does so again and again. */
  moves: boolean;
}

const VOID = /^(?:area|base|br|col|embed|hr|img|input|link|meta|param|source|track|wbr)$/;
/** Their content follows the rules of a page. */
const PAGE_HOLDER = /^(?:foreignobject|desc|title)$/;
/** Elements whose address doesn't draw what it names. */
const POINTER = /^(?:a|animate.*|discard|script|set|view)$/;
/** What a filter is given. */
const OUTSIDE_INPUT = /^(?:Source|Background)(?:Graphic|Image|Alpha)$|^(?:Fill|Stroke)Paint$/;
/** Attributes that only say something to a person. */
const LABEL = /^(?:aria-.*|alt|title)$/;
/** Attributes that can give a shape its corners, those of an animation included. */
const GEOMETRY = /^(?:d|points|values|from|to|by)$/;
/** One cell can stand for thousands of rows and columns. */
const CELL_SPAN = /^(?:col|row)?span$/;
/** Also one without a value, and with whatever browsers take for a part of its name. */
const ATTRIBUTE =
  /([^ \t\n\f\r/][^ \t\n\f\r/=]*)(?:[ \t\n\f\r]*=[ \t\n\f\r]*(?:"([^"]*)"|'([^']*)'|([^ \t\n\f\r"'][^ \t\n\f\r]*)))?/g;
/** What may hold a "]" within declarations, and how that ends. */
const HOLDERS = new Map([
  ["<!--", "-->"],
  ["<?", "?>"],
]);
const NAMESPACE_DEFAULT = /<!ATTLIST\s+[^\s>]+\s+xmlns[^<>]*>/g;
const ENTITY = /<!ENTITY\s+([^\s%]+)\s+(?:"([^"<&%]*)"|'([^'<&%]*)')\s*>/g;
/** Its head is short, or it is none that we follow. */
const SVG_ADDRESS = /data:\s*image\/svg[^,]{0,200}(,?)/gi;
/** However long, it is one picture. */
const PHOTO_ADDRESS = /^\s*data:\s*image\/(?!svg)/i;
/** What may part a word of a drawing's style sheet, and isn't there for a browser. */
const SEAM = /<!--[^]*?-->|<\?[^]*?\?>|<!\[CDATA\[|\]\]>/g;
const STYLE_COMMENT = /\/\*[^]*?(?:\*\/|$)/g;
/** What a style sheet can draw with. */
const RESOURCE = /<(?:[^\s<>:]*:)?(?:clippath|filter|marker|mask|pattern)[\s>]/i;
/** A box of one pixel's width cuts a few bytes into millions of columns. Who writes all of a box's styles writes "auto". */
const COLUMNS = /column(?:s|-count|-width)\s*(?::(?!\s*auto\s*(?:[;"'}]|$))|\/\*)/i;
/** The corners of any shape. */
const PATH_IN_STYLE = /(?<![\w.#-])d\s*(?::(?!\s*none\b)|\/\*)/i;
/** All parts below would inherit it. */
const PART_IN_VARIABLE = /[;{"'>](?=[^:;{}<>"']*--)[^:;{}<>"']*:[^;{}<>"']*url\(\s*["']?#/i;
const CLASS_ANIMATION = /attributeName\s*=\s*["']\s*class/i;
/** The second is a type that browsers also take for a style sheet's. */
const STYLE_ADDRESS = /data:\s*(?:text\/css|application\/x-unknown)|<\?xml-stylesheet[^<>]*data:/i;
const DEEPEST_PART = 1000;
/** Drawings in drawings. Honest ones hold a few icons. */
const DEEPEST_PICTURE = 4;
/** So much of a shape's data, or of a text, takes as long as one more shape. */
const DATA_PER_SHAPE = 100;
const TEXT_PER_SHAPE = 10;
/** A page's comment that browsers end elsewhere. */
const UNCLEAR_COMMENT = /^<!---?>|--!>/;
/** Elements whose content browsers read as plain text, in which no comment begins. */
const TEXT_NAME = "(iframe|noembed|noframes|noscript|script|style|textarea|title|xmp)";
const PLAIN_ATTRIBUTES = `(?:\\s+[^\\s"'<>/=]+(?:=(?:"[^"<>]*"|'[^'<>]*'|[^\\s"'<>=]+))?)*\\s*/?>`;
/** The beginning of one, the beginning of one whose tag may end elsewhere, or an end. */
const TEXT_TAG = new RegExp(
  `<(?:${TEXT_NAME}${PLAIN_ATTRIBUTES}|${TEXT_NAME}|/${TEXT_NAME}(?=[\\t\\n\\f\\r />]))`,
  "gi",
);
/** One that ends where its quotes say. */
const CLEAR_TAG =
  /^\/?[a-z][^\s"'<>/=]*(?:(?:[ \t\n\f\r]+|(?<=["']))[^\s"'<>/=]+(?:[ \t\n\f\r]*=[ \t\n\f\r]*(?:"[^"]*"|'[^']*'|[^\s"'<>=]+))?)*[ \t\n\f\r]*\/?$/i;
/** With what a browser does for a drawing of its own. */
const PICTURE_WEIGHT = 50;
/** What `findReferences` gives for a filter that a style names by a function. */
export const FILTER_FUNCTION = ">filter";
/** The same for a movement. */
export const ANIMATION = ">animation";

export class Unreadable extends Error {}

function charOf(code: number): string {
  return code <= 0x10ffff ? String.fromCodePoint(code) : "";
}

function decodeEscapes(text: string): string {
  return text.replace(
    /\\(?:([\da-f]{1,6})(?:\r\n|\s)?|\r?\n)/gi,
    (_, hex = "") => hex && charOf(Number.parseInt(hex, 16)),
  );
}

function decodePercents(text: string): string {
  return text.replace(/(?:%[\da-f]{2})+/gi, (codes) =>
    new TextDecoder().decode(Uint8Array.from(codes.slice(1).split("%"), (hex) => Number.parseInt(hex, 16))),
  );
}

/** Up to the first character with a meaning of its own, so that no odd id can hide behind its spelling. */
function toKey(id: string): string {
  return /^[^\s"'()<>,;]*/.exec(id)?.[0] ?? "";
}

/** As a browser reads an address. */
function withoutLineEnds(text: string): string {
  return text.replace(/[\t\n\r]/g, "");
}

export function findReferences(value: string): string[] {
  if (!/[#%\\(]|animation/i.test(value)) return [];
  const plain = withoutLineEnds(decodePercents(decodeEscapes(value)));
  return [
    ...Array.from(plain.matchAll(/#([^\s"'()<>,;#]+)/g), ([, id = ""]) => id),
    ...Array.from(plain.matchAll(/(?:blur|drop-shadow)\(/gi), () => FILTER_FUNCTION),
    ...(/animation(?:-name)?\s*(?::|\/\*)/i.test(plain) ? [ANIMATION] : []),
  ];
}

/** Of a step that looks at all dots around each dot. */
function weighRadius(radius: string): number {
  return Math.max(0, ...(radius.match(/[\d.]+(?:e\d+)?/gi) ?? []).map(Number)) ** 2 / 10;
}

/** Of a step that reckons with so many dots for each dot: one number, or two. */
function weighKernel(order: string): number {
  const [columns = 3, rows = columns] = (order.match(/\d+/g) ?? []).map(Number);
  return columns * rows * 20;
}

/** At most so many, whatever way the numbers are written in: each command takes some, and a closing one none. */
function countCorners(geometry: string): number {
  return (geometry.match(/[a-z]|\d*\.?\d+/gi)?.length ?? 0) / 2;
}

/** Whether what hides its content from browsers goes on behind the text, as in a style that seems to end in a comment. */
function hidesWhatFollows(text: string): boolean {
  return [...HOLDERS, ["<![CDATA[", "]]>"] as const].some(([begin, end]) => {
    const at = text.lastIndexOf(begin);
    return at >= 0 && !text.includes(end, at + begin.length);
  });
}

function endOfTag(markup: string, start: number): number {
  for (let at = start; at < markup.length; at++) {
    const char = markup[at];
    if (char === ">") return at;
    if (char === '"' || char === "'") at = markup.indexOf(char, at + 1);
    if (at < 0) break;
  }
  throw new Unreadable("an open tag");
}

class Reader {
  readonly result: SvgMarkup = { roots: [], styles: "", size: 0, weight: 0, moves: false };
  private readonly open: SvgPart[] = [];
  private readonly entities = new Map([
    ["amp", "&"],
    ["lt", "<"],
    ["gt", ">"],
    ["quot", '"'],
    ["apos", "'"],
  ]);
  private readonly hasMarkers: boolean;
  private readonly hasDrawings: boolean;
  private readonly hasFormulas: boolean;
  /** Of the steps of the present filter, by name: the ids that they get here. */
  private readonly steps = new Map<string, string>();
  private readonly textTags: Iterator<RegExpExecArray, undefined>;
  private nextTextTag: RegExpExecArray | undefined;
  /** By name, how many ends those need that may be open where the last comment begins. A script can need two. */
  private readonly openTexts = new Map<string, number>();
  private innerLength = 0;
  private lastStep = "";
  private stepCount = 0;

  constructor(
    private readonly markup: string,
    private readonly isPage: boolean,
    private readonly depth: number,
    private readonly weighInner: (markup: string) => SvgWeight,
  ) {
    this.hasMarkers = /<(?:[^\s<>:]*:)?marker[\s>]/i.test(markup);
    this.hasDrawings = /<svg/i.test(markup);
    this.hasFormulas = /<math/i.test(markup);
    this.textTags = markup.matchAll(TEXT_TAG);
    this.nextTextTag = this.textTags.next().value;
  }

  read(): SvgMarkup {
    const { markup } = this;
    const text = decodeEscapes(this.decode(markup));
    // A comment can part a value; and what looks like one outside a style would hide all up to the next.
    const hasPartInVariable = () => [text, text.replace(STYLE_COMMENT, "")].some((each) => PART_IN_VARIABLE.test(each));
    const hasStyleAddress = STYLE_ADDRESS.test(withoutLineEnds(text));
    if (!this.isPage && hasStyleAddress) throw new Unreadable("a style that is elsewhere");
    if (RESOURCE.test(markup) && (hasStyleAddress || CLASS_ANIMATION.test(text) || hasPartInVariable()))
      throw new Unreadable("parts that are named elsewhere");
    if (!this.isPage && hasExtraMarks(text)) throw new Unreadable("thousands of accents");
    for (let at = 0, end = 0; (at = markup.indexOf("<", end)) >= 0;) {
      this.addData((at - end) / TEXT_PER_SHAPE);
      if (markup.startsWith("<!--", at)) end = this.skipUnseen("-->", at, at + 4);
      else if (markup.startsWith("<![CDATA[", at)) end = this.skipUnseen("]]>", at, at);
      else if (markup.startsWith("<?", at) && !this.isPage) end = this.skip("?>", at);
      else if (markup.startsWith("<!DOCTYPE", at) && !this.isPage) end = this.readDeclarations(at);
      else if (!/[a-z/_\u0080-\uffff]/i.test(markup[at + 1] ?? "")) end = this.skipSign(at);
      else end = this.readTag(at);
      if (!this.isPage && this.result.roots.length > 0 && this.open.length === 0) break;
    }
    if (this.open.length > 0 && !this.isPage) throw new Unreadable("an open element");
    return this.result;
  }

  /** Of a style sheet or an element's style. Anywhere else the same words only say something to a person. */
  private checkStyle(css: string): void {
    const plain = decodeEscapes(this.decode(css));
    if (!this.isPage && COLUMNS.test(plain)) throw new Unreadable("columns");
    if (this.hasMarkers && PATH_IN_STYLE.test(plain)) throw new Unreadable("corners in a style");
  }

  /** To the part that is open. */
  private addData(shapes: number): void {
    const part = this.open.at(-1);
    if (!part) return;
    part.weight += shapes;
    this.result.size += shapes;
  }

  /** A comment or a literal text, as long as a browser surely takes it for one. */
  private skipUnseen(mark: string, start: number, from: number): number {
    const end = this.skip(mark, from);
    const unseen = this.markup.slice(start, end);
    if (
      this.isPage &&
      this.hasDrawings &&
      (UNCLEAR_COMMENT.test(unseen) ||
        (unseen.startsWith("<![") && unseen.includes("<", 1)) ||
        this.mayEndText(unseen, start))
    )
      throw new Unreadable("a comment that ends early");
    return end;
  }

  /** In a page browsers also take "<!" and "<?" for a comment, which ends at the next ">". */
  private skipSign(at: number): number {
    const isUnclear = this.isPage && this.hasDrawings && /^<[!?][^<>]*</.test(this.markup.slice(at));
    if (isUnclear) throw new Unreadable("a comment that may hide a beginning");
    return at + 1;
  }

  /** Whether what looks like a comment may begin in an element's plain text, and hold the end of that. */
  private mayEndText(unseen: string, start: number): boolean {
    for (let tag = this.nextTextTag; tag && tag.index < start; tag = this.nextTextTag) {
      const [, begun, unclear, ended = ""] = tag;
      const name = (begun ?? unclear ?? ended).toLowerCase();
      const open = this.openTexts.get(name) ?? 0;
      this.openTexts.set(name, unclear ? Infinity : begun ? open + 1 : Math.max(0, open - 1));
      this.nextTextTag = this.textTags.next().value;
    }
    const text = unseen.toLowerCase();
    return Array.from(this.openTexts).some(([name, open]) => open > 0 && text.includes(`</${name}`));
  }

  private decode(text: string): string {
    if (!text.includes("&")) return text;
    return text.replace(/&(?:#(\d+)|#x([\da-f]+)|([^\s;&<#]+));?/gi, (whole, decimal = "", hex = "", name = "") =>
      name ? (this.entities.get(name) ?? whole) : charOf(decimal ? Number(decimal) : Number.parseInt(hex, 16)),
    );
  }

  /** Pages have names for two thousand characters. */
  private decodeName(text: string): string {
    if (this.isPage && /&(?!(?:amp|lt|gt|quot|apos|nbsp);)[a-z]\w*;/i.test(text)) throw new Unreadable("a hidden name");
    return this.decode(text);
  }

  private skip(end: string, from: number): number {
    const found = this.markup.indexOf(end, from);
    return found < 0 ? this.markup.length : found + end.length;
  }

  /** Some drawing programs shorten names with entities. One that holds markup could repeat itself without end. */
  private readDeclarations(at: number): number {
    const [head = ""] = /^<!DOCTYPE[^[>]*/i.exec(this.markup.slice(at, at + 2000)) ?? [];
    if (this.markup[at + head.length] === ">") return at + head.length + 1;
    const end = this.endOfDeclarations(at + head.length);
    const declarations = this.markup.slice(at, end);
    for (const [, name = "", quoted, apostrophed] of declarations.matchAll(ENTITY))
      this.entities.set(name, quoted ?? apostrophed ?? "");
    if (declarations.replace(ENTITY, "").includes("<!ENTITY")) throw new Unreadable("an entity with markup");
    if (declarations.replace(NAMESPACE_DEFAULT, "").includes("<!ATTLIST")) throw new Unreadable("hidden attributes");
    return end;
  }

  private endOfDeclarations(start: number): number {
    const sign = /<!--|<\?|["'\]]/g;
    for (sign.lastIndex = start; ;) {
      const [found] = sign.exec(this.markup) ?? [];
      if (!found) throw new Unreadable("open declarations");
      if (found === "]") return sign.lastIndex;
      sign.lastIndex = this.skip(HOLDERS.get(found) ?? found, sign.lastIndex);
    }
  }

  private readTag(at: number): number {
    const { markup, open } = this;
    const end = endOfTag(markup, at);
    const tag = markup.slice(at + 1, end);
    if (
      this.isPage &&
      this.hasDrawings &&
      /<(?:\/|svg)/i.test(tag) &&
      (!CLEAR_TAG.test(tag) || this.mayEndText(tag, at))
    )
      throw new Unreadable("a tag that may end early");
    const [fullName = ""] = /^\/?[^\s/]+/.exec(tag) ?? [];
    const name = fullName.replace(/^\/?(?:[^:]*:)?/, "").toLowerCase();
    if (name === "style" && !fullName.startsWith("/") && !tag.endsWith("/")) {
      const close = markup.slice(end).search(/<\/[^<>]*style/i);
      const css = markup.slice(end + 1, close < 0 ? undefined : end + close);
      // In a drawing they are elements like any others, which it may name.
      if ((open.length > 0 || this.hasFormulas) && /<[a-z]/i.test(css)) throw new Unreadable("elements in a style");
      if ((open.length > 0 || !this.isPage) && hidesWhatFollows(css)) throw new Unreadable("a style that ends later");
      if (this.isPage && this.hasDrawings && this.mayEndText(css, at)) throw new Unreadable("a style in a text");
      this.checkStyle(css);
      if (!this.isPage) this.checkStyle(css.replace(SEAM, ""));
      this.result.styles += `${this.decode(css)}\n`;
      this.result.weight += this.weighPictures(css);
      return close < 0 ? markup.length : this.skip(">", end + close);
    }
    if (open.length === 0 && name !== "svg") {
      this.result.weight += this.weighPictures(tag);
      return end + 1;
    }
    if (fullName.startsWith("/")) {
      this.close(name);
      return end + 1;
    }
    const part = this.toPart(name, tag.slice(fullName.length));
    (open.at(-1)?.children ?? this.result.roots).push(part);
    // A page takes such an end for an end only in a drawing.
    const endsItself = tag.endsWith("/") && !(this.isPage && this.isInText());
    if (open.length > DEEPEST_PART) throw new Unreadable("elements in elements");
    if (!endsItself && !VOID.test(name)) open.push(part);
    else this.noteResult(part);
    return end + 1;
  }

  private isInText(): boolean {
    return this.open.some(({ name }) => PAGE_HOLDER.test(name));
  }

  private close(name: string): void {
    const index = this.open.findLastIndex((part) => part.name === name);
    const isLast = index >= 0 && index === this.open.length - 1;
    // In a drawing of a page an end also ends what was left open before it.
    if (!isLast && (!this.isPage || this.isInText())) throw new Unreadable("elements that overlap");
    if (index < 0) return;
    for (const part of this.open.splice(index).toReversed()) this.noteResult(part);
  }

  /** What a step of a filter makes can go into any later one, and goes into the next unless that names another. */
  private noteResult(step: SvgPart): void {
    if (this.open.at(-1)?.name !== "filter") return;
    step.id = this.lastStep = `>${++this.stepCount}`;
    this.steps.set(step.result, step.id);
  }

  private findInputs(name: string, inputs: readonly string[]): string[] {
    if (name === "filter") {
      this.steps.clear();
      this.lastStep = "";
    }
    if (this.open.at(-1)?.name !== "filter" && name !== "femergenode") return [];
    return (inputs.length > 0 ? inputs : [""])
      .filter((input) => !OUTSIDE_INPUT.test(input))
      .map((input) => (input && this.steps.get(input)) || this.lastStep);
  }

  private toPart(name: string, attributes: string): SvgPart {
    const part: SvgPart = { name, id: "", result: "", classes: [], references: [], children: [], weight: 1 };
    const inputs: string[] = [];
    let corners = 0;
    let { length } = attributes;
    for (const [, fullKey = "", quoted, apostrophed, bare] of attributes.matchAll(ATTRIBUTE)) {
      const key = fullKey.replace(/^.*:/, "").toLowerCase();
      const value = quoted ?? apostrophed ?? bare ?? "";
      if (PHOTO_ADDRESS.test(value)) length -= value.length;
      if (key === "style") this.checkStyle(value);
      if (this.hasMarkers && GEOMETRY.test(key)) corners += countCorners(this.decode(value));
      // Of two ids a browser takes the first, and none with a prefix.
      const ownName = this.isPage ? fullKey.toLowerCase() : fullKey;
      if (ownName === "id") part.id ||= toKey(this.decodeName(value));
      else if (key === "class") part.classes.push(...this.decodeName(value).split(/\s+/));
      else if (key === "result") part.result ||= value;
      else if (key === "in" || key === "in2") inputs.push(value);
      else if (CELL_SPAN.test(key)) part.weight += Math.abs(Number.parseInt(this.decode(value), 10)) || 0;
      else if (key === "radius") part.weight += weighRadius(this.decode(value));
      else if (key === "order") part.weight += weighKernel(this.decode(value));
      else if (!LABEL.test(key) && !(key === "href" && POINTER.test(name))) {
        const pictures = this.weighPictures(value);
        part.weight += pictures;
        if (!pictures) part.references.push(...findReferences(this.decodeName(value)));
      }
    }
    const data = corners + length / DATA_PER_SHAPE;
    part.weight += data;
    this.result.size += 1 + data;
    part.references.push(...this.findInputs(name, inputs));
    return part;
  }

  /** Of drawings in a text, such as an icon in a diagram. */
  private weighPictures(text: string): number {
    if (!/svg/i.test(text) && !/[&\\]/.test(text)) return 0;
    const plain = decodeEscapes(this.decode(text));
    let weight = 0;
    for (const { 0: head, 1: comma, index } of plain.matchAll(SVG_ADDRESS)) {
      if (!comma) throw new Unreadable("a long address");
      if (this.depth >= DEEPEST_PICTURE) throw new Unreadable("drawings in drawings");
      const before = plain[index - 1] ?? "";
      const start = index + head.length;
      const end = plain.indexOf(before === "(" ? ")" : /["']/.test(before) ? before : "\0", start);
      const inner = readDrawing(head, plain.slice(start, end < 0 ? undefined : end));
      this.innerLength += inner.length;
      if (this.innerLength > 2 * this.markup.length) throw new Unreadable("drawings that overlap");
      const { size, weight: added, moves } = this.weighInner(inner);
      this.result.size += size;
      this.result.moves ||= moves;
      weight += PICTURE_WEIGHT + added;
    }
    return weight;
  }
}

/**
 * @param depth In how many other drawings this one is.
 * @param weighInner Gives the weight of a drawing inside this one.
 * @throws Unreadable
 */
export function readSvg(
  markup: string,
  isPage: boolean,
  depth: number,
  weighInner: (markup: string) => SvgWeight,
): SvgMarkup {
  return new Reader(markup, isPage, depth, weighInner).read();
}
