import { AppStore } from "./AppStore.ts";

let store: AppStore | undefined;

/** The page's one store, made on first use. For code outside components. */
export function getAppStore(): AppStore {
  store ??= new AppStore();
  return store;
}

/** The page's one store. A component that reads its members must be an `observer`. */
export function useAppStore(): AppStore {
  return getAppStore();
}
