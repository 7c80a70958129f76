import { reaction, when } from "mobx";
import { Logger, mediaTypeOf } from "../../../base/index.ts";
import { getAllResources } from "../../../commons/index.ts";
import { isMessageOfType } from "../../../sdk/index.ts";
import { uploadEditsOfClosedNotes, uploadOfflineEdits } from "../../viewers/editor/uploadOfflineEdits.ts";
import { sendMentions } from "../../viewers/editor/mentions/unsentMentions.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { OfflineDocs } from "../../store/notes/OfflineDocs.ts";
import { getKbReferences } from "../../store/references/KbReferences.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import type { NoteKey } from "../../viewers/editor/noteUpdates.ts";

const EDITOR_SYNC = "orv-ds-editor-sync-doc";
/** How long ago a note may have been changed whose pictures are fetched with it. */
const PICTURES_MAX_AGE_MS = 30 * 86_400_000;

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

/**
 * The pictures of what the user has lately written on another device, for the worker to fetch before anybody looks at them
 * here. Not those of teams: these may be gigabytes.
 */
async function listPictures(store: AppStore, note: NoteKey): Promise<string[]> {
  if (note.kbGuid !== store.personalKbGuid) return [];
  const { dataModified } = await getNoteKbServices(store, note).docApi.getDoc(note.docGuid, "local");
  if (Date.now() - dataModified > PICTURES_MAX_AGE_MS) return [];
  const doc = await new OfflineDocs(store.requireUser()).read(note);
  const names = doc ? getAllResources(doc) : [];
  return names.filter((name) => /^[\w-]+\.\w+$/.test(name) && mediaTypeOf(name).startsWith("image/"));
}

async function merge(
  store: AppStore,
  { ksURL, appId, docId, upload, timeout }: EditorSyncRequest,
): Promise<{ success: boolean; pictures?: string[] }> {
  try {
    const note = { kbGuid: appId, docGuid: docId };
    // The worker may begin before this page has bound the user.
    await when(() => store.user !== null, { timeout });
    if (upload) return { success: await uploadOfflineEdits(store, ksURL, note, timeout) };
    const success = await new OfflineDocs(store.requireUser()).download(ksURL, note, timeout);
    return { success, pictures: success ? await listPictures(store, note) : [] };
  } catch (err) {
    Logger.error("syncOfflineDoc", { err });
    return { success: false };
  }
}

async function answer(store: AppStore, { data, source }: MessageEvent<unknown>): Promise<void> {
  if (!window.orvApp.isMainWindow || !isMessageOfType<EditorSyncRequest>(data, EDITOR_SYNC)) return;
  const { ksURL, appId, docId } = data;
  source?.postMessage({ type: EDITOR_SYNC, ksURL, appId, docId, ...(await merge(store, data)) });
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
