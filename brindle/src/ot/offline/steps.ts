import { isEqual } from "es-toolkit";
import { toErrorMessage } from "../../../../base/index.ts";
import {
  composeOps,
  DocType,
  followTexts,
  repairDocument,
  type DocData,
  type DocOp,
} from "../../../../commons/index.ts";
import type { OpRecord, WriteId } from "../service/records.ts";

interface Creation {
  create: { type: string; data: DocData };
}

/** A deletion is always followed by a creation: together they replace a damaged document by its repair. */
export type StepData = DocOp | Creation | { del: true };

/**
 * One write that the service has not confirmed. `src` names the page that has made it and `seq` counts that page's steps.
 * It has them from the moment it joins the copy's list, and is known by them wherever it turns up again: on the disk, in
 * what a closed page left, or in the service's history.
 */
export interface Step extends WriteId {
  data: StepData;
  /** Another page has sent it than its owner. */
  isSent?: true;
  /** The page that has taken it over, or joined it out of several pages' steps. */
  joinedBy?: string;
}

/** The page that may send a step without marking it on the disk first. */
export function ownerOf({ src, joinedBy = src }: Step): string | undefined {
  return joinedBy;
}

export function isEdit(data: StepData): data is DocOp {
  return data === null || Array.isArray(data);
}

export function isCreation(data: StepData): data is Creation {
  return !isEdit(data) && "create" in data;
}

export function hasCreateInOpRows(steps: readonly Step[]): boolean {
  return steps.some((step) => isCreation(step.data));
}

/** The service stores no damaged text, so it would refuse the whole note for one. */
export function creationOf(data: DocData): Creation {
  return { create: { type: DocType.uri, data: repairDocument(JSON.parse(JSON.stringify(data)) as DocData) } };
}

/** Throws when a step does not fit. A deletion leaves the data in place for the creation that follows it. */
export function applySteps(doc: DocData | null, steps: readonly Step[]): DocData | null {
  let result = doc;
  for (const { data } of steps) {
    if (isCreation(data)) result = data.create.data;
    else if (isEdit(data) && data) {
      if (!result) throw new Error("There is no document to edit");
      result = DocType.apply(result, data);
    }
  }
  return result;
}

/**
 * How many of the first steps may be on their way: a page sends its own without a word, and another's when it has marked it
 * on the disk.
 */
export function countSendable(steps: readonly Step[]): number {
  const unmarked = steps.findIndex(({ isSent }) => !isSent);
  const owner = steps[unmarked] && ownerOf(steps[unmarked]);
  const next = steps.findIndex((step, index) => index > unmarked && ownerOf(step) !== owner);
  return unmarked < 0 || next < 0 ? steps.length : next;
}

/** The same effect in fewer steps: each run of edits that may be joined becomes one of `page`, under the last one's id. */
export function joinSteps(
  steps: readonly Step[],
  mayJoin: (step: Step, index: number) => boolean = (step) => step.src === undefined,
  page?: string,
): Step[] {
  const joined: Step[] = [];
  let run: { step: Step; op: DocOp }[] = [];
  const closeRun = () => {
    const last = run.at(-1)?.step;
    const data = composeOps(run.map(({ op }) => op));
    const joinedBy = last?.src === page ? undefined : page;
    const isAsItWas = run.length === 1 && last && ownerOf(last) === page;
    if (last && data) joined.push(isAsItWas ? last : { ...last, data, joinedBy });
    run = [];
  };
  for (const [index, step] of steps.entries()) {
    if (isEdit(step.data) && mayJoin(step, index)) {
      run.push({ step, op: step.data });
    } else {
      closeRun();
      joined.push(step);
    }
  }
  closeRun();
  return joined;
}

interface Crossing {
  steps: readonly Step[];
  other: DocOp;
}

/**
 * `steps` and `other` start from the same document, and `other` got there first. Returns the steps as they apply after
 * it, and `other` as it applies after the steps. The sides are those that the service takes.
 */
export function crossSteps(steps: readonly Step[], other: DocOp): Crossing {
  if (!other) return { steps, other };
  let passing: DocOp = other;
  const crossed = steps.map((step): Step => {
    const { data } = step;
    // A repair must not undo what others wrote meanwhile, so it takes their edit in.
    if (isCreation(data)) return { ...step, data: creationOf(DocType.apply(data.create.data, passing)) };
    if (!isEdit(data)) return step;
    const moved = DocType.transform(data, passing, "left");
    passing = DocType.transform(passing, data, "right");
    return { ...step, data: moved };
  });
  return { steps: crossed, other: passing };
}

/**
 * Adds a step where one side has written in a text, or about one, that the other has moved or deleted. `steps` led from
 * `base` to `mine`, and `crossing` is how they met `other`. It falls to the side whose steps come later, so that it happens
 * once.
 */
export function followMovedText(
  base: DocData | null | undefined,
  { steps, mine }: { steps: readonly Step[]; mine: DocData | null },
  other: DocOp,
  crossing: Crossing,
): Crossing {
  const editsOf = (all: readonly Step[]) => all.flatMap(({ data }) => (isEdit(data) ? [data] : []));
  const edits = editsOf(steps);
  if (!base || !other || edits.length === 0 || edits.length < steps.length) return crossing;
  try {
    const own = composeOps(edits);
    const followed = followTexts(base, own, other, composeOps(editsOf(crossing.steps)));
    if (!followed) return crossing;
    if (!isEqual(DocType.apply(base, own), mine)) throw new Error("the common document is another one");
    return { steps: [...crossing.steps, { data: followed }], other: composeOps([crossing.other, followed]) };
  } catch (error) {
    // The merge itself holds, and a damaged text must not stop it.
    console.warn(`OfflineDoc - cannot follow moved text - ${toErrorMessage(error)}`);
    return crossing;
  }
}

/** The step as it is sent to a service whose document is at version `v`. */
export function toRecord({ data, src, seq }: Step, v: number): OpRecord {
  return { v, src, seq, ...(isEdit(data) ? { op: data } : data) };
}
