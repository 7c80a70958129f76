import { Logger, toErrorMessage } from "../../../../base/index.ts";
import { OrvSdkError } from "../../../../sdk/index.ts";
import { formatText } from "../../../texts/intl.ts";
import { toast } from "../../../uikit/notices/toast.ts";

/** Says why a folder or tag stays as it was. Mostly a sync is running, which the user didn't start and can't foresee. */
export function reportTreeFailure(err: unknown): void {
  Logger.error("Failed to change a folder or tag", { err });
  const syncing = OrvSdkError.from(err).extern === OrvSdkError.Extern.Sync;
  void toast.error(syncing ? formatText("error.changeFolder.syncing") : toErrorMessage(err));
}
