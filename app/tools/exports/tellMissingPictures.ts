import type { SnackbarKey } from "notistack";
import { formatText } from "../../texts/intl.ts";
import { closeSnackbar } from "../../uikit/notices/bus.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";

const MAX_NAMED = 5;

let shownKey: SnackbarKey | undefined;

/** After an export: the file is written, but lacks these. What was told of the one before would pass for this one's. */
export function tellMissingPictures(names: Iterable<string>): void {
  if (shownKey) closeSnackbar(shownKey);
  shownKey = undefined;
  const missing = [...new Set(names)];
  if (missing.length === 0) return;
  const named = missing.slice(0, MAX_NAMED).join(", ") + (missing.length > MAX_NAMED ? "…" : "");
  const text = formatText("export.missingPictures", { names: named });
  const tell = async () => {
    const { Tips } = await import("../../uikit/feedback/Tips.tsx");
    shownKey = await Tips.warn(text, { autoClose: false, showCloseButton: true });
  };
  logFailure(tell(), "Failed to tell of missing pictures");
}
