import { useEffect } from "react";
import type { UserServices } from "../../../sdk/index.ts";
import { useAppStore } from "../../store/useAppStore.ts";

/**
 * The signed-in user, whose profile is read anew when the page is shown and when its window gets the focus back: an
 * address is verified outside the application. Call it in an `observer`.
 */
export function useFreshUser(): UserServices | null {
  const store = useAppStore();
  const { user } = store;
  useEffect(() => {
    const refresh = () => {
      user?.userApi.renewAccount().then(store.reloadAccount, () => {
        // Without a network the stored profile is shown.
      });
    };
    refresh();
    window.addEventListener("focus", refresh);
    return () => window.removeEventListener("focus", refresh);
  }, [store, user]);
  return user;
}
