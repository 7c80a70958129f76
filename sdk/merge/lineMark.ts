const ITEM = String.raw`(?:[-*+]|\d{1,9}[.)])(?:[ \t]+|(?![^\n]))(?:\[[ xX]\](?:[ \t]+|(?![^\n])))?`;

const MARK = String.raw`(?:(?:>[ \t]*)+(?:${ITEM})?|${ITEM})`;

/** What makes a line of Markdown a quote or an item of a list. */
export const LINE_MARK = String.raw`(?<=(?:^|\n)[ \t]*)${MARK}`;

const ANY_MARK = new RegExp(String.raw`(^|\n)[ \t]*${MARK}`, "g");
const MARK_HERE = new RegExp(LINE_MARK, "y");
/** The quote, how far it is indented, the item's sign, and its box, each with the blanks behind it. */
const PARTS = /^((?:[ \t]*>[ \t]?)*)([ \t]*)((?:(?:[-*+]|\d+[.)])[ \t]*)?)((?:\[.\][ \t]*)?)/;

/** "*" is one only before a blank or nothing, and at the start of a line. */
export function isLineMark(text: string, start: number): boolean {
  MARK_HERE.lastIndex = start;
  return MARK_HERE.test(text);
}

const withoutNumber = (sign: string) => sign.replace(/\d+/, "");

export const withoutMarks = (text: string): string => text.replace(ANY_MARK, "$1");

/**
 * Of each part of a line's mark that which a side has changed: one may have ticked the item that the other has indented. An
 * item's number follows those above it, and is no change beside a true one.
 */
export function mergeMarks(before: string, theirs: string, mine: string): string {
  const [old = [], theirParts = [], myParts = []] = [before, theirs, mine].map((mark) => PARTS.exec(mark)?.slice(1));
  const [quote = "", indent = "", sign = "", box = ""] = myParts.map((myPart, index) => {
    const [theirPart = "", was = ""] = [theirParts[index], old[index]];
    const isRenumbered =
      withoutNumber(myPart) === withoutNumber(was) && withoutNumber(theirPart) !== withoutNumber(was);
    return myPart === was || isRenumbered ? theirPart : myPart;
  });
  return quote + indent + sign + (sign && box);
}

const IS_ITEM = new RegExp(String.raw`^\s*(?:>[ \t]*)*${ITEM}`);

/** As somebody has written an item before it was ticked. */
export const withoutTick = (line: string): string =>
  IS_ITEM.test(line) ? line.replace(/^([^[]*\[)[xX](?=\])/, "$1 ") : line;

/** Whether an item was ticked, or its tick taken back. */
export function isOtherBox(before = "", after = ""): boolean {
  const [old, box] = [before, after].map((mark) => PARTS.exec(mark)?.[4]?.trim());
  return !!old && !!box && old !== box;
}
