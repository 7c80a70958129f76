import { isEqual, omitBy } from "es-toolkit";
import Delta, { type Op } from "quill-delta";
import { findMatches, type TextSpan } from "../../../base/index.ts";
import { assert, type TextAttributes, type TextOp } from "../../../commons/index.ts";
import { FILL_CHAR } from "../constant/characters.ts";
import { RichTextOperations } from "./RichTextOperations.ts";
import { copyAttributes, createRun, diffRuns, isBoxRun, mergeRuns, withoutEmptyRuns } from "./textRuns.ts";

export type { TextSpan };

/** A caret to lay into a text. One without `userId` is the local caret. */
export interface CaretRecord {
  containerId: string;
  blockId: string;
  offset: number;
  attributes?: TextAttributes;
  userId?: string;
  /** Which end of that user's selection it is. */
  caretType?: string;
}

/** A list of operations was taken for a text although it holds more than inserts. */
export class InvalidDocumentError extends Error {
  constructor(readonly ops: readonly Op[]) {
    super(`invalid document: ${JSON.stringify(ops)}`);
    this.name = "InvalidDocumentError";
  }
}

const noSpan = (): TextSpan => ({ start: -1, end: -1 });

/**
 * The text of a block: a list of runs, each a string with attributes. Offsets count 16-bit units, an inline box
 * counts 1, and -1 is the end. A method that returns `this` has changed the document; every other leaves it alone.
 * Runs are replaced, never written to, so a list taken from the shared document stays as it was.
 */
export class RichTextDocument {
  private runs: TextOp[];

  /** A document is copied, a list is taken as it is. */
  constructor(source: readonly Op[] | RichTextDocument = []) {
    this.runs = source instanceof RichTextDocument ? source.toOps() : checkedRuns(source);
  }

  static isDocument(ops: readonly Op[]): boolean {
    return ops.every((op) => typeof op?.insert === "string" && op.retain === undefined && op.delete === undefined);
  }

  /** Brings both documents into normal form. */
  static isEqual(a: RichTextDocument, b: RichTextDocument): boolean {
    return isEqual(a.autoMerge().runs, b.autoMerge().runs);
  }

  static getOpLength(run: Op): number {
    assert(typeof run.insert === "string", "not a text run");
    return run.insert.length;
  }

  static create(text: string): RichTextDocument {
    assert(!text.includes("\n"), "line break in a text");
    return RichTextDocument.fromText(text);
  }

  static createWithAttributes(text: string, attributes: TextAttributes): RichTextDocument {
    assert(text !== "" && !text.includes("\n"), "empty text or line break in a text");
    return RichTextDocument.fromAttributedText(text, attributes);
  }

  /** A document is returned itself, not copied. */
  static from(source?: readonly Op[] | RichTextDocument | null): RichTextDocument {
    if (source instanceof RichTextDocument) return source;
    if (source && !Array.isArray(source)) throw new Error(`unknown data type: ${String(source as unknown)}`);
    return new RichTextDocument(source ?? []);
  }

  static fromText(text: string): RichTextDocument {
    return RichTextDocument.fromAttributedText(text);
  }

  static fromAttributedText(text: string, attributes?: TextAttributes): RichTextDocument {
    return new RichTextDocument(text ? [createRun(text, attributes)] : []);
  }

  static isEmpty(source?: readonly Op[] | RichTextDocument | null): boolean {
    const runs = source instanceof RichTextDocument ? source.runs : (source ?? []);
    return runs.every((run) => run.insert === "");
  }

  /** A copy with the key set on all text, or removed when there is no value. Boxes are left alone. */
  static applyStyleToDocument(source: RichTextDocument, key: string, value?: unknown): RichTextDocument {
    const copy = source.clone();
    if (value === undefined || value === null) return copy.removeFromText((name) => name === key).autoMerge();
    copy.runs = copy.runs.map((run) =>
      isBoxRun(run) ? run : createRun(run.insert, { ...run.attributes, [key]: value }),
    );
    return copy.autoMerge();
  }

  /** The runs of all parts in order, not merged. */
  static combine(...parts: RichTextDocument[]): RichTextDocument {
    return new RichTextDocument(parts.flatMap((part) => part.toOps()));
  }

  get delta(): Delta {
    return new Delta(this.runs);
  }

  /** The document's own runs, for reading. */
  get ops(): readonly TextOp[] {
    return this.runs;
  }

  clone(): RichTextDocument {
    return new RichTextDocument(this);
  }

  /** A deep copy of the runs. */
  toOps(): TextOp[] {
    return this.runs.map(({ insert, attributes }) =>
      attributes ? { insert, attributes: copyAttributes(attributes) } : { insert },
    );
  }

  getLength(): number {
    return this.runs.reduce((sum, run) => sum + run.insert.length, 0);
  }

  toPlainText(options: { fillCharForBox?: boolean } = {}): string {
    const fill = options.fillCharForBox;
    return this.runs.map((run) => (fill && isBoxRun(run) ? FILL_CHAR.repeat(run.insert.length) : run.insert)).join("");
  }

  toPlainTextWithFillChar(): string {
    return this.toPlainText({ fillCharForBox: true });
  }

  /** The change that turns this document into the other, which has the caret at the offset if that is known. */
  diff(other: RichTextDocument, caretOffset?: number, typedLength?: number): RichTextOperations {
    return new RichTextOperations(diffRuns(this.runs, other.runs, caretOffset, typedLength));
  }

  /** @throws InvalidDocumentError when the change reaches past the end; the document then stays as it was. */
  compose(change: RichTextOperations | RichTextDocument): this {
    if (change.ops.length === 0) return this;
    const ops = change.ops.filter((op) => op.insert !== "");
    this.runs = checkedRuns(new Delta(withoutEmptyRuns(this.runs)).compose(new Delta(ops)).ops);
    return this;
  }

  autoMerge(): this {
    this.runs = mergeRuns(this.runs);
    return this;
  }

  composeWithCaret(change: RichTextOperations, offset: number): number {
    this.compose(change);
    return change.transformOffset(offset);
  }

  composeWithCarets(change: RichTextOperations, offsets: readonly number[]): number[] {
    this.compose(change);
    return offsets.map((offset) => change.transformOffset(offset));
  }

  /** Where offsets of an older state of this text lie now. */
  transformOffset(older: RichTextDocument, offsets: readonly number[]): number[] {
    const change = older.diff(this);
    return offsets.map((offset) => change.transformOffset(offset));
  }

  /** Sets the key on the text from start to end, or removes it there when there is no value. */
  applyStyle(start: number, end: number, key: string, value?: unknown): this {
    assert(start < end, "empty range");
    const [before, middle, after] = this.splitToThree(start, end - start);
    this.runs = [...before.runs, ...RichTextDocument.applyStyleToDocument(middle, key, value).runs, ...after.runs];
    return this.autoMerge();
  }

  addStyle(start: number, end: number, key: string, value: unknown): this {
    return this.applyStyle(start, end, key, value);
  }

  removeStyle(start: number, end: number, key: string): this {
    return this.applyStyle(start, end, key);
  }

  removeAllStyles(): this {
    return this.removeFromText((key) => key.startsWith("style-") || key.startsWith("inline-style-"));
  }

  removeBackground(): this {
    return this.removeFromText((key) => key.startsWith("style-bg") || key === "inline-style-background-color");
  }

  removeColor(): this {
    return this.removeFromText((key) => key.startsWith("style-color") || key === "inline-style-color");
  }

  /** Removes the key where it has the value, or everywhere with `all`; from boxes too. */
  removeAttributes(key: string, value?: unknown, all = false): this {
    return this.removeWhere((name, run) => name === key && (all || run.attributes?.[key] === value));
  }

  removeAttributesByPrefix(prefix: string): this {
    return this.removeWhere((name) => name.startsWith(prefix));
  }

  /** Lays attributes over the first run whose key has the value: the way to change a box by its id. */
  updateOpAttributes(key: string, value: unknown, attributes: TextAttributes): true {
    const target = this.runs.find((run) => run.attributes?.[key] === value);
    assert(target, `no run with this ${key}`);
    const updated = createRun(target.insert, { ...target.attributes, ...attributes });
    this.runs = this.runs.map((run) => (run === target ? updated : run));
    return true;
  }

  /** The run that holds the offset; on a boundary both runs, the one that ends there first. */
  getOpAt(offset: number): TextOp[] {
    let end = 0;
    for (const [index, run] of this.runs.entries()) {
      end += run.insert.length;
      if (end >= offset) return this.runs.slice(index, index + (end === offset ? 2 : 1));
    }
    return [];
  }

  getOpRangeAt(offset: number): TextSpan {
    const [run] = this.getOpAt(offset);
    return run ? this.getOpRange(run) : noSpan();
  }

  /** The attributes of the unit that starts at the offset; at the end those of the last unit. */
  getAttributesAt(offset: number): TextAttributes | undefined {
    return this.getOpAt(offset).at(-1)?.attributes;
  }

  /** Where one of this document's own runs lies. */
  getOpRange(wanted: TextOp): TextSpan {
    let start = 0;
    for (const run of this.runs) {
      if (run === wanted) return { start, end: start + run.insert.length };
      start += run.insert.length;
    }
    return noSpan();
  }

  /** The run around an offset that does not lie between two runs. */
  expandRange(offset: number): TextSpan {
    return this.getOpAt(offset).length === 1 ? this.getOpRangeAt(offset) : noSpan();
  }

  /** The run around the offset, grown over its neighbours that have all the given attributes. */
  expandRangeToSameAttributes(offset: number, attributes: TextAttributes): TextSpan {
    const wanted = Object.entries(attributes);
    assert(wanted.length > 0, "no attributes to look for");
    const [run, neighbour] = this.getOpAt(offset);
    if (!run?.attributes || neighbour) return noSpan();
    const spans = this.spansWhere(
      (other) => other === run || wanted.every(([key, value]) => other.attributes?.[key] === value),
    );
    return spans.find(({ end }) => end >= offset) ?? noSpan();
  }

  /** The stretches whose key has the value, in text order. */
  getAttributesRange(key: string, value: unknown): TextSpan[] {
    return this.spansWhere((run) => run.attributes?.[key] === value);
  }

  /** The unit at the offset: empty at the end of the text, -1 for a box. */
  getCharAt(offset: number): string | -1 {
    if (offset >= this.getLength()) return "";
    const run = this.getOpAt(offset).at(-1);
    return run && isBoxRun(run) ? -1 : this.toPlainText().charAt(offset);
  }

  /** When a run is cut, `info.sourceOp` receives its right piece. */
  split(offset: number, info?: { sourceOp?: TextOp }): [RichTextDocument, RichTextDocument] {
    const left: TextOp[] = [];
    const right = this.toOps();
    let missing = offset === -1 ? this.getLength() : offset;
    while (missing !== 0) {
      const run = missing > 0 ? right.shift() : undefined;
      if (!run) throw new Error(`invalid split offset: ${offset}, ${JSON.stringify(this.runs)}`);
      if (run.insert.length > missing) {
        const rest = createRun(run.insert.slice(missing), run.attributes && copyAttributes(run.attributes));
        right.unshift(rest);
        if (info) info.sourceOp = rest;
        run.insert = run.insert.slice(0, missing);
      }
      left.push(run);
      missing -= run.insert.length;
    }
    return [new RichTextDocument(left), new RichTextDocument(right)];
  }

  splitToThree(start: number, count: number): [RichTextDocument, RichTextDocument, RichTextDocument] {
    assert(start >= 0 && count > 0 && start + count <= this.getLength(), "range outside the text");
    const [head, after] = this.split(start + count);
    return [...head.split(start), after];
  }

  /** Pieces of text and carets in text order. Sorts `carets`, and gives the local one the attributes of a run it cuts. */
  splitByCarets<Caret extends CaretRecord>(carets: Caret[]): (RichTextDocument | Caret)[] {
    if (carets.length === 0) return [this];
    const pieces: (RichTextDocument | Caret)[] = [];
    let rest = this.clone();
    for (const caret of carets.sort((a, b) => b.offset - a.offset)) {
      const info: { sourceOp?: TextOp } = {};
      const [left, right] = rest.split(caret.offset, info);
      if (right.runs.length > 0) pieces.unshift(right);
      if (!caret.userId && info.sourceOp) caret.attributes = { ...info.sourceOp.attributes, ...caret.attributes };
      pieces.unshift(caret);
      rest = left;
    }
    if (rest.runs.length > 0) pieces.unshift(rest);
    return pieces;
  }

  /** `count` units from `start`; -1 runs to the end. */
  sub(start: number, count: number): RichTextDocument {
    const units = count === -1 ? this.getLength() - start : count;
    return units === 0 ? new RichTextDocument() : this.splitToThree(start, units)[1];
  }

  getLastTextWithAttributes(): RichTextDocument {
    return new RichTextDocument(mergeRuns(this.toOps()).slice(-1));
  }

  insert(offset: number, other: RichTextDocument): RichTextDocument {
    const [before, after] = this.split(offset);
    return RichTextDocument.combine(before, other, after).autoMerge();
  }

  /** All matches, ignoring case. A match never reaches into a box. */
  findAll(text: string): TextSpan[] {
    return findMatches(this.toPlainTextWithFillChar(), text);
  }

  /** A copy in which the text takes the place, and the look, of the units from start to end. */
  replace(start: number, end: number, text: string): RichTextDocument {
    const [before, replaced, after] = this.splitToThree(start, end - start);
    // The attributes of a box are its data, not a look.
    const look = replaced.runs.find((run) => !isBoxRun(run))?.attributes;
    return RichTextDocument.combine(before, RichTextDocument.fromAttributedText(text, look), after).autoMerge();
  }

  replaceAll(text: string, replacement: string, counter?: { count: number }): RichTextDocument {
    const matches = this.findAll(text);
    if (counter && matches.length > 0) counter.count = matches.length;
    return matches.reduceRight((result, { start, end }) => result.replace(start, end, replacement), this.clone());
  }

  private spansWhere(matches: (run: TextOp) => boolean): TextSpan[] {
    const spans: TextSpan[] = [];
    let start = 0;
    for (const run of this.runs) {
      const end = start + run.insert.length;
      const last = spans.at(-1);
      if (matches(run)) {
        if (last?.end === start) last.end = end;
        else spans.push({ start, end });
      }
      start = end;
    }
    return spans;
  }

  private removeFromText(matches: (key: string) => boolean): this {
    return this.removeWhere((key, run) => !isBoxRun(run) && matches(key));
  }

  private removeWhere(matches: (key: string, run: TextOp) => boolean): this {
    this.runs = this.runs.map((run) =>
      createRun(
        run.insert,
        omitBy(run.attributes ?? {}, (_value, key) => matches(String(key), run)),
      ),
    );
    return this;
  }
}

function checkedRuns(ops: readonly Op[]): TextOp[] {
  if (!RichTextDocument.isDocument(ops)) throw new InvalidDocumentError(ops);
  return ops as TextOp[];
}
