import { formatText } from "../../texts/intl.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";

const MAX_NAMED = 5;

/** After an export: the file is written, but lacks these. */
export function tellMissingPictures(names: Iterable<string>): void {
  const missing = [...new Set(names)];
  if (missing.length === 0) return;
  const named = missing.slice(0, MAX_NAMED).join(", ") + (missing.length > MAX_NAMED ? "…" : "");
  const text = formatText("export.missingPictures", { names: named });
  const telling = import("../../uikit/feedback/Tips.tsx").then(({ Tips }) =>
    Tips.warn(text, { autoClose: false, showCloseButton: true }),
  );
  logFailure(telling, "Failed to tell of missing pictures");
}
