// An operation knows no line breaks. Who presses Enter puts in a line that has the end of another, and who joins two lines
// puts the text of one behind the other. So a break is told by the two letters between which it stands: in "buy|milk" by
// "y" and "m". Where these are neighbours in the merged note, or end and begin two lines, this tells what somebody has made.
import type { DocBlock } from "../doc/DocData.ts";
import { type Branch, type Characters, textOf } from "./Characters.ts";
import { isInWord } from "./isInWord.ts";

/** Where somebody has split a line of the common document. */
interface NewBreak {
  /** The line that begins there. */
  block: DocBlock;
  /** Its first letter that was in the common document. */
  firstCommon: number;
  /** The lines that were written between the two parts, as "call Bob" in "buy|call Bob|milk". */
  between: readonly DocBlock[];
}

/** In which of some lines letters stand, and where there, by their numbers. */
class Places {
  /** The line's index from 1 on, or 0. */
  private readonly indexes: Uint32Array;
  private readonly offsets: Uint32Array;

  constructor(
    private readonly lines: readonly DocBlock[],
    characters: Characters,
  ) {
    this.indexes = new Uint32Array(characters.count);
    this.offsets = new Uint32Array(characters.count);
    for (const [index, line] of lines.entries()) {
      let offset = 0;
      for (const number of characters.of(line)) {
        this.indexes[number] = index + 1;
        this.offsets[number] = offset++;
      }
    }
  }

  lineOf(number: number): DocBlock | undefined {
    return this.lines[(this.indexes[number] ?? 0) - 1];
  }

  offsetOf(number: number): number {
    return this.offsets[number] ?? 0;
  }
}

/** The line breaks that two people have made and taken away in a common document. */
export class LineBreaks {
  /** Where the letters of the common document stood, as far as somebody has changed their lines. */
  private readonly base: Places;
  /** Where each of the branches has these letters, and those that it has put in. */
  private readonly sides: readonly Places[];
  /** The lines that somebody has put in. */
  private readonly newLines: ReadonlySet<DocBlock>;

  /** @param isThere Whether a letter is still in the merged note. */
  constructor(
    private readonly branches: readonly [Branch, Branch],
    private readonly characters: Characters,
    private readonly isThere: (number: number) => boolean,
  ) {
    const before = new Map(branches.flatMap((branch) => [...branch.before]));
    this.base = new Places([...before.values()], characters);
    this.sides = branches.map((branch) => {
      const untouched = [...before.values()].filter(({ id }) => !branch.before.has(id));
      return new Places([...untouched, ...branch.after.map(({ block }) => block)], characters);
    });
    const changed = branches.flatMap(({ after }) => after);
    this.newLines = new Set(changed.flatMap(({ block, previous }) => (previous ? [] : [block])));
  }

  /** Whether a letter was in the common document. */
  isCommon(number: number): boolean {
    return this.base.lineOf(number) !== undefined;
  }

  /** Whether a letter stood before another in one line of the common document. */
  isBefore(number: number, other: number): boolean {
    const { base } = this;
    return base.lineOf(number) === base.lineOf(other) && base.offsetOf(number) < base.offsetOf(other);
  }

  /** Whether a letter was typed in a line that its writer has begun. */
  isInNewLine(number: number): boolean {
    return !this.isCommon(number) && this.sides.some((side) => this.newLines.has(side.lineOf(number) as DocBlock));
  }

  /** What stood between two letters, as if their lines had followed each other. */
  private readBetween(last: number, first: number): number[] {
    const [line, nextLine] = [this.base.lineOf(last), this.base.lineOf(first)];
    if (!line || !nextLine) return [];
    const [from, to] = [this.base.offsetOf(last) + 1, this.base.offsetOf(first)];
    const [numbers, nextNumbers] = [this.characters.of(line), this.characters.of(nextLine)];
    return line === nextLine ? numbers.slice(from, to) : [...numbers.slice(from), ...nextNumbers.slice(0, to)];
  }

  /**
   * Whether two letters that end a line and begin the next belong into one line: "buy" and "milk" were two, and somebody has
   * joined them, or they were one, and nobody has split it.
   * @param isEmpty Whether there is nothing to be seen in one of the lines.
   */
  isJoined(last: number, first: number, isEmpty: boolean): boolean {
    const isOneLine = (side: Places) =>
      side.lineOf(last) !== undefined &&
      side.lineOf(last) === side.lineOf(first) &&
      side.offsetOf(last) < side.offsetOf(first);
    const wasOneLine = this.base.lineOf(last) === this.base.lineOf(first);
    const belong = wasOneLine && !isEmpty ? this.sides.every(isOneLine) : this.sides.some(isOneLine);
    return belong && !this.readBetween(last, first).some(this.isThere);
  }

  /** Whether a letter's word went on behind it, or before it, with letters that are gone: "k" in "milk", now "mild". */
  private isReplaced(side: Places, number: number, step: 1 | -1): boolean {
    const line = side.lineOf(number);
    if (!line) return false;
    const offset = side.offsetOf(number);
    const next = this.characters.of(line)[offset + step];
    return next !== undefined && !this.isThere(next) && isInWord(textOf(line), Math.max(offset, offset + step));
  }

  /** Whether somebody has two neighbours in two lines, as in "one day|two", and nobody has made one word of them. */
  isParted(text: readonly number[], at: number): boolean {
    const [last = -1, first = -1] = text.slice(at - 1, at + 1);
    if (this.sides.every((side) => side.lineOf(last) === side.lineOf(first))) return false;
    const isOneWord = (side: Places) => {
      const isNext = side.lineOf(last) === side.lineOf(first) && side.offsetOf(last) + 1 === side.offsetOf(first);
      return isNext || this.isReplaced(side, last, 1) || this.isReplaced(side, first, -1);
    };
    const hasBreak = (side: Places) => {
      const findNext = (from: number, step: 1 | -1) => {
        let next = from;
        while (next >= 0 && next < text.length && !side.lineOf(text[next] ?? -1)) next += step;
        return side.lineOf(text[next] ?? -1);
      };
      const [above, below] = [findNext(at - 1, -1), findNext(at, 1)];
      return above && below && above !== below;
    };
    return this.sides.some(hasBreak) && !this.sides.some(isOneWord);
  }

  /** Where a branch has split lines, in the order of its document. */
  findNew(branch: Branch): NewBreak[] {
    const found: NewBreak[] = [];
    const side = this.sides[this.branches.indexOf(branch)];
    let last: DocBlock | undefined;
    /** The new lines since the last one that has letters of the common document. */
    let written: DocBlock[] = [];
    for (const { block } of branch.after) {
      const firstCommon = this.characters.of(block).find((number) => this.isCommon(number));
      const line = firstCommon === undefined ? undefined : this.base.lineOf(firstCommon);
      if (firstCommon === undefined || !line) {
        if (block.text && this.newLines.has(block)) written.push(block);
        else last = undefined;
        continue;
      }
      // The line above is where the branch has the nearest letter that stood before this one.
      const numbers = this.characters.of(line);
      let before = this.base.offsetOf(firstCommon) - 1;
      while (before >= 0 && branch.gone.has(numbers[before] ?? -1)) before--;
      const above = side?.lineOf(numbers[before] ?? -1);
      // Words may also have been taken from one line to another that was there.
      const isNew = this.newLines.has(block) || (above && this.newLines.has(above));
      if (above && above !== block && isNew) found.push({ block, firstCommon, between: above === last ? written : [] });
      [last, written] = [block, []];
    }
    return found;
  }
}
