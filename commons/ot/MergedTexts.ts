import { difference, isEqual, isNil, omit, omitBy, union } from "es-toolkit";
import { getContainerBlocks } from "../doc/DocData.ts";
import type { DocBlock, DocData, TextAttributes, TextChangeOp, TextOp } from "../doc/DocData.ts";
import { createTextBlockData } from "../doc/createDoc.ts";
import { genId } from "../doc/genId.ts";
import { isInWord } from "./Arrivals.ts";
import { deleteBlockOp, editTextOp, insertBlockOp, updateBlockOp } from "./blockOps.ts";
import { textOf, type Branch, type ChangedBlock, type Characters, type Result } from "./Characters.ts";
import { composeOps, DocType, type DocOp } from "./DocType.ts";
import { LineBreaks } from "./lineBreaks.ts";
import { changeCopy, changeFields, Copies } from "./movedFields.ts";
import { hasWord, insertLinesOp, nameSavedLine, takeOutOp } from "./rescuedLines.ts";
import { readHolders, trim } from "./shown.ts";

/** A character in its place. Those that go and those that come are marked, so that the difference can be told. */
interface Cell {
  number: number;
  insert: string;
  attributes: TextAttributes | undefined;
  line: Line;
  isNew?: boolean;
  isGone?: boolean;
  format?: TextAttributes;
}

interface Line {
  cells: Cell[];
  /** Its end, which somebody has put into a new line. */
  next?: NextLine;
}

interface NextLine extends Line {
  /** But for the text. */
  wanted: DocBlock;
}

/** A line that the merge has left changed. */
interface MergedLine extends NextLine {
  key: string;
  index: number;
  block: DocBlock;
  /** We have put it in, but others have put the same into another place. */
  isDoubled?: boolean;
  /** Its beginning, which the merge has brought here, but which somebody has parted from the rest. */
  above?: NextLine;
}

function isGoing({ isDoubled, cells }: MergedLine): boolean {
  return isDoubled === true && cells.every(({ isGone }) => isGone);
}

/** A new line for words that have no place any more. */
interface RescuedLine extends Line {
  writer: DocData;
  /** The block in which they were written. */
  id: string;
  block: DocBlock;
}

const isMerged = (line: Line): line is MergedLine => "key" in line;
const isRescued = (line: Line): line is RescuedLine => "writer" in line;

function isVisible({ insert, attributes }: Cell): boolean {
  return insert.trim() !== "" || attributes?.box === true;
}

/** The formats of text that has none. */
const PLAIN: TextAttributes = {};

function changeOf(cells: readonly Cell[]): TextChangeOp[] {
  const change: TextChangeOp[] = [];
  for (const { insert, attributes, isNew, isGone, format } of cells) {
    if (isNew && isGone) continue;
    const last = change.at(-1);
    const formats = isNew ? attributes : isGone ? undefined : format;
    const isAlike = last && (last.attributes === formats || isEqual(last.attributes, formats));
    const more = formats && { attributes: formats };
    if (isNew) {
      if (isAlike && last.insert !== undefined) last.insert += insert;
      else change.push({ insert, ...more });
    } else {
      const kind = isGone ? "delete" : "retain";
      if (isAlike && last[kind] !== undefined) last[kind]++;
      else change.push({ [kind]: 1, ...more });
    }
  }
  const end = change.at(-1);
  if (end?.retain && !end.attributes) change.pop();
  return change;
}

/**
 * The result of a merge, in which each character shall stand once, and beside those among which it was written. It is told
 * by three rules: what both sides have put elsewhere stays where the others did; what somebody has deleted from a text is
 * gone wherever that text is now; and what has lost its neighbours, or was lost with a line, follows them.
 */
export class MergedTexts {
  private readonly ourLines = new Map<string, MergedLine>();
  private readonly theirLines = new Map<string, MergedLine>();
  /** All of these, by their containers and indexes. */
  private readonly lines = new Map<string, MergedLine>();
  private readonly rescued: RescuedLine[] = [];
  /** By their numbers. */
  private readonly where: (Cell | undefined)[];
  /** From which blocks words were taken, and what those had who removed them. */
  private readonly left = new Map<string, DocData>();

  /** @param merged How `mine` came to apply after `theirs`. */
  constructor(
    base: DocData,
    private readonly mine: Branch,
    private readonly theirs: Branch,
    private readonly merged: Result,
    private readonly characters: Characters,
  ) {
    this.where = Array.from({ length: characters.count });
    const late = this.readLines(base);
    for (const cell of late) {
      if (cell.isGone) continue;
      const twin = this.where[cell.number];
      const isMoved = mine.carried.has(cell.number);
      if (twin && theirs.carried.has(cell.number)) {
        cell.isGone = true;
        if (isMoved) (cell.line as MergedLine).isDoubled = true;
      } else if (!twin || isMoved) {
        // Where the letter was they may have sent it once more.
        if (twin) twin.isGone = true;
        this.where[cell.number] = cell;
      }
    }
    for (const cell of this.where)
      if (cell && (mine.struckOut.has(cell.number) || theirs.struckOut.has(cell.number))) cell.isGone = true;
  }

  /** @returns what we have put into texts; all else has its place. */
  private readLines(base: DocData): Cell[] {
    const { doc, after } = this.merged;
    const ours = new Map(after.map((changed) => [changed.block, changed]));
    const theirNew = new Set(this.theirs.after.flatMap(({ block, previous }) => (previous ? [] : [block])));
    const late: Cell[] = [];
    const shownBefore = readHolders(base);
    for (const key of readHolders(doc).keys()) {
      const known = (shownBefore.has(key) && getContainerBlocks(base, key)) || [];
      const blocks = getContainerBlocks(doc, key) ?? [];
      if (blocks === known) continue;
      const { removed, added } = trim(known, blocks);
      const unchanged = new Set(removed);
      const first = added[0] ? blocks.indexOf(added[0]) : 0;
      /** The new lines since the last one that was there before. */
      const newLines = new Map<string, { cells: Cell[]; isOurs: boolean }>();
      added.forEach((block, offset) => {
        const { previous, runs = [] } = ours.get(block) ?? {};
        const isOurs = ours.has(block) && !previous;
        const isNew = isOurs || theirNew.has(block);
        if (!isNew) newLines.clear();
        if (unchanged.has(block)) return;
        const line: MergedLine = { key, index: first + offset, block, wanted: block, cells: [] };
        const cells = (line.cells = this.read(block, line));
        (isOurs ? this.ourLines : this.theirLines).set(block.id, line);
        this.lines.set(`${key} ${line.index}`, line);
        const put = new Set(runs.flatMap(({ start, end }) => cells.slice(start, end)));
        for (const cell of cells) if (!put.has(cell)) this.where[cell.number] = cell;
        late.push(...put);

        const twin = newLines.get(nameSavedLine(block));
        if (twin && twin.isOurs !== isOurs) this.joinRepairs(isOurs ? cells : twin.cells, isOurs ? twin.cells : cells);
        if (isNew) newLines.set(nameSavedLine(block), { cells, isOurs });
        // Words are saved beside what was moved. Otherwise two have written the same.
        const isMoved = cells.some(({ number }) => this.mine.carried.has(number) || this.theirs.carried.has(number));
        for (const { start, end } of isMoved && !isOurs ? runs : [])
          if (/\p{Lo}|\S{3}/u.test(textOf(block).slice(start, end)))
            this.joinRepairs(cells.slice(start, end), cells.slice(Math.max(0, 2 * start - end), start));
      });
    }
    return late;
  }

  /** Two who have saved the same words at once, as when a third has moved them, have put them into the same place. */
  private joinRepairs(ours: readonly Cell[], theirs: readonly Cell[]): void {
    const isSame =
      ours.length === theirs.length &&
      ours.every(({ number, insert }, index) => {
        const other = theirs[index];
        return insert === other?.insert && this.mine.typed.has(number) && this.theirs.typed.has(other.number);
      });
    if (!isSame) return;
    ours.forEach((cell, index) => {
      cell.isGone = (cell.line as MergedLine).isDoubled = true;
      this.where[cell.number] = theirs[index];
    });
  }

  /** @returns what has to be done to the merged document. */
  settle(): DocOp {
    const { mine, theirs } = this;
    // First what was put somewhere: the rest may find its place beside it.
    for (const isLast of [false, true]) {
      this.place(mine, theirs, isLast);
      this.place(theirs, mine, isLast);
    }
    if (mine.carried.size + theirs.carried.size > 0) this.followBreaks();
    this.keepDroppedCells();
    this.joinTwins();
    this.followFormats();
    this.followComments();
    this.followFields();
    return this.toOp();
  }

  private read(block: DocBlock, line: Line = { cells: [] }, from = 0, to = Infinity): Cell[] {
    const numbers = this.characters.of(block);
    const cells: Cell[] = [];
    let start = 0;
    for (const { insert, attributes } of block.text ?? []) {
      const end = start + insert.length;
      for (let at = Math.max(start, from); at < Math.min(end, to); at++)
        cells.push({ number: numbers[at] ?? -1, insert: insert.charAt(at - start), attributes, line });
      start = end;
    }
    return cells;
  }

  private find(number: number | undefined): Cell | undefined {
    const cell = number === undefined ? undefined : this.where[number];
    return cell?.isGone ? undefined : cell;
  }

  /** Brings what `own` has written to where the text is now in which it stood. */
  private place(own: Branch, other: Branch, isLast: boolean): void {
    /** The line that a character may have to leave, "nowhere" when it was lost, or nothing when it can stay. */
    const findOrigin = (number = -1): Line | "nowhere" | undefined => {
      const isPut = own.typed.has(number) || own.carried.has(number);
      const line = this.find(number)?.line;
      if (!line) return !other.gone.has(number) && (isLast || isPut) ? "nowhere" : undefined;
      return isPut && !other.carried.has(number) ? line : undefined;
    };
    for (const { block, previous } of own.after) {
      const isLost = !block.text && !previous && !this.ourLines.has(block.id) && !this.theirLines.has(block.id);
      if (isLast && isLost) this.rescue(own, other, block, block, []);
      const text = this.characters.of(block);
      for (let start = 0, end = 0; start < text.length; start = end) {
        const origin = findOrigin(text[start]);
        do end++;
        while (end < text.length && findOrigin(text[end]) === origin);
        if (origin === "nowhere" || (origin && !this.isInPlace(own, other, text, start, end)))
          this.move(own, other, block, start, end, isLast);
      }
    }
  }

  /** Line breaks that somebody has made or taken away are there, or not, wherever the text is now. */
  private followBreaks(): void {
    const { mine, theirs, characters } = this;
    const breaks = new LineBreaks([mine, theirs], characters, (number) => this.find(number) !== undefined);
    this.keepJoins(breaks);
    for (const branch of [mine, theirs]) this.keepBreaks(breaks, branch);
    this.partWords(breaks);
  }

  /** The line that follows in the merged document, but for those that go. */
  private findBelow({ key, index }: MergedLine): MergedLine | undefined {
    let [at, below] = [index, undefined as MergedLine | undefined];
    do below = this.lines.get(`${key} ${++at}`);
    while (below && isGoing(below));
    return below;
  }

  /** Where somebody has joined two lines, they are one, also when others have moved both. */
  private keepJoins(breaks: LineBreaks): void {
    for (const line of this.lines.values()) {
      for (let below = this.findBelow(line); below; below = this.findBelow(line)) {
        const [above, rest] = [line, below].map(({ cells }) => cells.filter(({ isGone }) => !isGone));
        const last = above?.findLast(({ number }) => breaks.isCommon(number));
        const first = rest?.find(({ number }) => breaks.isCommon(number));
        if (!last || !first || !above || !rest?.[0]) break;
        // Who has typed the beginning of a new line goes on there.
        if (isVisible(rest[0]) && breaks.isInNewLine(rest[0].number)) break;
        // Two may have split a line on either side of a blank.
        const isEmpty = !above.some(isVisible) || !rest.some(isVisible);
        if (!breaks.isJoined(last.number, first.number, isEmpty)) break;
        this.insert(line, line.cells.length, rest);
        below.isDoubled = true;
      }
    }
  }

  /** Where somebody has split a line, a new one begins, also when others have split, moved or joined that line. */
  private keepBreaks(breaks: LineBreaks, own: Branch): void {
    for (const { block, first: common, between } of breaks.findNew(own).toReversed()) {
      const first = this.find(this.characters.of(block).find((number) => this.find(number)));
      if (!first || isRescued(first.line)) continue;
      const { line } = first;
      const at = line.cells.indexOf(first);
      const isTyped = own.typed.has(first.number);
      // Two who split a line at one place make one new line, unless both write there.
      const isParted = (cell: Cell) =>
        !cell.isGone &&
        isVisible(cell) &&
        (isTyped || breaks.isBefore(cell.number, common) || own.typed.has(cell.number));
      const rest = line.cells.slice(at).filter(({ isGone }) => !isGone);
      const before = line.cells.slice(0, at).filter(({ isGone }) => !isGone);
      if (!rest.some(isVisible) || !before.some(isParted)) continue;
      // The rest stays in its line if nothing but the beginning has been brought there.
      const isBrought = before.every(({ isNew }) => isNew) && !rest.some(({ isNew }) => isNew);
      if (isMerged(line) && between.length === 0 && isBrought) {
        line.above = { wanted: omit(line.wanted, ["comments"]) as DocBlock, cells: [] };
        this.insert(line.above, 0, before);
        continue;
      }
      this.insertLine(line, block, rest);
      for (const written of between.toReversed()) {
        const present = this.ourLines.get(written.id) ?? this.theirLines.get(written.id);
        if (!present) continue;
        const cells = present.cells.filter(({ isGone }) => !isGone);
        this.insertLine(line, written, cells);
        present.isDoubled = true;
      }
    }
  }

  /** Right below `above`. */
  private insertLine(above: Line, block: DocBlock, run: readonly Cell[]): void {
    above.next = { wanted: omit(block, ["comments"]) as DocBlock, cells: [], next: above.next };
    this.insert(above.next, 0, run);
  }

  /** Two words don't grow together where a line break between them has gone. */
  private partWords(breaks: LineBreaks): void {
    for (const first of [...this.lines.values()].flatMap((line) => (line.above ? [line.above, line] : [line]))) {
      for (let line: Line | undefined = first; line; line = line.next) {
        const cells = line.cells.filter(({ isGone }) => !isGone);
        const text = cells.map(({ number }) => number);
        for (const [at, cell] of cells.entries()) {
          const last = cells[at - 1];
          if (!last || !breaks.isParted(text, at) || !isInWord(last.insert + cell.insert, 1)) continue;
          const blank: Cell = { number: -1, insert: " ", attributes: undefined, line, isNew: true };
          line.cells = line.cells.toSpliced(line.cells.indexOf(cell), 0, blank);
        }
      }
    }
  }

  private findNext(text: readonly number[], from: number, step: 1 | -1): Cell | undefined {
    for (let at = from; at >= 0 && at < text.length; at += step) {
      const cell = this.find(text[at]);
      if (cell && isMerged(cell.line)) return cell;
    }
    return undefined;
  }

  /**
   * Where a run goes that was written between `left` and `right`, as far as these are still there: close to `near`, or
   * past what others have put there if it would cut a word or grow together with one.
   */
  private findGap(
    other: Branch,
    run: readonly Cell[],
    near: Cell,
    isBehind: boolean,
    left?: Cell,
    right?: Cell,
  ): number {
    const { cells } = near.line;
    const joins = (one?: Cell, next?: Cell) => !!one && !!next && isInWord(one.insert + next.insert, 1);
    const readSides = (place: number) => {
      let [before, behind] = [place - 1, place];
      while (cells[before]?.isGone) before--;
      while (cells[behind]?.isGone) behind++;
      return [cells[before], cells[behind]] as const;
    };
    const isFree = (place: number) => {
      const [before, behind] = readSides(place);
      const fitsLeft = before === left || !(joins(before, run[0]) || joins(left, run[0]));
      const fitsRight = behind === right || !(joins(run.at(-1), behind) || joins(run.at(-1), right));
      return fitsLeft && fitsRight && !joins(before, behind);
    };
    const close = cells.indexOf(near) + (isBehind ? 1 : 0);
    // What the run followed is gone, and may have been written anew.
    const isReplaced = isBehind && !left;
    const isOthers = (cell?: Cell) => !!cell && (cell.isGone || other.typed.has(cell.number));
    let far = close;
    if (left && left.line === right?.line) far = cells.indexOf(right);
    else
      while (isOthers(cells[isBehind ? far : far - 1]) && (isReplaced || joins(...readSides(far))))
        far += isBehind ? 1 : -1;
    const places = isReplaced ? [far, close] : [close, far];
    return places.find(isFree) ?? close;
  }

  /** Where the letters of a line would be that `own` has deleted from it. */
  private findTrace(own: Branch, line: DocBlock | undefined): Cell | undefined {
    return (
      line &&
      this.characters
        .of(line)
        .map((number) => this.where[number])
        .find((cell) => cell && isMerged(cell.line) && own.gone.has(cell.number))
    );
  }

  /**
   * Where `other` has put the empty list item or heading `id`. It has no letters to follow, so there must be only one such.
   * Empty paragraphs are deleted here and added there all the time.
   */
  private findEmptyCopy(own: Branch, other: Branch, id: string): Line | undefined {
    const original = own.before.get(id);
    if (!original || textOf(original) || !(original.type === "list" || original.heading)) return undefined;
    const isAlike = (block: DocBlock) =>
      !textOf(block) && ["type", "heading", "checkbox"].every((field) => block[field] === original[field]);
    const kept = new Set(other.after.map(({ previous }) => previous));
    const removed = [...other.before.values()].filter((block) => !kept.has(block) && isAlike(block));
    const [copy, ...more] = other.after.filter(({ block, previous }) => !previous && isAlike(block));
    if (!copy || more.length > 0 || removed.length > 1 || removed[0]?.id !== id) return undefined;
    return this.ourLines.get(copy.block.id) ?? this.theirLines.get(copy.block.id);
  }

  /** Whether it stands beside one of its neighbours, but for what its writer doesn't know. */
  private isInPlace(own: Branch, other: Branch, text: readonly number[], start: number, end: number): boolean {
    if (other.carried.size === 0) return true;
    const [left, right] = [this.findNext(text, start - 1, -1), this.findNext(text, end, 1)];
    const [first, last] = [this.find(text[start]), this.find(text[end - 1])];
    if (!first || !last || (!left && !right)) return true;
    const { cells } = first.line;
    const isKnown = ({ number, isGone }: Cell) =>
      !isGone && (own.typed.has(number) || (!other.typed.has(number) && !own.gone.has(number)));
    if (left && cells.slice(0, cells.indexOf(first)).findLast(isKnown) === left) return true;
    return right !== undefined && cells.slice(cells.indexOf(last) + 1).find(isKnown) === right;
  }

  private move(own: Branch, other: Branch, block: DocBlock, start: number, end: number, isLast: boolean): void {
    const text = this.characters.of(block);
    const run = this.read(block, undefined, start, end);
    const [left, right] = [this.find(text[start - 1]), this.find(text[end])];
    const before = left ?? (right ? undefined : this.findNext(text, start - 1, -1));
    const neighbour = before ?? right ?? this.findNext(text, end, 1) ?? this.findTrace(own, own.before.get(block.id));
    const line = neighbour?.line ?? this.findEmptyCopy(own, other, block.id);
    if (line) {
      this.insert(line, neighbour ? this.findGap(other, run, neighbour, !!before, left, right) : 0, run);
      this.left.set(block.id, other.doc);
    } else if (isLast) {
      const isNewLine = !own.before.has(block.id);
      const isMoved = run.some(({ number }) => !own.typed.has(number));
      // What only mended a word goes with it.
      if (isNewLine || isMoved || hasWord(textOf(block), start, end))
        this.rescue(own, other, block, isNewLine ? block : createTextBlockData(), run);
    }
  }

  private rescue(own: Branch, other: Branch, { id }: DocBlock, block: DocBlock, run: readonly Cell[]): void {
    const line: RescuedLine = { writer: own.doc, id, block, cells: [] };
    this.rescued.push(line);
    this.insert(line, 0, run.slice(Math.max(0, run.findIndex(isVisible))));
    this.left.set(id, other.doc);
  }

  private insert(line: Line, at: number, run: readonly Cell[]): void {
    for (const { number } of run) {
      const cell = this.find(number);
      if (cell) cell.isGone = true;
    }
    const added = run.map(({ number, insert, attributes }): Cell => {
      return { number, insert, attributes, line, isNew: true };
    });
    line.cells = [...line.cells.slice(0, at), ...added, ...line.cells.slice(at)];
    for (const cell of added) this.where[cell.number] = cell;
  }

  /** Where both sides have reshaped a table, the merged one may have no room for a cell that neither has taken away. */
  private keepDroppedCells(): void {
    const { mine, theirs, merged } = this;
    const [shown, others] = [readHolders(merged.doc), readHolders(theirs.doc)];
    for (const key of readHolders(mine.doc).keys()) {
      if (shown.has(key) || !others.has(key)) continue;
      for (const block of getContainerBlocks(mine.doc, key) ?? []) {
        const rest = this.read(block).filter(({ number }) => !this.find(number) && !theirs.gone.has(number));
        if (!rest.some(isVisible)) continue;
        this.rescue(mine, theirs, block, block, rest);
        // It must not stand there twice when somebody brings the cell back.
        this.left.set(block.id, { blocks: [], comments: {} });
      }
    }
  }

  /** Both sides may have put in a block under one id, as when they bring a line out of a merged cell. */
  private joinTwins(): void {
    for (const [id, line] of this.ourLines) {
      const twin = this.theirLines.get(id);
      if (!twin) continue;
      const present = line.cells.filter(({ isGone }) => !isGone);
      this.insert(twin, twin.cells.length, present);
      line.isDoubled = true;
    }
  }

  /** Text that was moved has the formats which it had when it was taken away. */
  private followFormats(): void {
    const { mine, theirs } = this;
    if (mine.carried.size + theirs.carried.size === 0) return;
    const readFormats = (blocks: Iterable<DocBlock>) => {
      const formats: (TextAttributes | undefined)[] = Array.from({ length: this.where.length });
      for (const block of blocks) {
        const numbers = this.characters.of(block);
        let at = 0;
        for (const { insert, attributes = PLAIN } of block.text ?? [])
          for (const end = at + insert.length; at < end; at++) formats[numbers[at] ?? -1] = attributes;
      }
      return formats;
    };
    const before = readFormats(mine.before.values());
    const myFormats = readFormats(mine.after.map(({ block }) => block));
    const theirFormats = readFormats(theirs.after.map(({ block }) => block));
    for (const cell of this.where) {
      if (!cell || cell.isGone) continue;
      const { number, attributes: present = PLAIN } = cell;
      const [from, to, target] = [before[number], myFormats[number], theirFormats[number]];
      if (!from || !to || !target || (from === to && target === present)) continue;
      const wanted = changeFields(from, to, target);
      const fields = Object.keys({ ...present, ...wanted }).filter((field) => !isEqual(present[field], wanted[field]));
      if (fields.length === 0) continue;
      const formats = omitBy(wanted, isNil);
      if (cell.isNew) cell.attributes = Object.keys(formats).length > 0 ? formats : undefined;
      else cell.format = Object.fromEntries(fields.map((field) => [field, wanted[field] ?? null]));
    }
  }

  /** A comment on a whole line stays with its text when all of that has found another place. */
  private followComments(): void {
    for (const line of this.lines.values()) {
      const { comments = [] } = line.block;
      const numbers = comments.length > 0 ? this.characters.of(line.block) : [];
      const home = this.find(numbers.find((number) => this.find(number)))?.line;
      if (!home || !("wanted" in home) || numbers.some((number) => this.find(number)?.line === line)) continue;
      const target = home as NextLine;
      target.wanted = { ...target.wanted, comments: union(target.wanted.comments ?? [], comments) };
      line.wanted = { ...line.wanted, comments: difference(line.wanted.comments ?? [], comments) };
    }
  }

  /** What one side has done to the other fields of a block that the other side has moved, or joined to another. */
  private followFields(): void {
    const { mine, theirs, characters } = this;
    const [own, others] = [new Copies(mine, characters), new Copies(theirs, characters)];
    for (const [id, before] of mine.before) {
      if (!theirs.before.has(id)) continue;
      const [ours, their] = [own.find(before), others.find(before)];
      const follow = (from: ChangedBlock | undefined, to: ChangedBlock | undefined, lines: Map<string, MergedLine>) => {
        const copy = to && lines.get(to.block.id);
        const rest = characters.of(before).find((number) => this.find(number));
        const line = copy ?? (rest === undefined ? undefined : (this.where[rest]?.line as MergedLine));
        if (!from || !line?.wanted) return;
        const added = difference(from.block.comments ?? [], before.comments ?? []);
        if (copy) line.wanted = changeCopy(before, from.block, line.wanted);
        if (added.length > 0) line.wanted = { ...line.wanted, comments: union(line.wanted.comments ?? [], added) };
      };
      if (!their?.previous) follow(ours, their, this.theirLines);
      else if (!ours?.previous) follow(their, ours, this.ourLines);
      const double = ours && their && !ours.previous && !their.previous && this.ourLines.get(ours.block.id);
      if (double) double.isDoubled = true;
    }
  }

  private toOp(): DocOp {
    const edits: DocOp[] = [];
    // From the last to the first, so that the places hold.
    const lines = [...this.ourLines.values(), ...this.theirLines.values()].toSorted(
      (one, other) => other.index - one.index,
    );
    for (const line of lines) {
      const { key, index, block, wanted, cells } = line;
      const isOnlyLine = getContainerBlocks(this.merged.doc, key)?.length === 1;
      for (let { next } = line, at = index + 1; next; { next } = next, at++) {
        const isCode = block.type === "code-line" || next.wanted.type === "code-line";
        const type = isCode ? block.type : next.wanted.type;
        const text = changeOf(next.cells) as TextOp[];
        edits.push(insertBlockOp(key, at, { ...next.wanted, id: genId(), type, text }));
      }
      if (isGoing(line) && !isOnlyLine) edits.push(deleteBlockOp(key, index));
      else edits.push(editTextOp(key, index, changeOf(cells)), updateBlockOp(key, index, block, wanted));
      for (let next = line.above, at = index; next; next = next.next, at++)
        edits.push(insertBlockOp(key, at, { ...next.wanted, id: genId(), text: changeOf(next.cells) as TextOp[] }));
    }
    const settled = composeOps(edits);
    const result = DocType.apply(this.merged.doc, settled);
    const homeless = this.rescued.map(({ writer, id, block, cells }) => {
      return { writer, id, line: block.text ? { ...block, text: changeOf(cells) as TextOp[] } : block };
    });
    const added = insertLinesOp(result, homeless);
    for (const id of [...this.ourLines.keys(), ...this.theirLines.keys()]) this.left.delete(id);
    return composeOps([settled, added, takeOutOp(DocType.apply(result, added), this.left, this.characters)]);
  }
}
