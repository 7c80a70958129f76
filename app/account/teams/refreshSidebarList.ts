import type { AppStore } from "../../store/AppStore.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";

async function readLists(store: AppStore): Promise<void> {
  const user = store.requireUser();
  await user.bizApi.getBizs(true);
  await user.kbApi.getKbs(true);
  await store.refreshKbList();
  user.sync();
}

/** Call after a change of a team or a group: every list of them follows the store's, without waiting for a sync. */
export function refreshSidebarList(store: AppStore): void {
  logFailure(readLists(store), "Failed to read the teams and groups");
}
