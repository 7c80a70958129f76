import { isEqual } from "es-toolkit";
import {
  carryDiscussions,
  composeOps,
  createTextBlockData,
  type DocBlock,
  DocType,
  findOverruledTexts,
  fingerprintOf,
  type DocData,
  type DocOp,
  invertOp,
  MOST_FOLLOWED_EDITS,
} from "../../../../commons/index.ts";
import { isSameWrite, type OpRecord, type ServerSnapshot, type WriteId } from "../service/records.ts";
import { setAside, type SetAside } from "./setAside.ts";
import { applySteps, creationOf, crossSteps, followMovedText, isCreation, type Step, isEdit } from "./steps.ts";

/** What this device knows of a document. The steps always lead from the service's document at `syncVer` to `data`. */
export interface CopyState {
  readonly data: DocData | null;
  readonly syncVer: number;
  readonly steps: readonly Step[];
  /** The service's document at `syncVer`. Without steps that is `data`; else missing where this page has not seen it. */
  readonly base?: DocData | null;
  /** The fingerprint of that document, from the disk. */
  readonly baseMark?: string;
}

export function baseOf({ data, steps, base }: CopyState): DocData | null | undefined {
  return steps.length === 0 ? data : base;
}

export function baseMarkOf(state: CopyState): string | undefined {
  const base = baseOf(state);
  return base ? fingerprintOf(base) : state.baseMark;
}

/** How the data changed: by an operation, or as a whole. */
export type DataChange = DocOp | "replaced";

export interface Transition {
  state: CopyState;
  change: DataChange;
  /** The service has confirmed a creation of ours. */
  createdOnline?: boolean;
  /** What the new state lacks and nobody else has. */
  setAside?: SetAside;
}

interface Walk {
  steps: readonly Step[];
  /** The document as somebody else last created it, with what we had said. Nothing else of what went before counts. */
  recreated?: DocData;
  /** The others' edits as they apply to our data, or to `recreated`. */
  others: DocOp;
  createdOnline: boolean;
  base: CopyState["base"];
  /** The encrypted texts that others' edits have overruled, or ours theirs. */
  overruled: DocBlock[];
}

const CREATED_ANEW = "the document was created anew on the server";
/** It came back from a backup and has gone on from there. */
export const OTHER_HISTORY = "the server's document has another history";

/**
 * Undefined when it throws. A history that isn't ours may bring that about, but so may a fault of the merge, which costs
 * people a note of unsent text: the log tells where it was. What the merge throws holds no text of the note.
 */
export function attempt<Result>(work: () => Result): Result | undefined {
  try {
    return work();
  } catch (error) {
    console.warn(`OfflineDoc - merge - ${(error as Error).stack ?? String(error)}`);
    return undefined;
  }
}

/** The service's document after a write in its history. */
export function applyRecord(
  doc: DocData | null | undefined,
  { op, create, del }: OpRecord,
): DocData | null | undefined {
  return create ? create.data : del ? null : doc && DocType.apply(doc, op ?? null);
}

/** What the service has added to writes of ours that came to `before` as `confirmed`. */
function readFixup({ fixup, op }: OpRecord, confirmed: readonly Step[], before?: DocData | null): DocOp {
  if (fixup || op !== null || !before) return composeOps((fixup ?? []).map((added) => added.op));
  // It has taken all of them back, since others had done the same.
  return invertOp(composeOps(confirmed.flatMap(({ data }) => (isEdit(data) ? [data] : []))), before);
}

/** Carries our steps through consecutive records of the service's history. */
function walkHistory(state: CopyState, records: readonly OpRecord[]): Walk {
  const { steps: pending } = state;
  // Those that the records confirm have been sent, and perhaps the next one. They meet the records one by one, exactly as
  // they do at the service.
  const mayArrive = records.length <= MOST_FOLLOWED_EDITS ? 1 : 0;
  const sentCount =
    pending.findLastIndex((step) => records.some((record) => isSameWrite(step, record))) + 1 + mayArrive;
  let sent: readonly Step[] = pending.slice(0, sentCount);
  let unsent: readonly Step[] = pending.slice(sentCount);
  let others: DocOp = null;
  let recreated: DocData | undefined;
  let createdOnline = false;
  let base = baseOf(state);
  let mine = state.data;
  const overruled: DocBlock[] = [];

  let edits: DocOp[] = [];
  /** @param answer Confirms the first `count` steps. */
  const meetEdits = (answer?: OpRecord, count = 0) => {
    const steps = [...sent, ...unsent];
    let [confirmed, waiting] = [sent.slice(0, count), sent.slice(count)];
    const [toWaiting, toUnsent]: [DocOp[], DocOp[]] = [[], []];
    const meet = (edit: DocOp) => {
      const crossed = crossSteps(waiting, edit);
      waiting = [...crossed.steps];
      toWaiting.push(edit);
      toUnsent.push(crossed.other);
    };
    for (const edit of edits) {
      const crossed = crossSteps(confirmed, edit);
      confirmed = [...crossed.steps];
      meet(crossed.other);
    }
    const other = composeOps(edits);
    const isNeeded = base !== undefined && steps.length > 0;
    const reached = isNeeded ? attempt(() => applySteps(base ?? null, [{ data: other }])) : undefined;
    const fixup = (answer && attempt(() => readFixup(answer, confirmed, reached))) ?? null;
    if (fixup) meet(fixup);
    const crossed = crossSteps(unsent, composeOps(toUnsent));
    const crossing = { ...crossed, steps: [...waiting, ...crossed.steps] };
    const [common, shown] = [base, mine];
    if (common && shown && reached && other)
      overruled.push(...(attempt(() => findOverruledTexts(common, shown, reached)) ?? []));
    const isKnown = reached !== undefined;
    const theirs = isKnown ? attempt(() => applySteps(reached, [...confirmed, { data: fixup }])) : undefined;
    // With a fixup the service has brought along the words that it has confirmed.
    const from = fixup ? attempt(() => applySteps(base ?? null, steps.slice(0, count))) : base;
    const met = fixup
      ? followMovedText(from, { steps: steps.slice(count), mine }, composeOps(toWaiting), crossing)
      : followMovedText(from, { steps, mine }, other, { ...crossing, steps: [...confirmed, ...crossing.steps] });
    sent = waiting;
    unsent = met.steps.slice((fixup ? 0 : count) + waiting.length);
    others = composeOps([others, met.other]);
    base = theirs;
    mine = attempt(() => mine && DocType.apply(mine, met.other)) ?? null;
    edits = [];
  };

  for (const record of records) {
    // A step before it has come to nothing, and was never sent.
    const sentTo = sent.findIndex((step) => isSameWrite(step, record)) + 1;
    if (sentTo > 0) {
      createdOnline ||= sent.slice(0, sentTo).some(({ data }) => isCreation(data));
      meetEdits(record, sentTo);
    } else if (record.create) {
      const anew = record.create.data;
      const [known, shown] = [baseOf(state), state.data];
      const said = (known && shown && attempt(() => carryDiscussions(known, shown, anew))) ?? null;
      mine = recreated = DocType.apply(anew, said);
      [sent, unsent, edits, others, base] = [[], said ? [{ data: said }] : [], [], null, anew];
    } else if (record.del) {
      meetEdits();
      // What is left to do after somebody else's deletion is our creation, which holds the steps before it.
      const creation = unsent.findLastIndex((step) => isCreation(step.data));
      if (creation >= 0) [sent, unsent] = [[], unsent.slice(creation)];
      base = undefined;
    } else {
      edits.push(record.op ?? null);
    }
  }
  meetEdits();
  const steps = [...sent, ...unsent.filter(({ data }) => data !== null)];
  return { steps, recreated, others, createdOnline, base, overruled };
}

/** Such a text is no part of the note any more, and is kept under the note's title. */
function setTextsAside(data: DocData | null, overruled: DocBlock[]): SetAside | undefined {
  if (overruled.length === 0) return undefined;
  const title = { ...createTextBlockData(), text: data?.blocks[0]?.text ?? [] };
  return { data: { blocks: [title, ...overruled], comments: {} }, reason: "an encrypted text was written elsewhere" };
}

/** Takes in consecutive records that begin at the state's `syncVer`. Throws when they do not fit its data. */
export function takeInRecords(state: CopyState, records: readonly OpRecord[]): Transition {
  const { steps, recreated, others, createdOnline, base, overruled } = walkHistory(state, records);
  const data = applySteps(recreated ?? state.data, [{ data: others }]);
  return {
    state: { data, syncVer: state.syncVer + records.length, steps, base },
    change: recreated ? "replaced" : others,
    createdOnline,
    setAside: recreated ? setAside(state.data, data, CREATED_ANEW, state.steps) : setTextsAside(state.data, overruled),
  };
}

/** False when `online`, the service's document at our version, is another one than ours was: it came back from a backup. */
export function hasGoneOnFrom(online: DocData, state: CopyState): boolean {
  const known = baseOf(state);
  if (known) return isEqual(known, online);
  if (state.baseMark) return state.baseMark === fingerprintOf(online);
  return isEqual(
    attempt(() => applySteps(online, state.steps)),
    state.data,
  );
}

/** What the service said when the link came up. */
export interface MergeInput {
  head: ServerSnapshot;
  /** Our `syncVer` before we asked; another page may have moved the stored one since. */
  askedAtVer: number;
  /** The history from `askedAtVer` to the head, as far as it was read. */
  history: readonly OpRecord[];
  /** The service's document at `askedAtVer`. */
  base?: DocData | null;
  /** A write of ours that the service has refused for good. */
  refused?: WriteId;
}

/** `given` are the steps that are given up. Without them all of our document counts as ours alone. */
function adopt({ data }: CopyState, head: ServerSnapshot, reason: string, given?: readonly Step[]): Transition {
  const isSame = isEqual(data, head.data);
  return {
    state: { data: isSame ? data : head.data, syncVer: head.v, steps: [] },
    change: isSame ? null : "replaced",
    setAside: isSame ? undefined : setAside(data, head.data, reason, given),
  };
}

/** The service has lost or forgotten the history since our sync point, or we did not read it. */
function mergeWithoutHistory(state: CopyState, { head, history, base }: MergeInput, mayReplace: boolean): Transition {
  const hasEdits = state.steps.length > 0;
  // A server that came back from a backup: what it confirmed since then may exist nowhere but here.
  const isOlder = state.syncVer > head.v;
  if (!head.data && state.data) {
    if (!hasEdits && !isOlder) throw new Error("the server no longer has the document");
    return { state: { data: state.data, syncVer: head.v, steps: [{ data: creationOf(state.data) }] }, change: null };
  }
  if (isOlder) return adopt(state, head, "the server has an older document");
  const isCreatedAnew = history.some((record) => record.create && !isSameWrite(state.steps[0], record));
  if (isCreatedAnew) return adopt(state, head, CREATED_ANEW, state.steps);
  if (!hasEdits && (mayReplace || !state.data)) {
    const isKnown = !base || !state.data || isEqual(base, state.data);
    return adopt(state, head, OTHER_HISTORY, isKnown ? [] : undefined);
  }
  throw new Error(`the operations from ${state.syncVer} to ${head.v} are incomplete`);
}

/**
 * Brings the local copy up to the service's document and keeps on top of it what the service has not seen. Without
 * edits of its own, a copy that `mayReplace` simply becomes the service's when the history is not at hand.
 *
 * Throws when the merge cannot be done now; nothing is lost then, and it is tried again.
 */
export function mergeWithServer(state: CopyState, input: MergeInput, mayReplace: boolean): Transition {
  const { head, askedAtVer, history, refused } = input;
  if (state.syncVer > head.v && askedAtVer <= head.v) return { state, change: null };

  const records = history.filter((record) => record.v >= state.syncVer);
  const isComplete =
    records.length === head.v - state.syncVer && records.every((record, index) => record.v === state.syncVer + index);
  if (!isComplete) return mergeWithoutHistory(state, input, mayReplace);

  const isSeen = ({ v }: OpRecord) => v < state.syncVer;
  const online = attempt(() => history.filter(isSeen).reduce(applyRecord, input.base));
  const base = baseOf(state) ?? online;
  const walk = attempt(() => walkHistory({ ...state, base }, records));
  // The next try would meet the same operations, so the copy would never be in step again.
  if (!walk && head.data) return adopt(state, head, "the edits do not fit the server's history", state.steps);
  if (!walk) throw new Error("the edits do not fit the history of a deleted document");
  const { steps, recreated, others, createdOnline, overruled } = walk;
  const [first] = steps;
  const isRefused = isSameWrite(first, refused);
  // Without a document of the service to fall back on, ours is kept whatever happens.
  if (!head.data && (first ? isRefused || !isCreation(first.data) : state.data)) {
    throw new Error(isRefused ? "the server refuses to create the document" : "the document is deleted on the server");
  }

  const data = attempt(() => applySteps(head.data, steps));
  const { data: shown } = state;
  const followed = shown && !recreated ? attempt(() => DocType.apply(shown, others)) : undefined;
  // What differs there may have been deleted since.
  const canFollow = followed !== undefined && isEqual(followed, data) && (!online || hasGoneOnFrom(online, state));
  if (shown && !recreated && !canFollow) {
    // There our edits would hit others' words. A copy that has gone wrong heals here, too.
    console.warn("OfflineDoc - merge - the local copy differed from the server's document");
    return adopt(state, head, OTHER_HISTORY);
  }
  if (isRefused) return adopt(state, head, "the server refused the edits", state.steps);
  if (data === undefined) return adopt(state, head, "the edits do not fit the server's document", state.steps);
  return {
    state: { data: canFollow ? followed : data, syncVer: head.v, steps, base: head.data },
    change: canFollow ? others : data && "replaced",
    createdOnline,
    setAside: recreated ? setAside(shown, data, CREATED_ANEW, state.steps) : setTextsAside(shown, overruled),
  };
}
