import { isEqual } from "es-toolkit";
import { toErrorMessage } from "../../../base/index.ts";
import { readShown, text2doc, type DocData } from "../../../commons/index.ts";
import type { AuthConnection } from "./AuthConnection.ts";
import type { LeftSteps } from "./offline/leftSteps.ts";
import { applyRecord, takeInRecords } from "./offline/merge.ts";
import { textOf } from "./offline/setAside.ts";
import { applySteps, type Step } from "./offline/steps.ts";
import { isSameWrite } from "./service/records.ts";

export const LEFT_TOO_LATE = "a closed page left it too late";

/** Whether edits that led from `online` to `merged` fell into a cell that the writer saw and others have removed. */
function writesUnseen(seen: DocData, online: DocData | null, merged: DocData | null): boolean {
  if (!merged) return false;
  const shown = readShown(merged).holders;
  return [...readShown(seen).holders.keys()].some((key) => !shown.has(key) && merged[key] !== online?.[key]);
}

/**
 * What a closed page would have left if it had seen the service's history up to a later version: its steps go through it
 * like those of a device that was offline. What can't be merged for certain is set aside.
 */
export async function bringUpLeftSteps(link: AuthConnection, left: LeftSteps, toVer: number): Promise<LeftSteps> {
  const { syncVer, steps } = left;
  const base = syncVer > 0 ? await link.getVersion(syncVer) : null;
  // The closed page had heard of edits that the copy is about to hear of.
  if (base && syncVer > toVer) return left;
  const history = syncVer < toVer ? await link.getOps(syncVer, toVer) : [];
  const asideBefore = left.setAside ?? [];
  const isSent = (step: Step) => history.some((record) => isSameWrite(record, step));
  let data = text2doc(textOf(steps));
  try {
    if (base === undefined || history.length < toVer - syncVer)
      throw new Error("the server no longer has what a closed page wrote in");
    data = applySteps(base, steps) ?? data;
    // Without the base: words of others that have to follow a step do so where that step is in the list.
    const { state, setAside } = takeInRecords({ data, syncVer, steps }, history);
    const isKept = (step: Step) =>
      isSent(step) || textOf([step]) === textOf(state.steps.filter((other) => isSameWrite(other, step)));
    // Another page may have joined a step that this one had seen with later ones.
    const isJoined = ({ src, seq = 0 }: Step) =>
      history.some((record) => record.src === src && (record.seq ?? 0) > seq);
    if (!setAside && (!steps.every(isKept) || state.steps.some(isJoined))) throw new Error(LEFT_TOO_LATE);
    const online = history.reduce(applyRecord, base) ?? null;
    if (!isEqual(state.data, applySteps(online, state.steps))) throw new Error("the edits of a closed page do not fit");
    if (writesUnseen(data, online, state.data)) throw new Error(LEFT_TOO_LATE);
    return { ...left, syncVer: toVer, steps: state.steps, setAside: [...asideBefore, ...(setAside ? [setAside] : [])] };
  } catch (error) {
    // Whoever sent the first steps may have merged them to another place. There the others would hit wrong lines.
    const reason = steps.some(isSent) ? LEFT_TOO_LATE : toErrorMessage(error);
    return { ...left, steps: [], setAside: [...asideBefore, { data, reason }] };
  }
}
