// Writes the numbers of a Word file's lists and headings as text. The package that draws it would count each list for
// itself, and all levels in one way.
import type { Unzipped } from "fflate";
import { formatNumber } from "./formatNumber.ts";
import { child, find, findAll, make, parsePart, readValue, writeValue } from "./packageParts.ts";
import { moveSigns, SIGN_FONT } from "./readSigns.ts";

/** Of a number. It is repeated by each paragraph of its level, and its parts can be long. */
const MOST_LETTERS = 255;

interface Place {
  list: string;
  level: number;
}

interface List {
  /** Whose numbers it counts on. */
  definition: string;
  levels: Element[];
  /** With which numbers it begins anew, by level, until it has. */
  starts: Map<number, number>;
}

const readChild = (element: Element | undefined, name: string) => {
  const found = element && child(element, name);
  return found && readValue(found, "val");
};
const readNumber = (text: string | undefined) => (text ? Number(text) : undefined);

/** Counts through all lists of a file. Those of one definition go on with each other's numbers. */
export class ListNumbers {
  private readonly styles: Map<string, Element>;
  private readonly definitions: Map<string, Element>;
  private readonly lists = new Map<string, List>();
  private readonly counts = new Map<string, (number | undefined)[]>();

  constructor(files: Unzipped, numbering: Document) {
    this.styles = new Map(
      findAll(parsePart(files, "word/styles.xml"), "style").map((style) => [readValue(style, "styleId"), style]),
    );
    this.definitions = new Map(
      findAll(numbering, "abstractNum").map((each) => [readValue(each, "abstractNumId"), each]),
    );
    const lists = new Map(findAll(numbering, "num").map((list) => [readValue(list, "numId"), list]));
    for (const [id, list] of lists) {
      // A definition can name a style, which names the list that has the levels.
      const link = readChild(this.definitions.get(readChild(list, "abstractNumId") ?? ""), "numStyleLink");
      const linked = link && lists.get(readChild(find(this.styles.get(link) ?? list, "numPr"), "numId") ?? "");
      const definition = readChild(linked || list, "abstractNumId") ?? "";
      const levels: Element[] = [];
      const starts = new Map<number, number>();
      for (const level of findAll(this.definitions.get(definition) ?? list, "lvl"))
        levels[Number(readValue(level, "ilvl"))] ??= level;
      for (const change of findAll(list, "lvlOverride")) {
        const index = Number(readValue(change, "ilvl"));
        const level = child(change, "lvl");
        if (level) levels[index] = level;
        const start = readNumber(readChild(change, "startOverride") ?? readChild(level, "start"));
        if (start !== undefined) starts.set(index, start);
      }
      this.lists.set(id, { definition, levels, starts });
      const named = child(list, "abstractNumId");
      if (named) writeValue(named, "val", definition);
    }
  }

  /** Puts its number before the text of each paragraph that has one. */
  write(part: Document): void {
    for (const paragraph of findAll(part, "p")) {
      const looks = child(paragraph, "pPr");
      const place = looks && this.findPlace(looks);
      const list = this.lists.get(place?.list ?? "");
      const level = list?.levels[place?.level ?? 0];
      if (!place || !level) continue;
      const text = this.count(place, list);
      // The package finds the indents by them.
      const named = child(looks, "numPr") ?? looks.appendChild(make(looks, "numPr"));
      const [levelName, listName] = [make(looks, "ilvl"), make(looks, "numId")];
      writeValue(levelName, "val", String(place.level));
      writeValue(listName, "val", place.list);
      named.replaceChildren(levelName, listName);
      if (!text) continue;
      const fonts = find(level, "rFonts");
      const font = fonts ? readValue(fonts, "ascii") : "";
      const signs = SIGN_FONT.test(font) ? moveSigns(text) : text;
      const own = [child(looks, "rPr"), child(level, "rPr")].flatMap((each) => [
        ...(each?.cloneNode(true).childNodes ?? []),
      ]);
      const gap = readChild(level, "suff") ?? "tab";
      const run = make(looks, "r", make(looks, "rPr", ...own), make(looks, "t", signs));
      if (gap !== "nothing") run.append(gap === "tab" ? make(looks, "tab") : make(looks, "t", "\u00a0"));
      looks.after(run);
    }
  }

  /** The paragraph's own place, or that of its style. */
  private findPlace(looks: Element): Place | undefined {
    const own = child(looks, "numPr");
    let list = readChild(own, "numId");
    let level = readNumber(readChild(own, "ilvl"));
    let style = readChild(looks, "pStyle");
    const seen = new Set<string>();
    while (list === undefined && style && !seen.has(style)) {
      seen.add(style);
      const element = this.styles.get(style);
      const place = element && find(element, "numPr");
      list = readChild(place, "numId");
      const named = this.lists.get(list ?? "")?.levels.findIndex((each) => each && readChild(each, "pStyle") === style);
      level ??= named !== undefined && named >= 0 ? named : readNumber(readChild(place, "ilvl"));
      style = readChild(element, "basedOn");
    }
    return list ? { list, level: level ?? 0 } : undefined;
  }

  private count({ level }: Place, list: List): string {
    const counts = this.counts.get(list.definition) ?? [];
    this.counts.set(list.definition, counts);
    const startOf = (index: number) => readNumber(readChild(list.levels[index], "start")) ?? 1;
    const before = counts[level];
    // A list begins anew only once.
    counts[level] = list.starts.get(level) ?? (before === undefined ? startOf(level) : before + 1);
    list.starts.delete(level);
    for (let deeper = level + 1; deeper < counts.length; deeper++) {
      const restart = readNumber(readChild(list.levels[deeper], "lvlRestart"));
      if (restart === undefined || level < restart) counts[deeper] = undefined;
    }
    const own = list.levels[level];
    const isLegal = own && child(own, "isLgl");
    const text = (readChild(own, "lvlText") ?? "").slice(0, MOST_LETTERS);
    const number = text.replaceAll(/%([1-9])/g, (_, place: string) => {
      const index = Number(place) - 1;
      const format = readChild(list.levels[index], "numFmt") ?? "decimal";
      return formatNumber(counts[index] ?? startOf(index), isLegal ? "decimal" : format);
    });
    return number.slice(0, MOST_LETTERS);
  }
}

/** Leaves the indents of all levels, without numbers. */
export function emptyLevels(numbering: Document): void {
  for (const level of findAll(numbering, "lvl")) {
    for (const name of ["lvlText", "lvlPicBulletId"]) child(level, name)?.remove();
    const format = child(level, "numFmt") ?? level.appendChild(make(level, "numFmt"));
    writeValue(format, "val", "none");
  }
}
