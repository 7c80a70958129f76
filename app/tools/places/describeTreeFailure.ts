import { Logger } from "../../../base/index.ts";
import { OrvSdkError } from "../../../sdk/index.ts";
import { formatText } from "../../texts/intl.ts";
import { describeFailure } from "../../uikit/notices/describeFailure.ts";

/** Why a folder or tag stays as it was. Mostly a sync is running, which the user didn't start and can't foresee. */
export function describeTreeFailure(err: unknown): string {
  Logger.error("Failed to change a folder or tag", { err });
  const syncing = OrvSdkError.from(err).extern === OrvSdkError.Extern.Sync;
  return syncing ? formatText("error.changeFolder.syncing") : describeFailure(err);
}
