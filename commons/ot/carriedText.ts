// An operation knows no way for a text from one block to another: who moves, joins or splits lines inserts a copy and
// removes the original. What somebody else writes in the original meanwhile has to follow it.
import { getContainerBlocks, isContainerKey, type DocBlock, type DocData, type TextChangeOp } from "../doc/DocData.ts";
import { toPlainText } from "../text/richText.ts";
import { editTextOp } from "./blockOps.ts";
import { composeOps, DocType, type DocOp } from "./DocType.ts";
import { RichTextType } from "./RichTextType.ts";

type Side = "left" | "right";
type Change = readonly TextChangeOp[];

/** Blocks by their id. */
type Blocks = Map<string, DocBlock>;

/** A range of a text that one side has removed from a block and put into another. */
interface Piece {
  start: number;
  end: number;
  /** The block that has it now. */
  to: string;
  /** Leads from the piece's own text to that block's. */
  surroundings: Change;
}

const MOST_COMPARED_BLOCKS = 20;
/** A text of so many letters hardly got into a new block by chance, and one of so many into any. */
const LIKELY_LENGTH = 3;
const SURE_LENGTH = 8;
/** Only of a long line can we tell that it is the same although it was changed on its way. */
const LONG_LENGTH = 20;

/** The blocks between those that both lists share at their start and at their end. */
function trim(before: readonly DocBlock[], after: readonly DocBlock[]): [before: DocBlock[], after: DocBlock[]] {
  let start = 0;
  while (start < before.length && before[start] === after[start]) start++;
  let end = 0;
  while (end < Math.min(before.length, after.length) - start && before.at(-1 - end) === after.at(-1 - end)) end++;
  return [before.slice(start, before.length - end), after.slice(start, after.length - end)];
}

/** The blocks that differ, as they were and as they are. */
interface Changes {
  before: Blocks;
  after: Blocks;
}

function findChanges(base: DocData, doc: DocData): Changes {
  const keys = new Set([...Object.keys(base), ...Object.keys(doc)]);
  const lists = [...keys]
    .filter((key) => base[key] !== doc[key] && (isContainerKey(base, key) || isContainerKey(doc, key)))
    .map((key) => trim(getContainerBlocks(base, key) ?? [], getContainerBlocks(doc, key) ?? []));
  const toMap = (blocks: DocBlock[]) => new Map(blocks.map((block) => [block.id, block]));
  return { before: toMap(lists.flatMap(([before]) => before)), after: toMap(lists.flatMap(([, after]) => after)) };
}

function textOf({ text }: DocBlock): string {
  return toPlainText(text ?? []);
}

/** What was removed from the start, from the end, or as a whole. Words that go from the middle were deleted. */
function findRemoved(before: DocBlock, after: DocBlock | undefined): { start: number; end: number } | undefined {
  const text = textOf(before);
  if (!after) return { start: 0, end: text.length };
  const change = RichTextType.diff(before.text ?? [], after.text ?? []);
  let at = 0;
  for (const { retain = 0, delete: removed = 0 } of change) {
    if (removed > 0 && (at === 0 || at + removed === text.length)) return { start: at, end: at + removed };
    at += retain + removed;
  }
  return undefined;
}

/** Whether a block has got this text, and not just some letters that look like it. */
function hasReceived(text: string, whole: string, earlier: string): boolean {
  if (whole === earlier + text) return true;
  if (text.length < (earlier ? SURE_LENGTH : LIKELY_LENGTH)) return false;
  return whole.split(text).length > earlier.split(text).length;
}

/** Where the removed text stands now: as it was, or as the one who moved it has changed it since. */
function findPiece(before: DocBlock, { before: old, after }: Changes): Piece | undefined {
  const now = after.get(before.id);
  const removed = findRemoved(before, now);
  if (!removed) return undefined;
  const text = textOf(before).slice(removed.start, removed.end);
  // An empty line is deleted here and added there all the time.
  if (!text.trim()) return undefined;
  const earlierText = (id: string) => textOf(old.get(id) ?? { id, type: "" });
  const fresh = [...after.values()].filter((block) => block.text && !old.has(block.id));
  // A line that was split stays; what was cut off goes into a new one.
  const joined = now ? [] : [...after.values()].filter((block) => block.text && old.has(block.id));

  const found =
    fresh.find((block) => textOf(block) === text) ??
    [...joined, ...fresh].find((block) => hasReceived(text, textOf(block), earlierText(block.id)));
  if (found) {
    const whole = textOf(found);
    const at = whole.lastIndexOf(text);
    const around = [{ insert: whole.slice(0, at) }, { retain: text.length }, { insert: whole.slice(at + text.length) }];
    return { ...removed, to: found.id, surroundings: around.filter(({ insert }) => insert !== "") };
  }
  if (now || text.length < LONG_LENGTH) return undefined;
  for (const block of fresh.filter((each) => textOf(each)).slice(0, MOST_COMPARED_BLOCKS)) {
    const surroundings = RichTextType.diff([{ insert: text }], [{ insert: textOf(block) }]);
    const lost = surroundings.reduce((count, op) => count + (op.delete ?? 0), 0);
    if (lost < text.length / 10) return { ...removed, to: block.id, surroundings };
  }
  return undefined;
}

/** The parts of a change that fall into a range, as they apply to the range's text alone, and all others. */
function split(change: Change, { start, end }: Piece, length: number): { inside: Change; outside: Change } {
  const inside: TextChangeOp[] = [];
  const outside: TextChangeOp[] = [];
  let at = 0;
  for (const op of change) {
    if (op.insert !== undefined) {
      const isInside = (at > start || start === 0) && at >= start && (at < end || (at === end && end === length));
      (isInside ? inside : outside).push(op);
      continue;
    }
    const kind = op.retain === undefined ? "delete" : "retain";
    for (let rest = op[kind] ?? 0; rest > 0;) {
      const isInside = at >= start && at < end;
      const next = isInside ? end : at < start ? start : Infinity;
      const count = Math.min(rest, next - at);
      if (isInside) outside.push({ retain: count });
      (isInside ? inside : outside).push({ ...op, [kind]: count });
      at += count;
      rest -= count;
    }
  }
  return { inside: RichTextType.compose(inside, []), outside: RichTextType.compose(outside, []) };
}

function findPlace(doc: DocData, id: string): { key: string; index: number; block: DocBlock } | undefined {
  for (const key of Object.keys(doc)) {
    const blocks = isContainerKey(doc, key) ? (getContainerBlocks(doc, key) ?? []) : [];
    const index = blocks.findIndex((block) => block.id === id);
    const block = blocks[index];
    if (block) return { key, index, block };
  }
  return undefined;
}

/** Carries what `edited` has changed in texts that `moved` has put elsewhere. `side` is that of the edits. */
function followMoves(base: DocData, edited: DocData, moved: DocData, merged: DocData, side: Side): DocOp {
  const edits = findChanges(base, edited);
  const moves = findChanges(base, moved);
  const ops: DocOp[] = [];
  let current = merged;
  const write = (id: string, makeChange: (block: DocBlock) => Change) => {
    const place = findPlace(current, id);
    const change = place?.block.text ? makeChange(place.block) : [];
    if (!place || change.length === 0) return;
    const op = editTextOp(place.key, place.index, change);
    current = DocType.apply(current, op);
    ops.push(op);
  };

  for (const [id, before] of edits.before) {
    const after = edits.after.get(id);
    if (!before.text || !after?.text || after.text === before.text || !moves.before.has(id)) continue;
    const piece = findPiece(before, moves);
    const target = piece && moves.after.get(piece.to);
    if (!piece || !target) continue;
    const { inside, outside } = split(RichTextType.diff(before.text, after.text), piece, textOf(before).length);
    if (inside.length === 0) continue;

    const rest = moves.after.get(id);
    if (rest?.text) {
      // The merge has left the words at the edge of what was removed.
      const { text } = rest;
      const own = RichTextType.transform(outside, RichTextType.diff(before.text, text), side);
      write(id, (block) => RichTextType.diff(block.text ?? [], RichTextType.apply(text, own)));
    }
    const inTarget = RichTextType.transform(inside, piece.surroundings, side);
    write(piece.to, (block) =>
      RichTextType.transform(inTarget, RichTextType.diff(target.text ?? [], block.text ?? []), side),
    );
  }
  return composeOps(ops);
}

/**
 * What has to be done after a merge so that every edit is in the text that it was made in. `mine` and `theirs` have
 * gone on from `base`, and `merged` holds both. Only one of the two may do it, or words would stand there twice.
 */
export function followCarriedText(base: DocData, mine: DocData, theirs: DocData, merged: DocData): DocOp {
  const toTheirs = followMoves(base, mine, theirs, merged, "left");
  const between = toTheirs ? DocType.apply(merged, toTheirs) : merged;
  return composeOps([toTheirs, followMoves(base, theirs, mine, between, "right")]);
}
