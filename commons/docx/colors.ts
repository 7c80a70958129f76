/** By the number in the attribute "style-color-N". */
export const TEXT_COLORS = ["d83931", "de7802", "dc9b04", "2ea121", "245bdb", "6425d0", "8f959e"];

/** By the number in "style-bg-color-N": Word knows only a few highlights for text, but fills a cell with any colour. */
export const BACKGROUNDS = [
  { highlight: "magenta", fill: "fbbab6" },
  { highlight: "yellow", fill: "ffdcb0" },
  { highlight: "yellow", fill: "fff7a0" },
  { highlight: "green", fill: "ceefc5" },
  { highlight: "blue", fill: "d1ddfb" },
  { highlight: "magenta", fill: "d9cbf8" },
  { highlight: "lightGray", fill: "eaeaea" },
  { highlight: "red", fill: "fe837c" },
  { highlight: "yellow", fill: "ffbd6a" },
  { highlight: "yellow", fill: "ffe662" },
  { highlight: "darkGreen", fill: "a8f393" },
  { highlight: "blue", fill: "98b5ff" },
  { highlight: "darkMagenta", fill: "b394f8" },
  { highlight: "darkGray", fill: "b1b1b1" },
] as const;

const NAMED_COLORS = new Map([
  ["red", "FF0000"],
  ["green", "00FF00"],
  ["blue", "0000FF"],
]);

/** Six hexadecimal digits, the only form that Word reads; nothing for a colour that has no such form here. */
export function colorToHex(color: string): string | undefined {
  if (/^#[\da-f]{6}([\da-f]{2})?$/i.test(color)) return color.slice(1, 7);
  if (/^#[\da-f]{3}$/i.test(color)) return color.slice(1).replace(/./g, "$&$&");
  const parts = /rgb\((\d+), *(\d+), *(\d+)\)/.exec(color)?.slice(1);
  return (
    parts?.map((part) => Math.min(Number(part), 255).toString(16).padStart(2, "0")).join("") ?? NAMED_COLORS.get(color)
  );
}
