import { isEqual } from "es-toolkit";
import { toErrorMessage } from "../../../base/index.ts";
import { fingerprintOf } from "../../../commons/index.ts";
import type { AuthConnection } from "./AuthConnection.ts";
import type { LeftSteps } from "./offline/leftSteps.ts";
import { applyRecord, attempt, OTHER_HISTORY, takeInRecords } from "./offline/merge.ts";
import { docOf, setAside } from "./offline/setAside.ts";
import { applySteps, crossSteps, followMovedText, type Step } from "./offline/steps.ts";

export const LEFT_TOO_LATE = "a closed page left it too late";

/**
 * What a closed page would have left if it had seen the service's history up to a later version. What can't be merged for
 * certain is set aside.
 */
export async function bringUpLeftSteps(link: AuthConnection, left: LeftSteps, toVer: number): Promise<LeftSteps> {
  const { syncVer, baseMark, steps, stored = 0 } = left;
  const base = syncVer > 0 ? await link.getVersion(syncVer) : null;
  // The closed page had heard of edits that the copy is about to hear of.
  if (base && syncVer > toVer) return left;
  const history = syncVer < toVer ? await link.getOps(syncVer, toVer) : [];
  // A page may have joined its steps before it sent them. Then they are known by the last one's id.
  const isKnown = ({ src, seq = 0 }: Step) => history.some((record) => record.src === src && (record.seq ?? 0) >= seq);
  const knownCount = Math.max(stored, steps.findLastIndex(isKnown) + 1);
  const [known, rest] = [steps.slice(0, knownCount), steps.slice(knownCount)];
  let data = docOf(rest);
  const end = (given?: LeftSteps["setAside"], moved: readonly Step[] = []) => {
    const aside = [...(left.setAside ?? []), ...(given ?? [])];
    return { page: left.page, syncVer: toVer, steps: moved, sent: left.sent, setAside: aside };
  };
  try {
    if (base === undefined || history.length < toVer - syncVer)
      throw new Error("the server no longer has what a closed page wrote in");
    if (base && baseMark && baseMark !== fingerprintOf(base)) throw new Error(OTHER_HISTORY);
    const seen = applySteps(base, known);
    data = applySteps(seen, rest) ?? data;
    // The others' edits as they apply to what the closed page saw.
    const taken = attempt(() => takeInRecords({ data: seen, syncVer, steps: known }, history));
    // Another page has joined them with later ones before they went out.
    if (!taken) throw new Error(LEFT_TOO_LATE);
    const { state, change } = taken;
    if (change === "replaced") {
      const given = setAside(data, state.data, "the document was created anew on the server", rest);
      return end(given && [given]);
    }
    const online = history.reduce(applyRecord, base) ?? null;
    if (!isEqual(state.data, online)) throw new Error(LEFT_TOO_LATE);
    const met = followMovedText(seen, { steps: rest, mine: data }, change, crossSteps(rest, change));
    applySteps(online, met.steps);
    return end(
      [],
      met.steps.filter((step) => step.data !== null),
    );
  } catch (error) {
    return end([{ data, reason: toErrorMessage(error) }]);
  }
}
