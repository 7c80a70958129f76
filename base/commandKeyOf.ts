/** Dvorak and others have these where a US keyboard has letters. Hebrew has "'" on the letter W, and Arabic "/" on L. */
const SIGNS_AMONG_LETTERS = /^(?:[.,;:<>?"]|'(?!KeyW)|\/Period)/;
const SIGNS_BY_PLACE: Record<string, string> = { Comma: ",", Period: "." };

type KeyPress = Pick<KeyboardEvent, "key" | "code" | "metaKey" | "altKey">;

/**
 * What a shortcut calls a key: its letter in lower case, its digit or sign, or a name such as "Enter". A Latin letter
 * counts as the layout has it. Digits go by their place, since French keyboards type them with Shift, and so do all keys
 * of a layout without Latin letters.
 */
export function commandKeyOf({ key, code, metaKey, altKey }: KeyPress): string {
  // On a Mac, Option makes accented letters and dead keys of plain letters.
  const hasOption = metaKey && altKey;
  // Among them is "Process", which an input method has taken.
  if (/^\w{2,}$/.test(key) && !(key === "Dead" && hasOption)) return key;
  // Browsers take an accented letter on a letter's key by its place. But Ctrl and Alt may write it, as "€" with the key E.
  const isPlain = hasOption || (!altKey && code.startsWith("Key"));
  const isLatin = (isPlain ? /^[a-zı]$/i : /^[\p{Script=Latin}\p{Sc}]$/u).test(key);
  // French keyboards have "-", with which browsers zoom, on a digit's key. On the 3 it is Thai, and the digit counts.
  const isZoom = key === "-" && code !== "Digit3";
  const isPrinted = code.startsWith("Digit") ? isZoom : isLatin || SIGNS_AMONG_LETTERS.test(key + code);
  const place = /^(?:Key|Digit)(.)$/.exec(code)?.[1]?.toLowerCase() ?? SIGNS_BY_PLACE[code];
  // The key I types "ı" in Turkish.
  return (!isPrinted && place) || key.toUpperCase().toLowerCase();
}
