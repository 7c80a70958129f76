import { formatText } from "../store/i18n/intl.ts";
import { logFailure } from "../store/logFailure.ts";
import { toast } from "../uikit/notices/toast.ts";

async function copy(text: string): Promise<void> {
  await navigator.clipboard.writeText(text);
  void toast.success(formatText("setting.copySuccess"));
}

/** Says so when the text is on the clipboard. */
export function copyText(text: string): void {
  logFailure(copy(text), "copy fail");
}
