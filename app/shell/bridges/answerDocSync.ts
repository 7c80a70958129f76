import { reaction, when } from "mobx";
import { Logger } from "../../../base/index.ts";
import { isMessageOfType } from "../../../sdk/index.ts";
import { uploadEditsOfClosedNotes, uploadOfflineEdits } from "../../viewers/editor/uploadOfflineEdits.ts";
import { sendMentions } from "../../viewers/editor/mentions/unsentMentions.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { OfflineDocs } from "../../store/notes/OfflineDocs.ts";
import { getKbReferences } from "../../store/references/KbReferences.ts";

const EDITOR_SYNC = "orv-ds-editor-sync-doc";

interface EditorSyncRequest {
  type: typeof EDITOR_SYNC;
  ksURL: string;
  /** The knowledge base's guid. */
  appId: string;
  /** The note's guid. */
  docId: string;
  upload: boolean;
  timeout: number;
}

async function merge(store: AppStore, { ksURL, appId, docId, upload, timeout }: EditorSyncRequest): Promise<boolean> {
  try {
    const note = { kbGuid: appId, docGuid: docId };
    // The worker may begin before this page has bound the user.
    await when(() => store.user !== null, { timeout });
    if (upload) return await uploadOfflineEdits(store, ksURL, note, timeout);
    return await new OfflineDocs(store.requireUser()).download(ksURL, note, timeout);
  } catch (err) {
    Logger.error("syncOfflineDoc", { err });
    return false;
  }
}

async function answer(store: AppStore, { data, source }: MessageEvent<unknown>): Promise<void> {
  if (!window.orvApp.isMainWindow || !isMessageOfType<EditorSyncRequest>(data, EDITOR_SYNC)) return;
  const { appId, docId } = data;
  source?.postMessage({ type: EDITOR_SYNC, appId, docId, success: await merge(store, data) });
  if (!store.user) return;
  const indexing = getKbReferences(appId).onDocIdChanged(new OfflineDocs(store.user), docId);
  logFailure(indexing, "Failed to update the reference index");
}

/**
 * The sync worker has no editor, so the main window does that part of each sync, for the life of the page: it merges
 * the notes that the worker asks for, and afterwards sends the edits that closed tabs have left on this device, and the
 * messages to whom they mention.
 */
export function answerDocSync(store: AppStore): void {
  // Missing on pages that are not served securely.
  const channel = navigator.serviceWorker as ServiceWorkerContainer | undefined;
  channel?.addEventListener("message", (event) => void answer(store, event));

  let isUploading = false;
  const uploadLeftovers = async () => {
    if (isUploading || !store.user || !window.orvApp.isMainWindow) return;
    isUploading = true;
    try {
      await uploadEditsOfClosedNotes(store);
      await sendMentions(store);
    } finally {
      isUploading = false;
    }
  };
  let stopListening: (() => void) | undefined;
  reaction(
    () => store.user?.messageClient,
    (client) => {
      stopListening?.();
      stopListening = client?.on("syncEnd", ({ data }) => (data.err ? undefined : uploadLeftovers()));
    },
    { fireImmediately: true },
  );
}
