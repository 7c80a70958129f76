import {
  ANIMATION,
  FILTER_FUNCTION,
  findReferences,
  readSvg,
  type SvgMarkup,
  type SvgPart,
  type SvgWeight,
} from "./readSvg.ts";

/** What references may add. A browser takes about half a second for as many shapes. */
const MOST_ADDED = 20_000;
/** A drawing that repeats small parts, as charts do, grows with the number of its own elements. */
const MOST_REPEATED = 10;
/** What they draw takes the place of a colour or a corner, so it is drawn once for each shape below. */
const INHERITED = /^(?:marker|pattern)$/;

/** What moves is drawn anew for each frame, all of it. So little leaves the window time for the next key. */
const MOST_MOVING = 40_000;
const MOVER = /^(?:animate.*|set)$/;

/** It works on each dot of what it is for. */
const FILTER_WEIGHT = 50;
/** A shape that stays as it is costs little from the second frame on, but no filter. */
const MOVING_FILTER_WEIGHT = 600;

/** Everybody waits while a server looks up what names what. */
const MOST_LOOKS = 2_000_000;

interface StyleRule {
  /** All names that an element must have for it; none for any element. */
  names: string[];
  references: string[];
}

function lastNames(selector: string): string[] {
  const last =
    selector
      .trim()
      .split(/[\s>+~]+/)
      .at(-1) ?? "";
  // Whatever is more than plain names may fit any element.
  return /^[\w.#-]+$/.test(last) ? (last.toLowerCase().match(/[.#]?[^.#]+/g) ?? []) : [];
}

/** Names alone: neither an address nor what may be a part of the rule around it. */
const isPlainHead = (text: string) => !/[;\\]|url/i.test(text);

/** By the first of their names. */
function readRules(styles: string): Map<string | undefined, StyleRule[]> {
  const rules = new Map<string | undefined, StyleRule[]>();
  const texts = styles.split(/([{}])/);
  for (let i = 0; i < texts.length; i += 2) {
    const text = texts[i] ?? "";
    if (texts[i + 1] === "{" && isPlainHead(text)) continue;
    const references = findReferences(text);
    if (references.length === 0) continue;
    // Behind a rule inside another, the outer one may go on.
    const head = texts[i - 1] === "{" ? (texts[i - 2] ?? "") : "";
    for (const selector of isPlainHead(head) && !text.includes("--") ? head.split(",") : [""]) {
      const names = lastNames(selector);
      const known = rules.get(names[0]);
      if (known) known.push({ names, references });
      else rules.set(names[0], [{ names, references }]);
    }
  }
  return rules;
}

/** Counts what a browser would build, each part once. */
class Expansion {
  private readonly byId = new Map<string, SvgPart[]>();
  private readonly rules: ReturnType<typeof readRules>;
  private readonly known = new Map<SvgPart, number>();
  private readonly active = new Set<SvgPart>();
  private looks = 0;
  readonly moves: boolean;
  private readonly filterWeight: number;

  constructor(
    private readonly markup: SvgMarkup,
    isPage: boolean,
  ) {
    this.rules = readRules(markup.styles);
    const parts = [...markup.roots];
    // The list grows while it is walked.
    for (const part of parts) {
      const namesakes = this.byId.get(part.id);
      if (namesakes) namesakes.push(part);
      else if (part.id) this.byId.set(part.id, [part]);
      for (const child of part.children) parts.push(child);
      part.references.push(...this.findRuleReferences(part));
    }
    // Of a page only the part that moves is drawn anew.
    this.moves =
      !isPage &&
      (markup.moves || parts.some(({ name, references }) => MOVER.test(name) || references.includes(ANIMATION)));
    this.filterWeight = this.moves ? MOVING_FILTER_WEIGHT : FILTER_WEIGHT;
  }

  count(): number {
    return this.markup.roots.reduce((sum, root) => sum + this.weigh(root, undefined), 0);
  }

  /** @param holder The nearest part around it that has an id. */
  private weigh(part: SvgPart, holder: SvgPart | undefined): number {
    const known = this.known.get(part);
    if (known !== undefined) return known;
    const ownHolder = part.id ? part : holder;
    this.active.add(part);
    let weight = part.weight;
    for (const child of part.children) weight += this.weigh(child, ownHolder);
    let inherited = 0;
    for (const id of part.references) {
      if (id === FILTER_FUNCTION) weight += this.filterWeight;
      const found = this.byId.get(id) ?? [];
      this.look(found.length);
      const added = found.reduce((most, target) => Math.max(most, this.weighTarget(target, ownHolder)), 0);
      if (found.some(({ name }) => INHERITED.test(name))) inherited += added;
      else weight += added + (found[0]?.name === "filter" ? this.filterWeight : 0);
    }
    weight *= 1 + inherited;
    this.active.delete(part);
    if (part.id) this.known.set(part, weight);
    return weight;
  }

  /** A part that names itself isn't drawn again. Circles by way of others can unfold in many orders. */
  private weighTarget(target: SvgPart, holder: SvgPart | undefined): number {
    if (!this.active.has(target)) return this.weigh(target, undefined);
    return target === holder ? 0 : Infinity;
  }

  private look(times: number): void {
    this.looks += times;
    if (this.looks > MOST_LOOKS) throw new Error("too many names");
  }

  private findRuleReferences({ name, id, classes }: SvgPart): string[] {
    if (this.rules.size === 0) return [];
    const names = [name, `#${id.toLowerCase()}`, ...classes.map((className) => `.${className.toLowerCase()}`)];
    const near = [undefined, ...names].flatMap((first) => this.rules.get(first) ?? []);
    this.look(near.length);
    const fitting = near.filter((rule) => rule.names.every((each) => names.includes(each)));
    return fitting.flatMap((rule) => rule.references);
  }
}

/** @throws Error when it can't be told, or is far too much. */
function weighSvg(markup: string, isPage = false, depth = 0): SvgWeight {
  const read = readSvg(markup, isPage, depth, (inner) => weighSvg(inner, false, depth + 1));
  const expansion = new Expansion(read, isPage);
  const { moves } = expansion;
  const weight = read.weight + expansion.count();
  const most = moves ? MOST_MOVING : MOST_ADDED + MOST_REPEATED * read.size;
  if (!(weight <= most)) throw new Error("too much to draw");
  return { size: read.size, weight, moves };
}

/**
 * Whether a browser can draw it without holding up its window: a few lines can name each other so that they stand for
 * billions of shapes. All drawings that come from others pass here before they are shown.
 * @param isPage The markup is a page with drawings in it.
 */
export function isDrawable(markup: string, isPage = false): boolean {
  try {
    weighSvg(markup, isPage);
    return true;
  } catch {
    // Unreadable, or nested too deeply to be followed.
    return false;
  }
}

/** Holds an element's id while nothing may find it. */
export const LOST_ID = "data-orv-id";

/**
 * For a page that can't be drawn as it is: no part of its drawings finds another. Whoever shows it also has to forbid
 * pictures at data addresses.
 */
export function withoutReferences(page: string): string {
  return page.replace(/([\s/"'])id(?=\s*=)/gi, `$1${LOST_ID}`);
}
