import { useState } from "react";
import { useAppStore } from "../../store/useAppStore.ts";

/** The user as they were when the note opened: an account that a sync renews must not end the editor under their hands. */
export function useEditorAuthor() {
  const store = useAppStore();
  const [author] = useState(() => {
    const { account, userApi } = store.requireUser();
    const displayName = account.displayName || account.userId;
    return { userId: account.userGuid, displayName, avatarUrl: userApi.getUserAvatar(account.userGuid) };
  });
  return author;
}
