// Writes lines that don't begin on the left so that they read as they should. The package that draws slides puts each
// bullet on the left, and goes on to the right from there.
import { DRAWING, findAll } from "../packageParts.ts";

/** Has no width, and lets the signs beside it stand as in Hebrew or Arabic text. */
const RIGHT_TO_LEFT = "\u200f";
/** Not those of numbers. */
const SIGNS = /(?![%‰°$€£₪])[^\p{L}\p{M}\p{N}\s](?!\d)/gu;

/** @param looks The line's own, and then what it takes others from, nearest first. */
export function alignLine(line: Element, looks: Element[]): void {
  const readLook = (name: string) => looks.map((each) => each.getAttribute(name)).find((each) => each !== null) ?? "";
  const texts = findAll(line, "t");
  if (/^(?:1|true)$/.test(readLook("rtl"))) {
    for (const text of texts)
      text.textContent = text.textContent.replaceAll(SIGNS, `${RIGHT_TO_LEFT}$&${RIGHT_TO_LEFT}`);
    texts[0]?.prepend(RIGHT_TO_LEFT);
  }
  if (!/^(?:ctr|r)$/.test(readLook("algn"))) return;
  const isBullet = ({ localName }: Element) => /^bu(?:AutoNum|Blip|Char|None)$/.test(localName);
  const bullet = looks.flatMap((each) => [...each.children].find(isBullet) ?? [])[0];
  if (bullet?.localName !== "buChar") return;
  texts[0]?.prepend(`${bullet.getAttribute("char")} `);
  const [own] = looks;
  [...(own?.children ?? [])].find(isBullet)?.remove();
  own?.append(document.createElementNS(DRAWING, "buNone"));
}
