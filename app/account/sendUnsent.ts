import { delay, Logger } from "../../base/index.ts";
import type { AppStore } from "../store/AppStore.ts";
import { formatText } from "../texts/intl.ts";
import { closeSnackbar, showSnackbar } from "../uikit/notices/bus.ts";
import { writeNoteUpdates } from "../viewers/editor/noteUpdates.ts";
import { uploadAllEdits } from "../viewers/editor/uploadOfflineEdits.ts";

const NOTICE = "sending-unsent";
const TELL_AFTER_MS = 500;

/** In this order: the server takes a new note's record once it has its text. */
async function sendAll(store: AppStore, patienceMs: number): Promise<void> {
  const user = store.requireUser();
  await uploadAllEdits(store);
  await writeNoteUpdates();
  await user.sendUnsent(patienceMs);
}

/**
 * Sends what was changed here a moment ago: whoever used somebody else's computer may never come back to what stays on
 * it. It takes no time when nothing is unsent or no server can be reached, and `patienceMs` at most.
 */
export async function sendUnsent(store: AppStore, patienceMs: number): Promise<void> {
  if (!navigator.onLine) return;
  const timer = setTimeout(
    () => void showSnackbar(formatText("sync.syncing"), { key: NOTICE, persist: true }),
    TELL_AFTER_MS,
  );
  const sending = sendAll(store, patienceMs).catch((err: unknown) =>
    Logger.error("Failed to send what was changed", { err }),
  );
  await Promise.race([sending, delay(patienceMs)]);
  clearTimeout(timer);
  closeSnackbar(NOTICE);
}
