// An operation knows no way for a text from one block to another: who moves, joins or splits lines inserts a copy and
// removes the original. What somebody else writes in the original meanwhile has to follow it.
import { difference, union } from "es-toolkit";
import { getContainerBlocks, type DocData, type TextChangeOp, type TextOp } from "../doc/DocData.ts";
import { toPlainText } from "../text/richText.ts";
import { editTextOp, updateBlockOp } from "./blockOps.ts";
import { findChanges, findPlace, isGone, isWordEdge, textOf, wasRemoved } from "./branches.ts";
import type { Branch, Change, Changes } from "./branches.ts";
import { composeOps, type DocOp } from "./DocType.ts";
import { RichTextType } from "./RichTextType.ts";

type Side = "left" | "right";

/** A text that was put into a block, and where it begins there. */
interface Received {
  to: string;
  at: number;
  text: string;
}

/** A part of a removed text that stands elsewhere now: in the block `to`, from `at` on. */
interface Piece {
  start: number;
  end: number;
  to: string;
  at: number;
}

/** Fewer letters may stand anywhere by chance, unless they are all that a block has received. */
const SHORTEST_PIECE = 3;
/** A text that shares fewer letters with what has arrived was not moved but deleted. */
const LEAST_SHARE = 0.6;

/** Changes of texts by the block's id. Those of one text were all made on the same state of it. */
class TextChanges {
  readonly all = new Map<string, Change>();

  add(id: string, change: Change, side: Side): void {
    const earlier = this.all.get(id) ?? [];
    this.all.set(id, RichTextType.compose(earlier, RichTextType.transform(change, earlier, side)));
  }
}

function findReceived({ before, after, inserted, edits }: Changes): Received[] {
  const received: Received[] = [];
  for (const [to, block] of after) {
    if ((!before.has(to) || inserted.has(to)) && block.text && !block.children)
      received.push({ to, at: 0, text: textOf(block) });
    let at = 0;
    let isRun = false;
    for (const { insert, retain = 0 } of edits.get(to) ?? []) {
      const last = received.at(-1);
      if (insert !== undefined && isRun && last) last.text += insert;
      else if (insert !== undefined) received.push({ to, at, text: insert });
      isRun = insert !== undefined;
      at += insert?.length ?? retain;
    }
  }
  return received;
}

/** What went from the start, from the end, or as a whole. Words that go from the middle were deleted. */
function findRemoved(text: string, edit: Change | undefined): { start: number; end: number } | undefined {
  if (!edit) return { start: 0, end: text.length };
  let at = 0;
  for (const { retain = 0, delete: removed = 0 } of edit) {
    if (removed > 0 && (at === 0 || at + removed === text.length)) return { start: at, end: at + removed };
    at += retain + removed;
  }
  return undefined;
}

const NOTHING = { length: 0, to: "", at: 0 };

/** The longest beginning of `text`, in whole words, that somebody has received. */
function findBeginning(text: string, received: readonly Received[]): { length: number; to: string; at: number } {
  let best = NOTHING;
  for (const { text: whole, to, at } of received) {
    let [length, tooLong] = [best.length, text.length + 1];
    while (tooLong - length > 1) {
      const middle = (length + tooLong) >> 1;
      if (whole.includes(text.slice(0, middle))) length = middle;
      else tooLong = middle;
    }
    const found = whole.indexOf(text.slice(0, length));
    while (length > 0 && !(isWordEdge(text, length) && isWordEdge(whole, found + length))) length--;
    if (length > best.length && isWordEdge(whole, found)) best = { length, to, at: at + found };
  }
  return best;
}

/** Empty when the text was deleted. Its new place may have been changed since, and may be several. */
function findPieces(text: string, offset: number, received: readonly Received[]): Piece[] {
  // An empty line is deleted here and added there all the time.
  if (!text.trim()) return [];
  const pieces: Piece[] = [];
  let kept = 0;
  for (let start = 0; start < text.length;) {
    const { length, to, at } = isWordEdge(text, start) ? findBeginning(text.slice(start), received) : NOTHING;
    const piece = text.slice(start, start + length);
    if (length >= SHORTEST_PIECE || (length > 0 && received.some((whole) => whole.text === piece))) {
      pieces.push({ start: offset + start, end: offset + start + length, to, at });
      kept += length;
      start += length;
    } else start++;
  }
  // Or its new place is made of it: the mover may have known, or left, only a part.
  const targets = received.filter(({ to }) => pieces.some((piece) => piece.to === to));
  const arrived = targets.reduce((length, whole) => length + whole.text.length, 0);
  return kept >= Math.min(text.length, arrived) * LEAST_SHARE ? pieces : [];
}

/** The part of an edit that belongs to a piece, as it applies to the block that has the piece now. */
function toTarget(edit: Change, { start, end, at }: Piece, from: number, until: number): Change {
  const moved: TextChangeOp[] = at > 0 ? [{ retain: at }] : [];
  let reached = start;
  let position = 0;
  const goTo = (place: number) => {
    if (place > reached) moved.push({ retain: place - reached });
    reached = Math.max(reached, place);
  };
  for (const op of edit) {
    if (op.insert !== undefined) {
      if (position < from || position >= until) continue;
      goTo(Math.min(position, end));
      moved.push(op);
      continue;
    }
    const kind = op.delete === undefined ? "retain" : "delete";
    const next = position + (op[kind] ?? 0);
    const [first, last] = [Math.max(position, start), Math.min(next, end)];
    if (last > first && (kind === "delete" || op.attributes)) {
      goTo(first);
      moved.push({ ...op, [kind]: last - first });
      reached = last;
    }
    position = next;
  }
  // Composing brings it into the normal form.
  return RichTextType.compose(moved, []);
}

/** Without the deletions of what its writer has put elsewhere: if both did so, the text would be gone from both places. */
function withoutMoves(edit: Change, text: string, received: readonly Received[]): Change {
  let at = 0;
  return edit.map((op) => {
    const start = at;
    at += op.retain ?? op.delete ?? 0;
    return op.delete && findPieces(text.slice(start, at), start, received).length > 0 ? { retain: op.delete } : op;
  });
}

/** How an edit led from the text that an arrangement made to the merged one. */
function findWay(arranged: string, merged: string, edit: Change, arrangement: Change): Change {
  const [from, to] = [[{ insert: arranged }], [{ insert: merged }]];
  const isWay = (way: Change) => toPlainText(RichTextType.apply(from, way) as TextOp[]) === merged;
  // Which of two inserts at one place comes first may differ from step to step.
  const ways = (["left", "right"] as const).map((side) => RichTextType.transform(edit, arrangement, side));
  return ways.find(isWay) ?? RichTextType.diff(from, to);
}

/** Where `part` begins in `text`, as near to `place` as it can be found from `from` on; else -1. */
function findNearest(text: string, part: string, place: number, from: number): number {
  let best = -1;
  for (let at = text.indexOf(part, from); at >= 0; at = text.indexOf(part, at + 1))
    if (best < 0 || Math.abs(at - place) < Math.abs(best - place)) best = at;
  return best;
}

/** Takes the words that were written within what has gone from a text out of `merged`, what the merge made of it. */
function withoutMisplaced(
  edit: Change,
  arrangement: Change,
  { start, end }: { start: number; end: number },
  merged: string,
): Change {
  const change: TextChangeOp[] = [];
  let position = 0;
  let written = 0;
  let done = 0;
  for (const op of edit) {
    if (op.insert === undefined) {
      position += op.retain ?? op.delete ?? 0;
      continue;
    }
    const isInside = position >= start && position <= end && (position > start || start === 0);
    const place = RichTextType.transformCursor(position, arrangement, false) + written;
    const at = isInside ? findNearest(merged, op.insert, place, done) : -1;
    if (at >= 0) {
      change.push({ retain: at - done }, { delete: op.insert.length });
      done = at + op.insert.length;
    }
    written += op.insert.length;
  }
  return RichTextType.compose(change, []);
}

/** The comments that `writing` has put on blocks which `arranging` has moved. */
function followComments(writing: Changes, arranging: Changes, merged: DocData): DocOp[] {
  return [...writing.after].map(([id, { comments = [] }]) => {
    const before = arranging.before.get(id);
    const added = before ? difference(comments, before.comments ?? []) : [];
    if (!before || added.length === 0 || !wasRemoved(arranging, id)) return null;
    const [piece] = findPieces(textOf(before), 0, findReceived(arranging));
    const place = piece && findPlace(merged, piece.to);
    const block = place && getContainerBlocks(merged, place.key)?.[place.index];
    if (!block) return null;
    return updateBlockOp(place.key, place.index, block, { ...block, comments: union(block.comments ?? [], added) });
  });
}

/**
 * Carries what `writing` has changed in texts that `arranging` has put elsewhere.
 * @param add Takes a change of a text as `arranging` left it.
 * @param clear Is told which edits fell on a part of a text that is elsewhere now.
 */
function followMoves(
  writing: Changes,
  arranging: Changes,
  add: (to: string, change: Change) => void,
  clear: (id: string, edit: Change, arrangement: Change, removed: { start: number; end: number }) => void,
): void {
  let received: Received[] | undefined;
  for (const [id, edit] of writing.edits) {
    const before = arranging.before.get(id);
    const arrangement = arranging.edits.get(id);
    if (!before?.text || (!arrangement && !wasRemoved(arranging, id))) continue;
    const text = textOf(before);
    const removed = findRemoved(text, arrangement);
    if (!removed) continue;
    received ??= findReceived(arranging);
    const pieces = findPieces(text.slice(removed.start, removed.end), removed.start, received);
    if (pieces.length === 0) continue;

    if (arrangement) clear(id, edit, arrangement, removed);
    const written = withoutMoves(edit, text, findReceived(writing));
    pieces.forEach((piece, index) => {
      const from = index > 0 ? piece.start : removed.start + (removed.start > 0 ? 1 : 0);
      const until = pieces[index + 1]?.start ?? removed.end + 1;
      add(piece.to, toTarget(written, piece, from, until));
    });
  }
}

/** Brings edits into the text in which they were made. The arguments are those of `followTexts`. */
export function followCarriedText(base: DocData, mine: Branch, theirs: Branch, merged: DocData): DocOp {
  const [own, others] = [findChanges(base, mine), findChanges(base, theirs)];
  // Words may have followed into a line that their writer has moved. There they count as written by the other one.
  for (const [writing, arranging, side] of [
    [own, others, "left"],
    [others, own, "right"],
  ] as const) {
    const carriedOn = new TextChanges();
    const add = (to: string, next: Change) => {
      const words = next.map((op) => (op.delete ? { retain: op.delete } : op));
      if (isGone(writing, to)) carriedOn.add(to, words, side);
    };
    followMoves(writing, arranging, add, () => {});
    for (const [to, words] of carriedOn.all)
      arranging.edits.set(to, RichTextType.compose(arranging.edits.get(to) ?? [], words));
  }

  const changes = new TextChanges();
  const textIn = (id: string) => {
    const place = findPlace(merged, id);
    const block = place && getContainerBlocks(merged, place.key)?.[place.index];
    return block && textOf(block);
  };
  const follow = (writing: Changes, arranging: Changes, side: Side) => {
    const add = (to: string, next: Change) => {
      const [arranged, present] = [arranging.after.get(to), textIn(to)];
      if (!arranged || present === undefined) return;
      const written = (!arranging.inserted.has(to) && writing.edits.get(to)) || [];
      const toMerged = findWay(textOf(arranged), present, written, arranging.edits.get(to) ?? []);
      changes.add(to, RichTextType.transform(next, toMerged, side), side);
    };
    followMoves(writing, arranging, add, (id, edit, arrangement, removed) => {
      const present = textIn(id);
      if (present) changes.add(id, withoutMisplaced(edit, arrangement, removed, present), side);
    });
  };
  follow(own, others, "left");
  follow(others, own, "right");
  const inTexts = [...changes.all].map(([id, change]) => {
    const place = findPlace(merged, id);
    return place ? editTextOp(place.key, place.index, change) : null;
  });
  return composeOps([...inTexts, ...followComments(own, others, merged), ...followComments(others, own, merged)]);
}
