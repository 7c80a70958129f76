// Writes the parts of formulas that the package which draws Word files doesn't know by others.
import { child, findAll, make, readValue, writeValue } from "./packageParts.ts";

const makeSign = (near: Element, sign: string) => make(near, "r", make(near, "t", sign));
const rest = (element: Element) => [...element.childNodes];

function rename(element: Element, name: string, ...first: Element[]): void {
  element.replaceWith(make(element, name, ...first, ...rest(element)));
}

const WRITE: Record<string, (formula: Element) => void> = {
  /** A sign above. */
  acc(accent) {
    const looks = child(accent, "accPr");
    const sign = looks && child(looks, "chr");
    const [over, place] = [make(accent, "chr"), make(accent, "vertJc")];
    writeValue(over, "val", (sign && readValue(sign, "val")) ?? "\u0302");
    writeValue(place, "val", "bot");
    looks?.remove();
    rename(accent, "groupChr", make(accent, "groupChrPr", over, place));
  },
  borderBox: (box) => rename(box, "box"),
  /** Several terms in brackets. */
  d(brackets) {
    const looks = child(brackets, "dPr");
    const sign = looks && child(looks, "sepChr");
    const between = sign ? readValue(sign, "val") : "|";
    for (const term of [...brackets.children].filter(({ localName }) => localName === "e").slice(1))
      term.before(makeSign(term, between));
  },
  limUpp(limit) {
    const over = child(limit, "lim");
    if (over) rename(over, "sup");
    rename(limit, "sSup");
  },
  /** Takes room for what isn't seen, or shows it. */
  phant(phantom) {
    const looks = child(phantom, "phantPr");
    const isShown = looks && child(looks, "show");
    if (isShown && /^(?:0|false|off)$/.test(readValue(isShown, "val"))) phantom.remove();
    else rename(phantom, "box");
  },
  sSubSup(scripts) {
    const [base, sub] = [child(scripts, "e"), child(scripts, "sub")];
    if (base && sub) scripts.prepend(make(scripts, "e", make(scripts, "sSub", base, sub)));
    rename(scripts, "sSup");
  },
};

/** Without them the package would draw nothing of the file. */
const NEEDED: Record<string, string[]> = {
  bar: ["barPr"],
  d: ["dPr"],
  groupChr: ["groupChrPr"],
  nary: ["e"],
  rad: ["deg", "e"],
};

export function writeFormulas(part: Document): void {
  for (const [name, write] of Object.entries(WRITE)) for (const formula of findAll(part, name)) write(formula);
  for (const [name, children] of Object.entries(NEEDED))
    for (const formula of findAll(part, name))
      for (const needed of children) if (!child(formula, needed)) formula.prepend(make(formula, needed));
}
