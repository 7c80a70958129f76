import type { Unzipped } from "fflate";
import { child, find, findAll, findTemplates, parsePart } from "./packageParts.ts";

/** Each change of a colour is a factor and what it adds, for red, green and blue alike. */
const CHANGES: Record<string, (share: number) => [factor: number, more: number]> = {
  lumMod: (share) => [share, 0],
  lumOff: (share) => [1, share],
  shade: (share) => [share, 0],
  tint: (share) => [share, 1 - share],
};

/** Reads a fill's colour, or that of a name if there is none. */
export type ReadColor = (fill: Element | undefined, usual: string) => string;

/** A slide's templates tell what the names of its colours stand for. */
export function openColors(files: Unzipped, slide: string): ReadColor {
  const { master, theme } = findTemplates(files, slide);
  const names = find(parsePart(files, master), "clrMap");
  const scheme = find(parsePart(files, theme), "clrScheme");
  return (fill, usual) => {
    if (fill?.localName === "noFill") return "transparent";
    const color = fill && findAll(fill, "*").find(({ localName }) => localName.endsWith("Clr"));
    const name = color?.getAttribute("val") ?? usual;
    const source = (scheme && child(scheme, names?.getAttribute(name) ?? name))?.firstElementChild ?? color;
    const code = source?.getAttribute("lastClr") ?? source?.getAttribute("val") ?? "";
    const changes = [...(color?.children ?? [])].map((change) => {
      const share = Number(change.getAttribute("val")) / 100_000;
      return CHANGES[change.localName]?.(share) ?? [1, 0];
    });
    const parts = code.match(/[\da-f]{2}/gi)?.map((part) => {
      const value = changes.reduce(
        (sum, [factor = 1, more = 0]) => sum * factor + more,
        Number.parseInt(part, 16) / 255,
      );
      return Math.round(value * 255);
    });
    return parts ? `rgb(${parts.join(", ")})` : "gray";
  };
}
