import { getAppStore } from "../useAppStore.ts";
import { queryNoteCloseable } from "./noteCommands.ts";
import { isUploadingFiles } from "./runningUploads.ts";

/** A view that fails to store its changes leaves them behind when the page goes. */
export async function saveOpenNotes(): Promise<void> {
  await Promise.allSettled(Array.from(getAppStore().noteViews.noteViewState.keys(), queryNoteCloseable));
}

/** The views save first: a browser gives a closing page only a moment, and on a busy machine none. */
export async function saveAndCloseWindow(): Promise<void> {
  await saveOpenNotes();
  const { isMainWindow, windowManager } = window.orvApp;
  // The main window only hides, except in full screen. A view that uploads has told the user.
  if (isUploadingFiles() && (!isMainWindow || (await windowManager.isFullScreen()))) return;
  windowManager.closeWindow();
}
