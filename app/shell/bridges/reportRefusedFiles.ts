import { FILE_REFUSED, type FileRefusal, isMessageOfType } from "../../../sdk/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { extractNoteTitle } from "../../store/notes/noteKinds.ts";
import { formatText } from "../../texts/intl.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";

async function report(store: AppStore, { kbGuid, docGuid, isTooLarge }: FileRefusal): Promise<void> {
  const { Tips } = await import("../../uikit/feedback/Tips.tsx");
  const kb = store.kbs?.getKb(kbGuid);
  if (!kb) return;
  const title = extractNoteTitle(await store.requireUser().getKbService(kb).docApi.getDoc(docGuid));
  const text = formatText(isTooLarge ? "error.laterRefusedSize" : "error.laterRefusedType", { title });
  await Tips.error(text, { autoClose: false, showCloseButton: true });
}

/** A file added without a network looks fine in its note, so a later refusal stays on the screen until it is closed. */
export function reportRefusedFiles(store: AppStore): void {
  // Missing on pages that are not served securely.
  const channel = navigator.serviceWorker as ServiceWorkerContainer | undefined;
  channel?.addEventListener("message", ({ data }: MessageEvent<unknown>) => {
    if (isMessageOfType<FileRefusal>(data, FILE_REFUSED))
      logFailure(report(store, data), "Failed to report a refused file");
  });
}
