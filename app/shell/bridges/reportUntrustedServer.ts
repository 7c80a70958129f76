import { formatText } from "../../texts/intl.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";

async function report(): Promise<void> {
  const { Tips } = await import("../../uikit/feedback/Tips.tsx");
  await Tips.error(formatText("error.untrustedServer"), { autoClose: false, showCloseButton: true });
}

/** All else on the page works as ever, so whoever writes there would take the notes for sent. */
export function reportUntrustedServer(): void {
  logFailure(report(), "Failed to report an untrusted certificate");
}
