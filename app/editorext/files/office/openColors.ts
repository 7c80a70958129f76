import type { Unzipped } from "fflate";
import { child, find, findAll, parsePart } from "./packageParts.ts";

/** Each change of a colour is a factor and what it adds, for red, green and blue alike. */
const CHANGES: Record<string, (share: number) => [factor: number, more: number]> = {
  lumMod: (share) => [share, 0],
  lumOff: (share) => [1, share],
  shade: (share) => [share, 0],
  tint: (share) => [share, 1 - share],
};

const USUAL_NAMES: Record<string, string> = { bg1: "lt1", tx1: "dk1", bg2: "lt2", tx2: "dk2" };

/** By the parts that tell them. */
const schemes = new Map<string | undefined, Element | undefined>();

/** Reads a fill's colour, or that of a name if there is none. */
export type ReadColor = (fill: Element | undefined, usual: string) => string;

/**
 * @param theme The part that tells the colours.
 * @param names What stands for them elsewhere, by attributes.
 */
export function openColors(files: Unzipped, theme: string | undefined, names?: Element): ReadColor {
  if (!schemes.has(theme)) schemes.set(theme, find(parsePart(files, theme), "clrScheme"));
  const scheme = schemes.get(theme);
  return (fill, usual) => {
    if (fill?.localName === "noFill") return "transparent";
    const color = fill && findAll(fill, "*").find(({ localName }) => localName.endsWith("Clr"));
    const name = color?.getAttribute("val") ?? usual;
    const known = names?.getAttribute(name) ?? USUAL_NAMES[name] ?? name;
    const source = (scheme && child(scheme, known))?.firstElementChild ?? color;
    const code = source?.getAttribute("lastClr") ?? source?.getAttribute("val") ?? "";
    let opacity = 1;
    const changes = [...(color?.children ?? [])].map((change) => {
      const share = Number(change.getAttribute("val")) / 100_000;
      if (change.localName === "alpha") opacity = share;
      return CHANGES[change.localName]?.(share) ?? [1, 0];
    });
    const parts = code.match(/[\da-f]{2}/gi)?.map((part) => {
      const value = changes.reduce(
        (sum, [factor = 1, more = 0]) => sum * factor + more,
        Number.parseInt(part, 16) / 255,
      );
      return Math.round(value * 255);
    });
    return parts ? `rgb(${parts.join(" ")} / ${opacity})` : "gray";
  };
}
