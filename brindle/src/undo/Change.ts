import { type as json1 } from "ot-json1";
import { type DocOp, DocType, readInserted } from "../../../commons/index.ts";

/** An operation and the one that takes it back. */
export interface Change {
  op: DocOp;
  inverse: DocOp;
}

/** Changes that followed each other, as one. */
export interface Portion extends Change {
  count: number;
  /** The texts that were put in and taken out, and those of the last change alone. */
  inserted: string[];
  removed: string[];
  last: { inserted: string[]; removed: string[] };
  /** A picture has got its address or width: a copy of it can only be told by what it was at that time. */
  changesEmbed: boolean;
}

/** Fewer letters are never looked for in another place. */
const LEAST_CARRIED = 3;
/** More would take ever longer to join with the next. */
const MOST_JOINED = 50;

function changesEmbed(op: DocOp): boolean {
  const cursor = json1.readCursor(op);
  let found = false;
  cursor.traverse(null, ({ r, i }) => {
    found ||= r !== undefined && i !== undefined && cursor.getPath()[2] === "embedData";
  });
  return found;
}

function toPortion({ op, inverse }: Change): Portion {
  const [inserted = [], removed = []] = [op, inverse].map((side) =>
    readInserted(side).filter((text) => text.length >= LEAST_CARRIED),
  );
  return { op, inverse, count: 1, inserted, removed, last: { inserted, removed }, changesEmbed: changesEmbed(op) };
}

function carriesText({ inserted, removed }: Portion): boolean {
  return removed.some((text) => inserted.some((other) => text.includes(other) || other.includes(text)));
}

/**
 * Adds a change to others, which are kept apart as far as one can see in each which text has gone where. A text is put in
 * one place and taken from another in one change or in two.
 */
export function addChange(portions: readonly Portion[], change: Change): readonly Portion[] {
  if (!change.op) return portions;
  const next = toPortion(change);
  const last = portions.at(-1);
  if (!last || carriesText(last) || last.changesEmbed !== next.changesEmbed) return [...portions, next];
  const isPair =
    (last.last.inserted.length > 0 && next.removed.length > 0) ||
    (last.last.removed.length > 0 && next.inserted.length > 0);
  if (last.count >= MOST_JOINED && !isPair) return [...portions, next];
  const joined: Portion = {
    op: DocType.compose(last.op, next.op),
    inverse: DocType.compose(next.inverse, last.inverse),
    count: last.count + 1,
    inserted: [...last.inserted, ...next.inserted],
    removed: [...last.removed, ...next.removed],
    last: next.last,
    changesEmbed: next.changesEmbed,
  };
  return joined.op ? [...portions.slice(0, -1), joined] : portions.slice(0, -1);
}
