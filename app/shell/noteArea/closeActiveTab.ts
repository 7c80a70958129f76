import type { AppStore } from "../../store/AppStore.ts";
import { toastOnError } from "../../uikit/notices/toast.ts";

/** Closes the innermost thing: the second note beside the active one, else the tab, else the window. */
export function closeActiveTab({ tabs, isPage }: AppStore): void {
  const tab = tabs.activeTab;
  if (tab?.note && tab.extraData?.type === "noteExtra") tabs.updateOpenTabExtra(tab.note.docGuid);
  else if (tab && !isPage) toastOnError(tabs.closeTab(tab));
  else window.orvApp.windowManager.closeWindow();
}
