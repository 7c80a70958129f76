import { isEqual, pickBy } from "es-toolkit";
import type { TextChangeOp, TextOp } from "../../../commons/index.ts";
import type { VersionUser } from "../ot/service/records.ts";

export interface MarkedRun extends TextOp {
  insertedBy?: VersionUser;
  deletedBy?: VersionUser;
}

function isAlike(a: MarkedRun, b: MarkedRun): boolean {
  const sameHands = a.insertedBy?.userId === b.insertedBy?.userId && a.deletedBy?.userId === b.deletedBy?.userId;
  return sameHands && !a.attributes?.box && isEqual(a.attributes ?? {}, b.attributes ?? {});
}

/** A text that remembers who added what, and keeps what was deleted. Deleted runs count for no offset. */
export class MarkedText {
  runs: MarkedRun[];

  constructor(text: readonly TextOp[], insertedBy?: VersionUser) {
    this.runs = text.map((run) => ({ ...run, insertedBy }));
  }

  /** As the document has it now. */
  get present(): TextOp[] {
    return this.runs
      .filter((run) => !run.deletedBy)
      .map(({ insert, attributes }) => (attributes ? { insert, attributes } : { insert }));
  }

  /** What was both added and deleted leaves no trace. */
  apply(change: readonly TextChangeOp[], author: VersionUser): void {
    const waiting = this.runs.toReversed();
    const done: MarkedRun[] = [];
    const add = (run: MarkedRun) => {
      const last = done.at(-1);
      if (last && isAlike(last, run)) done[done.length - 1] = { ...last, insert: last.insert + run.insert };
      else done.push(run);
    };
    const passDeleted = () => {
      for (let run = waiting.at(-1); run?.deletedBy; run = waiting.at(-1)) {
        add(run);
        waiting.pop();
      }
    };

    for (const step of change) {
      passDeleted();
      if (typeof step.insert === "string")
        add({ insert: step.insert, attributes: step.attributes, insertedBy: author });
      for (let left = Number(step.retain ?? step.delete ?? 0); left > 0; passDeleted()) {
        const run = waiting.pop();
        if (!run) throw new Error("The change does not fit the text");
        const taken = { ...run, insert: run.insert.slice(0, left) };
        if (run.insert.length > left) waiting.push({ ...run, insert: run.insert.slice(left) });
        left -= taken.insert.length;
        if (step.attributes)
          taken.attributes = pickBy({ ...run.attributes, ...step.attributes }, (value) => value !== null);
        if (!step.delete) add(taken);
        else if (!run.insertedBy) add({ ...taken, deletedBy: author });
      }
    }
    for (const run of waiting.reverse()) add(run);
    this.runs = done;
  }
}
