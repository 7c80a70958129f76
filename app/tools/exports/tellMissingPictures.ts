import { formatText } from "../../texts/intl.ts";
import { closeSnackbar } from "../../uikit/notices/bus.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";

const MAX_NAMED = 5;
const KEY = "missingPictures";

/** After an export: the file is written, but lacks these. What was told of the one before would pass for this one's. */
export function tellMissingPictures(names: Iterable<string>): void {
  closeSnackbar(KEY);
  const missing = [...new Set(names)];
  if (missing.length === 0) return;
  const named = missing.slice(0, MAX_NAMED).join(", ") + (missing.length > MAX_NAMED ? "…" : "");
  const text = formatText("export.missingPictures", { names: named });
  const telling = import("../../uikit/feedback/Tips.tsx").then(({ Tips }) =>
    Tips.warn(text, { key: KEY, autoClose: false, showCloseButton: true }),
  );
  logFailure(telling, "Failed to tell of missing pictures");
}
