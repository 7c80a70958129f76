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

/** Of a file without colours of its own. */
const USUAL_COLORS = {
  dk1: "000000",
  lt1: "ffffff",
  dk2: "1f497d",
  lt2: "eeece1",
  accent1: "4f81bd",
  accent2: "c0504d",
  accent3: "9bbb59",
  accent4: "8064a2",
  accent5: "4bacc6",
  accent6: "f79646",
};

const readCode = (color: Element | null | undefined) =>
  color?.getAttribute("lastClr") ?? color?.getAttribute("val") ?? "";

/** By the parts that tell them. Many charts name the same one. */
const schemes = new Map<string | undefined, Map<string, string>>();

function readScheme(files: Unzipped, theme: string | undefined): Map<string, string> {
  const known = schemes.get(theme);
  if (known) return known;
  const own = [...(find(parsePart(files, theme), "clrScheme")?.children ?? [])];
  const scheme = new Map([
    ...Object.entries(USUAL_COLORS),
    ...own.map(({ localName, firstElementChild }): [string, string] => [localName, readCode(firstElementChild)]),
  ]);
  schemes.set(theme, scheme);
  return scheme;
}

/** Reads a fill's colour, or that of a name if there is none. */
export type ReadColor = (fill: Element | undefined, usual: string) => string;

/**
 * @param theme The part that tells the colours.
 * @param names What stands for them elsewhere, by attributes.
 */
export function openColors(files: Unzipped, theme: string | undefined, names?: Element): ReadColor {
  const scheme = readScheme(files, theme);
  const readColor: ReadColor = (fill, usual) => {
    if (fill?.localName === "noFill") return "transparent";
    // Its lines can be white as the page is.
    if (fill?.localName === "pattFill") {
      const lines = child(fill, "fgClr");
      const ground = child(fill, "bgClr") ?? lines;
      return `color-mix(in srgb, ${readColor(lines, usual)}, ${readColor(ground, usual)})`;
    }
    const color = fill && findAll(fill, "*").find(({ localName }) => localName.endsWith("Clr"));
    const name = color?.getAttribute("val") ?? usual;
    const code = scheme.get(names?.getAttribute(name) ?? USUAL_NAMES[name] ?? name) ?? readCode(color);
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
  return readColor;
}
