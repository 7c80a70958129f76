import { formatText } from "../../texts/intl.ts";
import { Tips } from "../../uikit/feedback/Tips.tsx";

const MAX_NAMED = 5;

/** After an export: the file is written, but lacks these. */
export function tellMissingPictures(names: Iterable<string>): void {
  const missing = [...new Set(names)];
  if (missing.length === 0) return;
  const named = missing.slice(0, MAX_NAMED).join(", ") + (missing.length > MAX_NAMED ? "…" : "");
  void Tips.warn(formatText("export.missingPictures", { names: named }), { autoClose: false, showCloseButton: true });
}
