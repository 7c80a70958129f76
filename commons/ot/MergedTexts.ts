import { difference, isEqual, isNil, omit, omitBy, union } from "es-toolkit";
import { getContainerBlocks } from "../doc/DocData.ts";
import type { DocBlock, DocData, TextAttributes, TextOp } from "../doc/DocData.ts";
import { createTextBlockData } from "../doc/createDoc.ts";
import { genId } from "../doc/genId.ts";
import { deleteBlockOp, editTextOp, insertBlockOp, updateBlockOp } from "./blockOps.ts";
import { textOf, type Branch, type ChangedBlock, type Characters, type Result } from "./Characters.ts";
import { composeOps, DocType, type DocOp } from "./DocType.ts";
import { isInWord } from "./isInWord.ts";
import { LineBreaks } from "./lineBreaks.ts";
import {
  changeOf,
  isGoing,
  isMerged,
  isPlaced,
  isVisible,
  type Letter,
  type Line,
  type MergedLine,
  readPresent,
  type RescuedLine,
} from "./MergedLine.ts";
import { changeCopy, changeFields, Copies } from "./movedFields.ts";
import { hasWord, insertLinesOp, nameSavedLine, takeOutOp } from "./rescuedLines.ts";
import { readHolders, trim } from "./shown.ts";

/** The formats of text that has none. */
const PLAIN: TextAttributes = {};

/**
 * The result of a merge, in which each letter shall stand once, and beside those among which it was written. `settle` has
 * the steps. The examples tell what Ann and Ben make of the lines "buy milk|call Bob", and what becomes of it:
 * - Ann moves "buy milk" down, Ben makes it "buy oat milk": "call Bob|buy oat milk".
 * - Ann moves "buy milk" down, Ben deletes "milk": "call Bob|buy".
 * - Both move a line, to two places: it stands only where they ("theirs") have put it, and not where I have.
 */
export class MergedTexts {
  /** The lines that I have put in, by the ids of their blocks. */
  private readonly myLines = new Map<string, MergedLine>();
  /** The lines of their document, by the ids of their blocks. */
  private readonly theirLines = new Map<string, MergedLine>();
  /** All of these, by their containers and indexes. */
  private readonly lines = new Map<string, MergedLine>();
  private readonly rescued: RescuedLine[] = [];
  /** Where each letter stands, or stood before it went, by its number. */
  private readonly where: (Letter | undefined)[];
  /** By the ids of the blocks out of which words were brought: the document of the side that may have removed the block. */
  private readonly removers = new Map<string, DocData>();

  /** @param merged How `mine` came to apply after `theirs`. */
  constructor(
    base: DocData,
    private readonly mine: Branch,
    private readonly theirs: Branch,
    private readonly merged: Result,
    private readonly characters: Characters,
  ) {
    this.where = Array.from({ length: characters.count });
    for (const letter of this.readLines(base)) {
      if (letter.isGone) continue;
      const twin = this.where[letter.number];
      if (twin && theirs.moved.has(letter.number)) {
        // It stays where they have moved it.
        letter.isGone = true;
        if (mine.moved.has(letter.number)) (letter.line as MergedLine).mayGo = true;
      } else {
        // They may have written on behind it, which sends it once more where it was (`repeatLetter`).
        if (twin) twin.isGone = true;
        this.where[letter.number] = letter;
      }
    }
    for (const letter of this.where)
      if (letter && (mine.struckOut.has(letter.number) || theirs.struckOut.has(letter.number))) letter.isGone = true;
  }

  /** @returns what I have put into texts. All else has its place already. */
  private readLines(base: DocData): Letter[] {
    const { doc, after } = this.merged;
    const myChanges = new Map(after.map((changed) => [changed.block, changed]));
    const theirNewBlocks = new Set(this.theirs.after.flatMap(({ block, previous }) => (previous ? [] : [block])));
    const myLetters: Letter[] = [];
    const shownBefore = readHolders(base);
    for (const key of readHolders(doc).keys()) {
      const known = (shownBefore.has(key) && getContainerBlocks(base, key)) || [];
      const blocks = getContainerBlocks(doc, key) ?? [];
      if (blocks === known) continue;
      const { start: first, removed, added } = trim(known, blocks);
      const unchanged = new Set(removed);
      /** The new lines since the last one that was there before. */
      const newLines = new Map<string, { letters: Letter[]; isMine: boolean }>();
      added.forEach((block, offset) => {
        const { previous, runs = [] } = myChanges.get(block) ?? {};
        const isMine = myChanges.has(block) && !previous;
        const isNew = isMine || theirNewBlocks.has(block);
        if (!isNew) newLines.clear();
        if (unchanged.has(block)) return;
        const line: MergedLine = { key, index: first + offset, block, wanted: block, letters: [] };
        const letters = (line.letters = this.read(block, line));
        (isMine ? this.myLines : this.theirLines).set(block.id, line);
        this.lines.set(`${key} ${line.index}`, line);
        const put = new Set(runs.flatMap(({ start, end }) => letters.slice(start, end)));
        for (const letter of letters) if (!put.has(letter)) this.where[letter.number] = letter;
        myLetters.push(...put);

        const twin = newLines.get(nameSavedLine(block));
        if (twin && twin.isMine !== isMine)
          this.keepOneCopy(isMine ? letters : twin.letters, isMine ? twin.letters : letters);
        if (isNew) newLines.set(nameSavedLine(block), { letters, isMine });
      });
    }
    return myLetters;
  }

  /**
   * Ann deletes "buy milk", in which Ben has written "oat". When two devices merge that at once, each saves "oat" in a line of
   * its own. One copy stays.
   */
  private keepOneCopy(myLetters: readonly Letter[], theirLetters: readonly Letter[]): void {
    const isSame =
      myLetters.length === theirLetters.length &&
      myLetters.every(({ number, insert }, index) => {
        const twin = theirLetters[index];
        return insert === twin?.insert && this.mine.typed.has(number) && this.theirs.typed.has(twin.number);
      });
    if (!isSame) return;
    myLetters.forEach((letter, index) => {
      letter.isGone = (letter.line as MergedLine).mayGo = true;
      this.where[letter.number] = theirLetters[index];
    });
  }

  /**
   * @param replaced See `Characters.findReplaced`.
   * @returns what has to be done to the merged document.
   */
  settle(replaced: ReadonlySet<string>): DocOp {
    const { mine, theirs } = this;
    for (const isLast of [false, true]) {
      this.followNeighbours(mine, theirs, isLast);
      this.followNeighbours(theirs, mine, isLast);
    }
    const hasMoves = mine.moved.size + theirs.moved.size > 0;
    if (hasMoves) this.followBreaks();
    for (const id of replaced) this.partSentences(id);
    this.keepDroppedCells();
    this.joinTwins();
    if (hasMoves) this.followFormats();
    this.followComments();
    this.followFields();
    return this.toOp();
  }

  /**
   * Ben writes "oat" into "buy milk". Where Ann has moved that line, "oat" goes along; where she has deleted it, "oat" gets
   * a line of its own.
   * @param isLast The first round is for what `writer` has typed or moved. The last one is also for all else that is lost,
   * which may find its place beside that, and for what needs a new line.
   */
  private followNeighbours(writer: Branch, mover: Branch, isLast: boolean): void {
    /** The line that a letter may have to leave, "nowhere" when it was lost, or nothing when it can stay. */
    const findOrigin = (number = -1): Line | "nowhere" | undefined => {
      const isPut = writer.typed.has(number) || writer.moved.has(number);
      const line = this.find(number)?.line;
      if (!line) return !mover.gone.has(number) && (isLast || isPut) ? "nowhere" : undefined;
      return isPut && !mover.moved.has(number) ? line : undefined;
    };
    for (const { block, previous } of writer.after) {
      const isLost = !block.text && !previous && !this.findLine(block.id);
      if (isLast && isLost) this.rescue(writer, mover, block.id, block, []);
      const text = this.characters.of(block);
      for (let start = 0, end = 0; start < text.length; start = end) {
        const origin = findOrigin(text[start]);
        do end++;
        while (end < text.length && findOrigin(text[end]) === origin);
        if (origin === "nowhere" || (origin && !this.isInPlace(writer, mover, text, start, end)))
          this.bring(writer, mover, block, start, end, isLast);
      }
    }
  }

  /**
   * Whether a part of a text stands beside one of its neighbours. What its writer doesn't know may stand between them. When
   * Ann splits "buy milk" and Ben writes "now" at its end, or joins a line to it, that has stayed behind "buy", and belongs
   * behind "milk".
   */
  private isInPlace(writer: Branch, mover: Branch, text: readonly number[], start: number, end: number): boolean {
    if (mover.moved.size === 0) return true;
    const [left, right] = [this.findNext(text, start - 1, -1), this.findNext(text, end, 1)];
    const [first, last] = [this.find(text[start]), this.find(text[end - 1])];
    if (!first || !last || (!left && !right)) return true;
    const { letters } = first.line;
    const isKnown = ({ number, isGone }: Letter) =>
      !isGone && (writer.typed.has(number) || (!mover.typed.has(number) && !writer.gone.has(number)));
    if (left && letters.slice(0, letters.indexOf(first)).findLast(isKnown) === left) return true;
    return right !== undefined && letters.slice(letters.indexOf(last) + 1).find(isKnown) === right;
  }

  /**
   * Brings a part of the text of `block` to where the letter before it is now, or else the one behind it, or the nearest
   * that is left: "today" in "call Bob today" follows "Bob". If there is none, it gets a line of its own.
   */
  private bring(writer: Branch, mover: Branch, block: DocBlock, start: number, end: number, isLast: boolean): void {
    const text = this.characters.of(block);
    const run = this.read(block, undefined, start, end);
    const [left, right] = [this.find(text[start - 1]), this.find(text[end])];
    const before = left ?? (right ? undefined : this.findNext(text, start - 1, -1));
    const neighbour = before ?? right ?? this.findNext(text, end, 1) ?? this.findTrace(writer, block.id);
    const line = neighbour?.line ?? this.findEmptyCopy(writer, mover, block.id);
    if (line) {
      this.insert(line, neighbour ? this.findPlace(mover, run, neighbour, !!before, left, right) : 0, run);
      this.removers.set(block.id, mover.doc);
    } else if (isLast) {
      const isNewLine = !writer.before.has(block.id);
      const isMoved = run.some(({ number }) => !writer.typed.has(number));
      // What only mended a word goes with it.
      if (isNewLine || isMoved || hasWord(textOf(block), start, end))
        this.rescue(writer, mover, block.id, isNewLine ? block : createTextBlockData(), run);
    }
  }

  /** The nearest letter of a text, from a place in it on, that still stands in a merged line. */
  private findNext(text: readonly number[], from: number, step: 1 | -1): Letter | undefined {
    for (let at = from; at >= 0 && at < text.length; at += step) {
      const letter = this.find(text[at]);
      if (letter && isMerged(letter.line)) return letter;
    }
    return undefined;
  }

  /** Where the letters would be that `writer` has deleted from the block `id`, as to write "tea" in place of "milk". */
  private findTrace(writer: Branch, id: string): Letter | undefined {
    const original = writer.before.get(id);
    const numbers = original ? this.characters.of(original) : [];
    return numbers
      .map((number) => this.where[number])
      .find((letter) => letter && isMerged(letter.line) && writer.gone.has(letter.number));
  }

  /**
   * Where `mover` has put the empty list item or heading `id`. It has no letters to follow, so there must be only one such.
   * Empty paragraphs are deleted here and added there all the time.
   */
  private findEmptyCopy(writer: Branch, mover: Branch, id: string): Line | undefined {
    const original = writer.before.get(id);
    if (!original || textOf(original) || !(original.type === "list" || original.heading)) return undefined;
    const isAlike = (block: DocBlock) =>
      !textOf(block) && ["type", "heading", "checkbox"].every((field) => block[field] === original[field]);
    const kept = new Set(mover.after.map(({ previous }) => previous));
    const removed = [...mover.before.values()].filter((block) => !kept.has(block) && isAlike(block));
    const [copy, ...more] = mover.after.filter(({ block, previous }) => !previous && isAlike(block));
    if (!copy || more.length > 0 || removed.length > 1 || removed[0]?.id !== id) return undefined;
    return this.findLine(copy.block.id);
  }

  /**
   * Where in the line of `near` a run goes that was written between `left` and `right`, as far as these are still there:
   * right beside `near`, or past what `mover` has put there, if it would cut a word or grow together with one. Ann moves
   * "two" and makes it "twofold, again", Ben "two more": "twofold more, again".
   */
  private findPlace(
    mover: Branch,
    run: readonly Letter[],
    near: Letter,
    isBehind: boolean,
    left?: Letter,
    right?: Letter,
  ): number {
    const { letters } = near.line;
    const joins = (one?: Letter, next?: Letter) => !!one && !!next && isInWord(one.insert + next.insert, 1);
    const readNeighbours = (place: number) => {
      let [before, behind] = [place - 1, place];
      while (letters[before]?.isGone) before--;
      while (letters[behind]?.isGone) behind++;
      return [letters[before], letters[behind]] as const;
    };
    const isFree = (place: number) => {
      const [before, behind] = readNeighbours(place);
      const fitsLeft = before === left || !(joins(before, run[0]) || joins(left, run[0]));
      const fitsRight = behind === right || !(joins(run.at(-1), behind) || joins(run.at(-1), right));
      return fitsLeft && fitsRight && !joins(before, behind);
    };
    const close = letters.indexOf(near) + (isBehind ? 1 : 0);
    // What the run followed may have been written anew: "big three" is "big bang" now, and was "big three!" to the writer.
    const isReplaced = isBehind && !left;
    const mayPass = (letter?: Letter) => !!letter && (letter.isGone || mover.typed.has(letter.number));
    let far = close;
    if (left && left.line === right?.line) far = letters.indexOf(right);
    else
      while (mayPass(letters[isBehind ? far : far - 1]) && (isReplaced || joins(...readNeighbours(far))))
        far += isBehind ? 1 : -1;
    const places = isReplaced ? [far, close] : [close, far];
    return places.find(isFree) ?? close;
  }

  /** Gives words that `writer` had in the block `id` a new line, which is like `block`. */
  private rescue(writer: Branch, remover: Branch, id: string, block: DocBlock, run: readonly Letter[]): void {
    const line: RescuedLine = { writer: writer.doc, id, block, letters: [] };
    this.rescued.push(line);
    this.insert(line, 0, run.slice(Math.max(0, run.findIndex(isVisible))));
    this.removers.set(id, remover.doc);
  }

  /** Takes the letters of a run away from where they are, and puts them into a line. */
  private insert(line: Line, at: number, run: readonly Letter[]): void {
    for (const { number } of run) {
      const letter = this.find(number);
      if (letter) letter.isGone = true;
    }
    const added = run.map(({ number, insert, attributes }): Letter => {
      return { number, insert, attributes, line, isNew: true };
    });
    line.letters = [...line.letters.slice(0, at), ...added, ...line.letters.slice(at)];
    for (const letter of added) this.where[letter.number] = letter;
  }

  /** A line break that somebody has made is there, and one that somebody has taken away is not, wherever the text is now. */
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

  /** Ben joins "call Bob" to "buy milk", Ann moves either away and back, or both elsewhere: they are one line. */
  private keepJoins(breaks: LineBreaks): void {
    for (const line of this.lines.values()) {
      for (let below = this.findBelow(line); below; below = this.findBelow(line)) {
        const [above, rest] = [readPresent(line), readPresent(below)];
        const last = above.findLast(({ number }) => breaks.isCommon(number));
        const first = rest.find(({ number }) => breaks.isCommon(number));
        if (!last || !first || !rest[0]) break;
        // Who has typed the beginning of a new line goes on there.
        if (isVisible(rest[0]) && breaks.isInNewLine(rest[0].number)) break;
        // Two may have split a line on either side of a blank.
        const isEmpty = !above.some(isVisible) || !rest.some(isVisible);
        if (!breaks.isJoined(last.number, first.number, isEmpty)) break;
        this.insert(line, line.letters.length, rest);
        below.mayGo = true;
      }
    }
  }

  /** Ben splits "buy milk", Ann moves it, splits it elsewhere or joins it to another: "milk" still begins a line. */
  private keepBreaks(breaks: LineBreaks, branch: Branch): void {
    for (const { block, firstCommon, between } of breaks.findNew(branch).toReversed()) {
      const first = this.findFirst(block);
      if (!first || !isPlaced(first.line)) continue;
      const { line } = first;
      const present = readPresent(line);
      const at = present.indexOf(first);
      const [before, rest] = [present.slice(0, at), present.slice(at)];
      const isTyped = branch.typed.has(first.number);
      // Two who split a line at one place make one new line, unless both write there.
      const isParted = (letter: Letter) =>
        isVisible(letter) &&
        (isTyped || breaks.isBefore(letter.number, firstCommon) || branch.typed.has(letter.number));
      if (!rest.some(isVisible) || !before.some(isParted)) continue;
      // The rest stays in its line if nothing but the beginning has been brought there.
      const isBrought = before.every(({ isNew }) => isNew) && !rest.some(({ isNew }) => isNew);
      if (isMerged(line) && between.length === 0 && isBrought) {
        line.above = { wanted: omit(line.wanted, ["comments"]) as DocBlock, letters: [] };
        this.insert(line.above, 0, before);
        continue;
      }
      this.insertLine(line, block, rest);
      for (const written of between.toReversed()) {
        const moved = this.findLine(written.id);
        if (!moved) continue;
        this.insertLine(line, written, readPresent(moved));
        moved.mayGo = true;
      }
    }
  }

  /** Right below `above`. */
  private insertLine(above: Line, block: DocBlock, run: readonly Letter[]): void {
    above.next = { wanted: omit(block, ["comments"]) as DocBlock, letters: [], next: above.next };
    this.insert(above.next, 0, run);
  }

  /** Ben joins "two" to "one day", behind which Ann writes "more": "one day more two", and not "moretwo". */
  private partWords(breaks: LineBreaks): void {
    for (const first of [...this.lines.values()].flatMap((line) => (line.above ? [line.above, line] : [line]))) {
      for (let line: Line | undefined = first; line; line = line.next) {
        const letters = readPresent(line);
        const text = letters.map(({ number }) => number);
        for (const [at, letter] of letters.entries()) {
          const last = letters[at - 1];
          if (last && breaks.isParted(text, at) && isInWord(last.insert + letter.insert, 1)) this.partBefore(letter);
        }
      }
    }
  }

  /** Ann writes "Pay the rent." over "buy milk", Ben "Call Tom.": "Call Tom. Pay the rent.", and not "Tom.Pay". */
  private partSentences(id: string): void {
    const { typed, moved } = this.mine;
    const isMine = ({ number }: Letter) => typed.has(number) || moved.has(number);
    const letters = readPresent(this.findLine(id) ?? { letters: [] });
    for (const [at, letter] of letters.entries()) {
      const last = letters[at - 1];
      if (!last || isMine(last) === isMine(letter)) continue;
      const text = last.insert + letter.insert;
      // Behind other signs the same sentence may go on.
      if (isInWord(text, 1) || /[.!?]\p{L}/u.test(text)) this.partBefore(letter);
    }
  }

  /** Puts a blank before a letter. */
  private partBefore(letter: Letter): void {
    const { line } = letter;
    const blank: Letter = { number: -1, insert: " ", attributes: undefined, line, isNew: true };
    line.letters = line.letters.toSpliced(line.letters.indexOf(letter), 0, blank);
  }

  /** Where both sides have reshaped a table, the merged one may have no room for a cell that neither has taken away. */
  private keepDroppedCells(): void {
    const { mine, theirs, merged } = this;
    const [shown, shownToThem] = [readHolders(merged.doc), readHolders(theirs.doc)];
    for (const key of readHolders(mine.doc).keys()) {
      if (shown.has(key) || !shownToThem.has(key)) continue;
      for (const block of getContainerBlocks(mine.doc, key) ?? []) {
        const rest = this.read(block).filter(({ number }) => !this.find(number) && !theirs.gone.has(number));
        if (!rest.some(isVisible)) continue;
        this.rescue(mine, theirs, block.id, block, rest);
        // It must not stand there twice when somebody brings the cell back.
        this.removers.set(block.id, { blocks: [], comments: {} });
      }
    }
  }

  /** Both sides may have put in a block under one id, as when they bring a line out of a merged cell. */
  private joinTwins(): void {
    for (const [id, line] of this.myLines) {
      const twin = this.theirLines.get(id);
      if (!twin) continue;
      this.insert(twin, twin.letters.length, readPresent(line));
      line.mayGo = true;
    }
  }

  /** Ben makes "milk" bold, Ann moves its line: it is bold there. */
  private followFormats(): void {
    const { mine, theirs } = this;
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
    for (const letter of this.where) {
      if (!letter || letter.isGone) continue;
      const { number, attributes: present = PLAIN } = letter;
      const [from, to, target] = [before[number], myFormats[number], theirFormats[number]];
      if (!from || !to || !target || (from === to && target === present)) continue;
      const wanted = changeFields(from, to, target);
      const fields = Object.keys({ ...present, ...wanted }).filter((field) => !isEqual(present[field], wanted[field]));
      if (fields.length === 0) continue;
      const formats = omitBy(wanted, isNil);
      if (letter.isNew) letter.attributes = Object.keys(formats).length > 0 ? formats : undefined;
      else letter.format = Object.fromEntries(fields.map((field) => [field, wanted[field] ?? null]));
    }
  }

  /** A comment on a whole line stays with its text when all of that has found another place. */
  private followComments(): void {
    for (const line of this.lines.values()) {
      const { block } = line;
      const { comments = [] } = block;
      const home = comments.length > 0 ? this.findFirst(block)?.line : undefined;
      const isHere = (number: number) => this.find(number)?.line === line;
      if (!home || !isPlaced(home) || this.characters.of(block).some(isHere)) continue;
      home.wanted = { ...home.wanted, comments: union(home.wanted.comments ?? [], comments) };
      line.wanted = { ...line.wanted, comments: difference(line.wanted.comments ?? [], comments) };
    }
  }

  /** Ben makes "buy milk" a heading, Ann moves it: it is a heading there. */
  private followFields(): void {
    const { mine, theirs, characters } = this;
    const [myCopies, theirCopies] = [new Copies(mine, characters), new Copies(theirs, characters)];
    for (const [id, before] of mine.before) {
      if (!theirs.before.has(id)) continue;
      const [myCopy, theirCopy] = [myCopies.find(before), theirCopies.find(before)];
      const follow = (from: ChangedBlock | undefined, to: ChangedBlock | undefined, lines: Map<string, MergedLine>) => {
        const copy = to && lines.get(to.block.id);
        const line = copy ?? this.findFirst(before)?.line;
        if (!from || !line || !isPlaced(line)) return;
        const added = difference(from.block.comments ?? [], before.comments ?? []);
        if (copy) line.wanted = changeCopy(before, from.block, line.wanted);
        if (added.length > 0) line.wanted = { ...line.wanted, comments: union(line.wanted.comments ?? [], added) };
      };
      if (!theirCopy?.previous) follow(myCopy, theirCopy, this.theirLines);
      else if (!myCopy?.previous) follow(theirCopy, myCopy, this.myLines);
      const haveBothMoved = myCopy && theirCopy && !myCopy.previous && !theirCopy.previous;
      // Their copy stays.
      const double = haveBothMoved && this.myLines.get(myCopy.block.id);
      if (double) double.mayGo = true;
    }
  }

  private toOp(): DocOp {
    const edits: DocOp[] = [];
    // From the last to the first, so that the places hold.
    const lines = [...this.myLines.values(), ...this.theirLines.values()].toSorted(
      (one, other) => other.index - one.index,
    );
    for (const line of lines) {
      const { key, index, block, wanted, letters } = line;
      const isOnlyLine = getContainerBlocks(this.merged.doc, key)?.length === 1;
      for (let { next } = line, at = index + 1; next; { next } = next, at++) {
        const isCode = block.type === "code-line" || next.wanted.type === "code-line";
        const type = isCode ? block.type : next.wanted.type;
        const text = changeOf(next.letters) as TextOp[];
        edits.push(insertBlockOp(key, at, { ...next.wanted, id: genId(), type, text }));
      }
      if (isGoing(line) && !isOnlyLine) edits.push(deleteBlockOp(key, index));
      else edits.push(editTextOp(key, index, changeOf(letters)), updateBlockOp(key, index, block, wanted));
      for (let next = line.above, at = index; next; next = next.next, at++)
        edits.push(insertBlockOp(key, at, { ...next.wanted, id: genId(), text: changeOf(next.letters) as TextOp[] }));
    }
    const settled = composeOps(edits);
    const result = DocType.apply(this.merged.doc, settled);
    const homeless = this.rescued.map(({ writer, id, block, letters }) => {
      return { writer, id, line: block.text ? { ...block, text: changeOf(letters) as TextOp[] } : block };
    });
    const added = insertLinesOp(result, homeless);
    for (const { block } of lines) this.removers.delete(block.id);
    return composeOps([settled, added, takeOutOp(DocType.apply(result, added), this.removers, this.characters)]);
  }

  private read(block: DocBlock, line: Line = { letters: [] }, from = 0, to = Infinity): Letter[] {
    const numbers = this.characters.of(block);
    const letters: Letter[] = [];
    let start = 0;
    for (const { insert, attributes } of block.text ?? []) {
      const end = start + insert.length;
      for (let at = Math.max(start, from); at < Math.min(end, to); at++)
        letters.push({ number: numbers[at] ?? -1, insert: insert.charAt(at - start), attributes, line });
      start = end;
    }
    return letters;
  }

  private find(number: number | undefined): Letter | undefined {
    const letter = number === undefined ? undefined : this.where[number];
    return letter?.isGone ? undefined : letter;
  }

  /** The first letter of a block that is still there, in whichever line. */
  private findFirst(block: DocBlock): Letter | undefined {
    return this.find(this.characters.of(block).find((number) => this.find(number)));
  }

  private findLine(id: string): MergedLine | undefined {
    return this.myLines.get(id) ?? this.theirLines.get(id);
  }
}
