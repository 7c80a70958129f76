import type { AppStore } from "../store/AppStore.ts";
import { didUserLogout } from "../store/eventBus.ts";

/** Signs the user out and leaves for the login page, with or without a network. */
export async function signOut(store: AppStore): Promise<void> {
  await store.logout();
  store.clear();
  didUserLogout();
}
