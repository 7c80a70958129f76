import { cloneDeep, isEqual } from "es-toolkit";
import Delta, { type Op } from "quill-delta";
import type { TextAttributes, TextOp } from "../../../commons/index.ts";

/** Whether a run stands for an inline box. */
export function isBoxRun(run: TextOp): boolean {
  const { attributes } = run;
  return attributes?.box === true && Boolean(attributes.type) && Boolean(attributes.id);
}

/** A run that has `attributes` only when there is at least one. */
export function createRun(insert: string, attributes?: TextAttributes): TextOp {
  return attributes && Object.keys(attributes).length > 0 ? { insert, attributes } : { insert };
}

/** A deep copy. Only boxes have values that need one, and texts are copied at every key. */
export function copyAttributes(attributes: TextAttributes): TextAttributes {
  return Object.values(attributes).some((value) => typeof value === "object")
    ? cloneDeep(attributes)
    : { ...attributes };
}

/** The normal form: no empty text runs, no empty attribute records, equal neighbours joined. */
export function mergeRuns(runs: readonly TextOp[]): TextOp[] {
  const merged: TextOp[] = [];
  for (const { insert, attributes } of runs) {
    const run = createRun(insert, attributes);
    if (!insert && !isBoxRun(run)) continue;
    const last = merged.at(-1);
    if (last && !isBoxRun(run) && isEqual(last.attributes, run.attributes)) last.insert += insert;
    else merged.push(run);
  }
  return merged;
}

/** The delta library takes a length of 0 for "all the rest", so it must never meet an empty run. */
export function withoutEmptyRuns(runs: readonly TextOp[]): TextOp[] {
  return runs.filter((run) => run.insert !== "");
}

/**
 * The change from one text to another. A box is stored as a space, but is compared here as an object of its own:
 * otherwise a space next to it could be turned into the box, which goes wrong when somebody else edits that space.
 *
 * Of equal letters side by side only the caret behind the edit tells which one is new or gone. A wrong guess tears words
 * apart when somebody else writes at the same spot. Where something was typed over, `typedLength` tells how much stands
 * before the caret in its place: letters that were there before as well belong to the new word.
 */
export function diffRuns(from: readonly TextOp[], to: readonly TextOp[], caretOffset?: number, typedLength = 0): Op[] {
  const comparable = (runs: readonly TextOp[]) =>
    new Delta(
      withoutEmptyRuns(runs).map((run) =>
        isBoxRun(run) && run.insert === " " ? { ...run, insert: { box: run.attributes?.id } } : run,
      ),
    );
  const [older, newer] = [comparable(from), comparable(to)];
  const growth = newer.length() - older.length();
  const typed = Math.max(typedLength, growth, 0);
  const { ops } = older.diff(
    newer,
    caretOffset === undefined
      ? undefined
      : {
          oldRange: { index: caretOffset - typed, length: typed - growth },
          newRange: { index: caretOffset, length: 0 },
        },
  );
  return ops.map((op) => (typeof op.insert === "object" ? { ...op, insert: " " } : op));
}
