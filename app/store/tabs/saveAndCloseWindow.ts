import { getAppStore } from "../useAppStore.ts";
import { queryNoteCloseable } from "./noteCommands.ts";

/** The views save first: the browser gives a closing page only a moment, and on a busy machine none. */
export async function saveAndCloseWindow(): Promise<void> {
  await Promise.allSettled(Array.from(getAppStore().noteViews.noteViewState.keys(), queryNoteCloseable));
  window.orvApp.windowManager.closeWindow();
}
