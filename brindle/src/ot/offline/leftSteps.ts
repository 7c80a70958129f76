// A page that is closed can finish no write to the database, but it can still write to the local storage. So it leaves
// its unconfirmed steps there when the last keys have not reached the disk, and the next page takes them over.
import type { Disposer } from "../../../../base/index.ts";
import { composeOps, takesContent, withoutAdditions, type DocData } from "../../../../commons/index.ts";
import { isSafari } from "../../utils/browser.ts";
import { isSameWrite, type WriteId } from "../service/records.ts";
import { attempt, baseMarkOf, type CopyState } from "./merge.ts";
import type { SetAside } from "./setAside.ts";
import { applySteps, crossSteps, followMovedText, isEdit, type Step } from "./steps.ts";

export interface LeftSteps {
  /** Names the page that has left them. */
  page: string;
  /** The service's version from which the steps lead on. */
  syncVer: number;
  /** The fingerprint of the service's document at that version. */
  baseMark?: string;
  /** All that were unconfirmed, for those on the disk say where the others belong. */
  steps: readonly Step[];
  /** How many of them were on the disk. They aren't this page's any more, and may have gone out under another's id. */
  stored?: number;
  /** The one of its own that the page had sent last: it can still arrive. */
  sent?: WriteId;
  /** Text that was given up and not stored yet. */
  setAside?: readonly SetAside[];
}

export interface LeftStepsStore {
  /** `isPutAside`: the browser may show the page again. */
  onPageEnd(listener: (isPutAside?: boolean) => void): Disposer;
  /** Another page has left steps of this document. */
  onLeft(dbId: string, listener: () => void): Disposer;
  /** Throws when there is no room. */
  leave(dbId: string, left: LeftSteps): void;
  find(dbId: string): LeftSteps[];
  remove(dbId: string, left: LeftSteps): void;
}

/** How many of the first steps are in a list that has the last one of them. */
export function countKnown(steps: readonly Step[], list: readonly Step[]): number {
  return steps.findLastIndex((step) => list.some((other) => isSameWrite(step, other))) + 1;
}

/**
 * What a copy has yet to do of those steps, behind its own. Undefined while that can't be told: at another version, or
 * when the copy has steps that the closed page had not seen, unless all of those came first and only add to the text.
 */
export function continuationOf(state: CopyState, left: LeftSteps): readonly Step[] | undefined {
  const { syncVer, steps, data } = state;
  const mark = left.baseMark && baseMarkOf(state);
  if (syncVer !== left.syncVer || (mark && mark !== left.baseMark)) return undefined;
  const known = countKnown(left.steps, steps);
  // The last ones on the disk have since been joined with others that the closed page had not seen.
  if (known < (left.stored ?? 0)) return undefined;
  const rest = left.steps.slice(known);
  const unseen = steps.filter((step) => !left.steps.some((other) => isSameWrite(step, other)));
  if (unseen.length === 0) return rest;
  const mayComeFirst = rest.some((step) => step.src !== left.page || isSameWrite(step, left.sent));
  const edits = unseen.flatMap(({ data }) => (isEdit(data) && !takesContent(data) ? [data] : []));
  if (mayComeFirst || edits.length < unseen.length) return undefined;
  const other = composeOps(edits);
  // What the closed page has moved, it moved without the words that were written there since.
  const base = attempt(() => data && withoutAdditions(data, other));
  const mine = attempt(() => applySteps(base ?? null, rest)) ?? null;
  return followMovedText(base, { steps: rest, mine }, other, crossSteps(rest, other)).steps;
}

/** Nothing when it can't be read: the database holds all but the last keys, and must open all the same. */
function read(key: string): object | undefined {
  try {
    return (JSON.parse(localStorage.getItem(key) ?? "null") as object | null) ?? undefined;
  } catch {
    return undefined;
  }
}

/** Earlier versions left the whole document, and steps without ids. */
function readOldState(key: string): LeftSteps[] {
  const data = (read(key) as { state: { data: DocData | null } } | undefined)?.state.data;
  return data ? [{ page: "", syncVer: 0, steps: [], setAside: [{ data, reason: "a closed page left it" }] }] : [];
}

function prefixOf(dbId: string): string {
  return `orv-editor-ot:left:${dbId}/`;
}

function oldKeyOf(dbId: string): string {
  return `orv-editor-ot:last:${dbId}`;
}

export const browserLeftSteps: LeftStepsStore = {
  onPageEnd(listener) {
    // A page that is only put aside may go on later. In Safari it begins anew.
    const onHide = ({ persisted }: PageTransitionEvent) => (persisted && !isSafari()) || listener(persisted);
    addEventListener("pagehide", onHide);
    return () => removeEventListener("pagehide", onHide);
  },
  onLeft(dbId, listener) {
    const onStorage = ({ key, newValue }: StorageEvent) => key?.startsWith(prefixOf(dbId)) && newValue && listener();
    addEventListener("storage", onStorage);
    return () => removeEventListener("storage", onStorage);
  },
  leave: (dbId, left) => localStorage.setItem(prefixOf(dbId) + left.page, JSON.stringify(left)),
  find(dbId) {
    const keys = Object.keys(localStorage).filter((key) => key.startsWith(prefixOf(dbId)));
    return [...keys.map((key) => read(key) as LeftSteps), ...readOldState(oldKeyOf(dbId))].filter(Boolean);
  },
  remove: (dbId, { page }) => localStorage.removeItem(page ? prefixOf(dbId) + page : oldKeyOf(dbId)),
};
