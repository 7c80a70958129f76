// An operation knows no way for a text from one block to another: who moves, joins or splits lines inserts a copy and
// removes the original. What somebody else writes in the original meanwhile has to follow it.
import { difference, isPlainObject, union } from "es-toolkit";
import { type as json1 } from "ot-json1";
import { getContainerBlocks, isContainerKey, type DocBlock, type DocData, type TextChangeOp } from "../doc/DocData.ts";
import { toPlainText } from "../text/richText.ts";
import { editTextOp, updateBlockOp } from "./blockOps.ts";
import { composeOps, type DocOp } from "./DocType.ts";
import { RichTextType } from "./RichTextType.ts";

/** One person's way from the common document to their own. */
export interface Branch {
  op: DocOp;
  doc: DocData;
}

type Side = "left" | "right";
type Change = readonly TextChangeOp[];

/** The blocks that differ, by their id, and how their texts were edited. */
interface Changes {
  before: Map<string, DocBlock>;
  after: Map<string, DocBlock>;
  /** Those that were put in, perhaps in the place where they had been taken out, as by undoing a move. */
  inserted: Set<unknown>;
  edits: Map<string, Change>;
}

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
/** Marks words that the merge has left at the edge of a text that went elsewhere. */
const MARK = "misplaced";

/** The blocks between those that both lists share at their start and at their end. */
export function trim(before: readonly DocBlock[], after: readonly DocBlock[]): [before: DocBlock[], after: DocBlock[]] {
  let start = 0;
  while (start < before.length && before[start] === after[start]) start++;
  let end = 0;
  while (end < Math.min(before.length, after.length) - start && before.at(-1 - end) === after.at(-1 - end)) end++;
  return [before.slice(start, before.length - end), after.slice(start, after.length - end)];
}

function findChanges(base: DocData, { op, doc }: Branch): Changes {
  const keys = new Set([...Object.keys(base), ...Object.keys(doc)]);
  const lists = [...keys]
    .filter((key) => base[key] !== doc[key] && (isContainerKey(base, key) || isContainerKey(doc, key)))
    .map((key) => trim(getContainerBlocks(base, key) ?? [], getContainerBlocks(doc, key) ?? []));
  const toMap = (blocks: DocBlock[]) => new Map(blocks.map((block) => [block.id, block]));

  const edits = new Map<string, Change>();
  const inserted = new Set<unknown>();
  const cursor = json1.readCursor(op);
  cursor.traverse(null, ({ e, i }) => {
    const [key, index, field] = cursor.getPath();
    if (isPlainObject(i) && typeof index === "number" && field === undefined) inserted.add(i.id);
    const block = typeof key === "string" && typeof index === "number" && getContainerBlocks(doc, key)?.[index];
    if (e && field === "text" && block) edits.set(block.id, e as Change);
  });
  const [before, after] = [lists.flatMap((list) => list[0]), lists.flatMap((list) => list[1])];
  return { before: toMap(before), after: toMap(after), inserted, edits };
}

function textOf({ text }: DocBlock): string {
  return toPlainText(text ?? []);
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

/** Whether a text can be cut here without cutting a word or taking its brackets and punctuation away. */
function isWordEdge(text: string, at: number): boolean {
  const [before, after] = [text.charAt(at - 1), text.charAt(at)];
  if (!before || !after) return true;
  if (/[<\p{Ps}\p{Pi}]/u.test(before) || /[>\p{Pe}\p{Pf}\p{Po}]/u.test(after)) return false;
  return !/[\p{L}\p{N}]{2}/u.test(before + after) || /\p{Script=Han}/u.test(after);
}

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
  const moved: TextChangeOp[] = [{ retain: at }];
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
  return moved.length > 1 ? RichTextType.compose(moved, []) : [];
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

/** Takes the words out that were written within what has gone from the text. */
function withoutMisplaced(
  edit: Change,
  arrangement: Change,
  { start, end }: { start: number; end: number },
  side: Side,
) {
  let position = 0;
  const marked = edit.map((op): TextChangeOp => {
    const isInside = position > start || start === 0;
    if (op.insert !== undefined)
      return isInside && position >= start && position <= end
        ? { ...op, attributes: { ...op.attributes, [MARK]: true } }
        : op;
    position += op.retain ?? op.delete ?? 0;
    return op;
  });
  const change = RichTextType.transform(marked, arrangement, side).flatMap(
    ({ insert, retain, attributes }): TextChangeOp[] => {
      if (insert === undefined) return retain ? [{ retain }] : [];
      return [attributes?.[MARK] ? { delete: insert.length } : { retain: insert.length }];
    },
  );
  return RichTextType.compose(change, []);
}

export function findPlace(doc: DocData, id: string): { key: string; index: number } | undefined {
  for (const key of Object.keys(doc)) {
    const index = isContainerKey(doc, key)
      ? (getContainerBlocks(doc, key) ?? []).findIndex((block) => block.id === id)
      : -1;
    if (index >= 0) return { key, index };
  }
  return undefined;
}

function isGone({ before, after }: Changes, id: string): boolean {
  return before.has(id) && !after.has(id);
}

/** Also when the block has come back: a merge drops what others did to it. */
function wasRemoved(changes: Changes, id: string): boolean {
  return isGone(changes, id) || (changes.before.has(id) && changes.inserted.has(id));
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
 * Carries what `writing` has changed in texts that `arranging` has put elsewhere. `side` is that of the writing.
 * @param add Takes a change of a text as `arranging` left it.
 * @param clear Takes a change of a text as the merge left it.
 */
function followMoves(
  writing: Changes,
  arranging: Changes,
  side: Side,
  add: (to: string, change: Change) => void,
  clear: (id: string, change: Change) => void,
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

    if (arrangement) clear(id, withoutMisplaced(edit, arrangement, removed, side));
    const written = withoutMoves(edit, text, findReceived(writing));
    pieces.forEach((piece, index) => {
      const from = index > 0 ? piece.start : removed.start + (removed.start > 0 ? 1 : 0);
      const until = pieces[index + 1]?.start ?? removed.end + 1;
      add(piece.to, toTarget(written, piece, from, until));
    });
  }
}

/**
 * What has to be done after a merge so that every edit is in the text that it was made in. Both branches have gone on
 * from `base`, and `merged` holds both. Only one of the two may do it, or words would stand there twice.
 */
export function followCarriedText(base: DocData, mine: Branch, theirs: Branch, merged: DocData): DocOp {
  const [own, others] = [findChanges(base, mine), findChanges(base, theirs)];
  const changes = new Map<string, Change>();
  const follow = (writing: Changes, arranging: Changes, side: Side) => {
    const change = (id: string, next: Change) => {
      const earlier = changes.get(id) ?? [];
      changes.set(id, RichTextType.compose(earlier, RichTextType.transform(next, earlier, side)));
    };
    const add = (to: string, next: Change) => {
      const written = (!arranging.inserted.has(to) && writing.edits.get(to)) || [];
      const toMerged = RichTextType.transform(written, arranging.edits.get(to) ?? [], side);
      if (!isGone(writing, to)) change(to, RichTextType.transform(next, toMerged, side));
    };
    followMoves(writing, arranging, side, add, change);
  };
  // Words may have followed into a line that their writer has moved. There they count as written by the other one.
  for (const [writing, arranging, side] of [
    [own, others, "left"],
    [others, own, "right"],
  ] as const) {
    const add = (to: string, next: Change) => {
      if (!isGone(writing, to)) return;
      const words = next.map((op) => (op.delete ? { retain: op.delete } : op));
      arranging.edits.set(to, RichTextType.compose(arranging.edits.get(to) ?? [], words));
    };
    followMoves(writing, arranging, side, add, () => {});
  }
  follow(own, others, "left");
  follow(others, own, "right");
  const inTexts = [...changes].map(([id, change]) => {
    const place = findPlace(merged, id);
    return place ? editTextOp(place.key, place.index, change) : null;
  });
  return composeOps([...inTexts, ...followComments(own, others, merged), ...followComments(others, own, merged)]);
}
