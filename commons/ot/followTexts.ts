import { difference, isEqual, isPlainObject, omit, pickBy, union } from "es-toolkit";
import { getContainerBlocks, isContainerKey } from "../doc/DocData.ts";
import type { DocBlock, DocData, TextAttributes, TextChangeOp, TextOp } from "../doc/DocData.ts";
import { createTextBlockData } from "../doc/createDoc.ts";
import { genId } from "../doc/genId.ts";
import { deleteBlockOp, editTextOp, insertBlockOp, updateBlockOp } from "./blockOps.ts";
import { composeOps, DocType, type DocOp } from "./DocType.ts";
import { keepDiscussions } from "./keepDiscussions.ts";
import { followMergedCells } from "./mergedCells.ts";
import { readShown } from "./shown.ts";
import { Characters, isWordEdge, textOf, type Branch, type ChangedBlock, type Result } from "./trackTexts.ts";

interface Character {
  number: number;
  insert: string;
  attributes: TextAttributes | undefined;
}

/** A character in the merged document. */
interface Cell extends Character {
  line: Line;
  isNew?: boolean;
  isGone?: boolean;
  format?: TextAttributes;
}

interface Line {
  key: string;
  index: number;
  /** As the merge has left it. */
  block: DocBlock;
  /** As it shall be, but for the text. */
  wanted: DocBlock;
  cells: Cell[];
  /** We have put it in. */
  isOurs: boolean;
  isDoubled?: boolean;
  /** Of a new line: who wrote it, and the block in which they did. */
  writer?: DocData;
  id?: string;
}

/** Whether there is a whole word between two places, and not only the end of one that began before. */
function hasWord(text: string, from: number, to: number): boolean {
  let [start, end] = [from, to];
  while (start < end && !isWordEdge(text, start)) start++;
  while (start < end && !isWordEdge(text, end)) end--;
  return /\p{Lo}|\S{3}/u.test(text.slice(start, end));
}

type Fields = Record<string, unknown>;

/** Does to the fields of `target` what led from `before` to `after`. */
function changeFields(before: Fields, after: Fields, target: Fields): Fields {
  const changed = pickBy({ ...before, ...after }, (_, field) => !isEqual(before[field], after[field]));
  const values = Object.keys(changed).map((field) => {
    const [from, to, present] = [before[field], after[field], target[field]];
    const isRecord = isPlainObject(from) && isPlainObject(to) && isPlainObject(present);
    return [field, isRecord ? changeFields(from as Fields, to as Fields, present as Fields) : to];
  });
  return { ...target, ...(Object.fromEntries(values) as Fields) };
}

/** Texts and comments are carried by themselves, and the numbers of a list belong to a place in it. */
const LEFT_ALONE = ["id", "text", "comments", "level", "start", "groupId"];

/** What tells a block without a text from others. */
function describe({ type, children, embedType, embedData }: DocBlock): string {
  // A table that is moved keeps its cells.
  if (children) return JSON.stringify([type, children]);
  const { src } = (embedData ?? {}) as Fields;
  return embedType ? JSON.stringify([type, embedType, src ?? embedData]) : "";
}

/** Finds the blocks that somebody has moved. */
class Copies {
  private readonly kept = new Map<DocBlock | string | number | undefined, ChangedBlock>();

  constructor(
    branch: Branch,
    private readonly characters: Characters,
  ) {
    for (const changed of branch.after) {
      const { previous, block } = changed;
      const first = characters.of(block).find((number) => branch.carried.has(number));
      for (const name of previous ? [previous] : [block.id, first, describe(block)]) this.kept.set(name, changed);
    }
  }

  find(block: DocBlock): ChangedBlock | undefined {
    const first = this.characters.of(block).find((number) => this.kept.has(number));
    const name = [block, block.id, first, describe(block)].find(
      (each) => each !== undefined && each !== "" && this.kept.has(each),
    );
    return name === undefined ? undefined : this.kept.get(name);
  }
}

/** The merged document, in which each character shall stand once, and beside those among which it was written. */
class MergedTexts {
  private readonly lines: Line[] = [];
  private readonly where = new Map<number, Cell>();
  /** Lines for words that have no place any more, by the block in which they were written. */
  private readonly rescued: Line[] = [];
  /** From which blocks text was taken, and what those who removed them had. */
  private readonly moved: { id: string; remover: DocData }[] = [];

  constructor(
    private readonly characters: Characters,
    base: DocData,
    private readonly mine: Branch,
    private readonly theirs: Branch,
    private readonly merged: { doc: DocData; after: ChangedBlock[] },
  ) {
    const { doc } = merged;
    const ours = new Map(merged.after.map((changed) => [changed.block, changed]));
    const unchanged = new Set(readShown(base).blocks);
    // What both have put elsewhere stays where they did.
    const late: Cell[] = [];
    for (const key of readShown(doc).holders.keys()) {
      (getContainerBlocks(doc, key) ?? []).forEach((block, index) => {
        if (unchanged.has(block)) return;
        const changed = ours.get(block);
        const line: Line = { key, index, block, wanted: block, cells: [], isOurs: !!changed && !changed.previous };
        line.cells = this.read(block).map((character) => ({ ...character, line }));
        this.lines.push(line);
        const own = new Set(changed?.runs.flatMap(({ start, end }) => line.cells.slice(start, end)));
        for (const cell of line.cells) {
          if (own.has(cell)) late.push(cell);
          else this.where.set(cell.number, cell);
        }
      });
    }
    for (const cell of late) {
      if (this.where.has(cell.number)) cell.isGone = cell.line.isDoubled = true;
      else this.where.set(cell.number, cell);
    }
    for (const cell of this.where.values())
      if (mine.struckOut.has(cell.number) || theirs.struckOut.has(cell.number)) cell.isGone = true;
  }

  settle(): DocOp {
    const { mine, theirs } = this;
    // First what was put somewhere: the rest may find its place beside it.
    for (const isLast of [false, true]) {
      this.place(mine, theirs, isLast);
      this.place(theirs, mine, isLast);
    }
    this.joinTwins();
    this.followFormats();
    this.followFields();
    return this.toOp();
  }

  private read(block: DocBlock): Character[] {
    const numbers = this.characters.of(block);
    let at = 0;
    return (block.text ?? []).flatMap(({ insert, attributes }) =>
      insert.split("").map((letter) => ({ number: numbers[at++] ?? -1, insert: letter, attributes })),
    );
  }

  private find(character: Character | undefined): Cell | undefined {
    const cell = character && this.where.get(character.number);
    return cell?.isGone ? undefined : cell;
  }

  /** Brings what `own` has put into texts to where these are now. */
  private place(own: Branch, other: Branch, isLast: boolean): void {
    for (const { block, previous } of own.after) {
      if (isLast && !block.text && !previous && !this.lines.some((line) => line.block.id === block.id)) {
        this.rescue(own, block, block.id);
        this.moved.push({ id: block.id, remover: other.doc });
      }
      const text = this.read(block);
      const isPut = ({ number }: Character) => own.typed.has(number) || own.carried.has(number);
      const isOwn = (character: Character) => isPut(character) && !other.carried.has(character.number);
      const isLost = (character: Character) =>
        !this.find(character) && !other.gone.has(character.number) && (isLast || isPut(character));
      for (let start = 0, end = 1; start < text.length; start = end++) {
        const run = text.slice(start, end);
        const [first] = run;
        if (!first) break;
        const line = this.find(first)?.line;
        const belongs = isLost(first)
          ? isLost
          : line && isOwn(first) && other.carried.size > 0
            ? (next: Character) => isOwn(next) && this.find(next)?.line === line
            : undefined;
        if (!belongs) continue;
        for (let next; (next = text[end]) && belongs(next); end++) run.push(next);
        if (!line || !this.isInPlace(own, other, text, start, end)) this.move(own, block, text, start, end, isLast);
      }
    }
  }

  private findNext(text: readonly Character[], from: number, step: 1 | -1): Cell | undefined {
    for (let at = from; at >= 0 && at < text.length; at += step) {
      const cell = this.find(text[at]);
      if (cell && !this.rescued.includes(cell.line)) return cell;
    }
    return undefined;
  }

  private isInPlace(own: Branch, other: Branch, text: Character[], start: number, end: number): boolean {
    const [left, right] = [this.findNext(text, start - 1, -1), this.findNext(text, end, 1)];
    if (!left && !right) return true;
    const [first, last] = [this.find(text[start]), this.find(text[end - 1])];
    if (!first || !last) return true;
    const { cells } = first.line;
    const isKnown = ({ number, isGone }: Cell) =>
      !isGone && (own.typed.has(number) || (!other.typed.has(number) && !own.gone.has(number)));
    const beside = [
      cells.slice(0, cells.indexOf(first)).findLast(isKnown),
      cells.slice(cells.indexOf(last) + 1).find(isKnown),
    ];
    return (left !== undefined && beside[0] === left) || (right !== undefined && beside[1] === right);
  }

  private move(own: Branch, block: DocBlock, text: Character[], start: number, end: number, isLast: boolean): void {
    const run = text.slice(start, end);
    const [previous, next] = [this.find(text[start - 1]), this.find(text[end])];
    const left = previous ?? (next ? undefined : this.findNext(text, start - 1, -1));
    const target = left ?? next ?? this.findNext(text, end, 1);
    const isWhole = !own.before.has(block.id);
    const isKnown = ({ number }: Character) => !own.typed.has(number);
    if (target) {
      this.insert(target.line, target.line.cells.indexOf(target) + (left ? 1 : 0), run);
    } else if (isLast && (isWhole || run.some(isKnown) || hasWord(textOf(block), start, end))) {
      const line = this.rescue(own, isWhole ? block : createTextBlockData(), block.id);
      const first = run.findIndex(({ insert }) => insert.trim());
      this.insert(line, 0, run.slice(Math.max(first, 0)));
    } else return;
    this.moved.push({ id: block.id, remover: own === this.mine ? this.theirs.doc : this.mine.doc });
  }

  private rescue(own: Branch, block: DocBlock, id: string): Line {
    const line: Line = { key: "", index: 0, block, wanted: block, cells: [], isOurs: false, writer: own.doc, id };
    this.rescued.push(line);
    return line;
  }

  private insert(line: Line, at: number, run: readonly Character[]): void {
    for (const character of run) {
      const cell = this.find(character);
      if (cell) cell.isGone = true;
    }
    const added = run.map(({ number, insert, attributes }): Cell => ({
      number,
      insert,
      attributes,
      line,
      isNew: true,
    }));
    line.cells = [...line.cells.slice(0, at), ...added, ...line.cells.slice(at)];
    for (const cell of added) this.where.set(cell.number, cell);
  }

  private joinTwins(): void {
    for (const line of this.lines) {
      const twin =
        line.isOurs && this.lines.find((other) => other !== line && !other.isOurs && other.block.id === line.block.id);
      if (!twin) continue;
      this.insert(
        twin,
        twin.cells.length,
        line.cells.filter(({ isGone }) => !isGone),
      );
      line.isDoubled = true;
    }
  }

  /** Text that was moved has the formats which it had when it was taken away. */
  private followFormats(): void {
    const { mine, theirs } = this;
    if (mine.carried.size + theirs.carried.size === 0) return;
    const readFormats = (blocks: Iterable<DocBlock>) =>
      new Map(
        [...blocks].flatMap((block) => this.read(block)).map(({ number, attributes }) => [number, attributes ?? {}]),
      );
    const before = readFormats(mine.before.values());
    const [own, others] = [mine, theirs].map(({ after }) => readFormats(after.map(({ block }) => block)));
    for (const cell of this.where.values()) {
      const { number, attributes: present = {} } = cell;
      const [from, to, target] = [before.get(number), own?.get(number), others?.get(number)];
      if (cell.isGone || !from || !to || !target) continue;
      const wanted = changeFields(from, to, target);
      const fields = Object.keys({ ...present, ...wanted }).filter((field) => !isEqual(present[field], wanted[field]));
      if (fields.length > 0) cell.format = Object.fromEntries(fields.map((field) => [field, wanted[field] ?? null]));
    }
  }

  /** What one side has done to the other fields of a block that the other side has moved. */
  private followFields(): void {
    const { mine, theirs, characters } = this;
    const [own, others] = [new Copies(mine, characters), new Copies(theirs, characters)];
    const [ourLines, theirLines] = [true, false].map(
      (isOurs) => new Map(this.lines.filter((line) => line.isOurs === isOurs).map((line) => [line.block.id, line])),
    );
    for (const [id, before] of mine.before) {
      if (!theirs.before.has(id)) continue;
      const [copy, other] = [own.find(before), others.find(before)];
      const textPlace = characters
        .of(before)
        .map((number) => this.find({ number } as Character))
        .find(Boolean)?.line;
      const follow = (from: ChangedBlock | undefined, to: Line | undefined, isMoved: boolean) => {
        const line = to ?? textPlace;
        if (!from || !line) return;
        const { comments = [] } = line.wanted;
        const added = difference(from.block.comments ?? [], before.comments ?? []);
        if (isMoved)
          line.wanted = changeFields(omit(before, LEFT_ALONE), omit(from.block, LEFT_ALONE), line.wanted) as DocBlock;
        if (added.length > 0) line.wanted = { ...line.wanted, comments: union(comments, added) };
      };
      if (!other?.previous) follow(copy, other && theirLines?.get(other.block.id), !!other);
      else if (!copy?.previous) follow(other, copy && ourLines?.get(copy.block.id), !!copy);
      const double = copy && other && !copy.previous && !other.previous && ourLines?.get(copy.block.id);
      if (double) double.isDoubled = true;
    }
  }

  private toOp(): DocOp {
    const ops: DocOp[] = [];
    const removals: DocOp[] = [];
    for (const line of this.lines) {
      const { key, index, block, wanted, cells, isOurs, isDoubled } = line;
      if (isOurs && isDoubled && cells.every(({ isGone }) => isGone)) {
        removals.unshift(deleteBlockOp(key, index));
        continue;
      }
      ops.push(editTextOp(key, index, changeOf(cells)));
      if (wanted !== block)
        ops.push(updateBlockOp(key, index, omit(block, ["text"]) as DocBlock, omit(wanted, ["text"]) as DocBlock));
    }
    let result = this.merged.doc;
    const all: DocOp[] = [];
    const add = (op: DocOp) => {
      result = DocType.apply(result, op);
      all.push(op);
    };
    add(composeOps([...ops, ...removals]));
    for (const { writer, id, block, cells } of this.rescued.toReversed()) {
      const text = changeOf(cells) as TextOp[];
      if (writer && id) add(insertLineOp(writer, result, id, block.text ? { ...block, text } : block));
    }
    for (const { id, remover } of this.moved) add(takeOutOp(remover, result, id));
    return composeOps(all);
  }
}

function changeOf(cells: readonly Cell[]): TextChangeOp[] {
  const change: TextChangeOp[] = [];
  for (const { insert, attributes, isNew, isGone, format } of cells) {
    if (isNew && isGone) continue;
    const kind = isNew ? "insert" : isGone ? "delete" : "retain";
    const formats = isNew ? attributes : isGone ? undefined : format;
    const last = change.at(-1);
    if (last?.[kind] === undefined || !isEqual(last.attributes, formats))
      change.push({ [kind]: isNew ? insert : 1, ...(formats && { attributes: formats }) });
    else if (isNew) last.insert += insert;
    else last[kind as "retain"] = (last[kind as "retain"] ?? 0) + 1;
  }
  const end = change.at(-1);
  if (end?.retain && !end.attributes) change.pop();
  return change;
}

function findPlace(doc: DocData, id: string): { key: string; index: number } | undefined {
  for (const key of Object.keys(doc)) {
    const index = isContainerKey(doc, key)
      ? (getContainerBlocks(doc, key) ?? []).findIndex((block) => block.id === id)
      : -1;
    if (index >= 0) return { key, index };
  }
  return undefined;
}

/** Puts in a line where the block `id` stood in `doc`, or right behind what held it if that is no longer shown. */
function insertLineOp(doc: DocData, merged: DocData, id: string, line: DocBlock): DocOp {
  const [before, after] = [readShown(doc).holders, readShown(merged).holders];
  let place = findPlace(doc, id);
  while (place && !after.has(place.key)) {
    const holder = before.get(place.key);
    place = holder && findPlace(doc, holder.id);
  }
  if (!place) return null;
  const lines = getContainerBlocks(merged, place.key) ?? [];
  const above = new Set((getContainerBlocks(doc, place.key) ?? []).slice(0, place.index + 1).map((block) => block.id));
  const index = lines.findLastIndex((block) => above.has(block.id)) + 1;
  const type = after.get(place.key)?.type === "code" ? "code-line" : line.type === "code-line" ? "text" : line.type;
  return insertBlockOp(place.key, index, { ...line, id: genId(), type });
}

/** Leaves a text that is no longer shown as `remover` saw it: who takes the removal back must not get the words twice. */
function takeOutOp(remover: DocData, merged: DocData, id: string): DocOp {
  const place = findPlace(merged, id);
  if (!place || readShown(merged).holders.has(place.key)) return null;
  const lines = getContainerBlocks(merged, place.key) ?? [];
  const [block, known] = [lines[place.index], findPlace(remover, id)];
  const seen = known && getContainerBlocks(remover, known.key)?.[known.index];
  if (block && seen) return updateBlockOp(place.key, place.index, block, { ...block, text: seen.text });
  const blank = lines.length === 1 ? insertBlockOp(place.key, 0, createTextBlockData()) : null;
  return composeOps([deleteBlockOp(place.key, place.index), blank]);
}

/** Puts each text where both sides want it. */
function moveTexts(characters: Characters, base: DocData, mine: Branch, theirs: Branch, merged: Result): DocOp {
  const cells = followMergedCells(base, mine.doc, theirs.doc, merged.doc);
  // Lines come out of merged cells as they are.
  const brought = characters.follow(merged.doc, cells, (_id, _length, line) => line && characters.of(line));
  const after = [...merged.after, ...brought.after];
  return composeOps([cells, new MergedTexts(characters, base, mine, theirs, { doc: brought.doc, after }).settle()]);
}

/**
 * What has to be done after a merge so that nothing that anybody has said is lost, and each word stands in the text in
 * which it was written. `mineOp` and `theirOp` both lead on from `base`, and `merging` is `mineOp` as it came to apply
 * after `theirOp`. Only one of the two sides may do it, or words would stand there twice.
 */
export function followTexts(base: DocData, mineOp: DocOp, theirOp: DocOp, merging: DocOp): DocOp {
  const characters = new Characters();
  const [own, others] = [characters.follow(base, mineOp), characters.follow(base, theirOp)];
  const shared = new Set([...own.touched].filter((id) => others.touched.has(id)));
  const [mine, theirs] = [characters.findMoves(own, shared), characters.findMoves(others, shared)];
  const put = new Map<string, number[]>();
  for (const { block, runs } of mine.after) {
    const numbers = characters.of(block);
    put.set(
      block.id,
      runs.flatMap(({ start, end }) => numbers.slice(start, end)),
    );
  }
  const merged = characters.follow(theirs.doc, merging, (id, length) => {
    const numbers = put.get(id)?.splice(0, length);
    if (numbers && numbers.length < length) throw new Error("the merge has put in something else");
    return numbers;
  });
  const texts = shared.size > 0 ? moveTexts(characters, base, mine, theirs, merged) : null;
  return composeOps([texts, keepDiscussions(base, [mine.doc, theirs.doc], DocType.apply(merged.doc, texts))]);
}
