// A closing page can finish no write to the database. It leaves the title here, and the next start stores it.
import type { AppStore } from "../../store/AppStore.ts";
import { KEY_UNWRITTEN_TITLES, LocalStore } from "../../store/localStore.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import type { NoteKey } from "./noteUpdates.ts";

export function leaveUnwrittenTitle({ kbGuid, docGuid }: NoteKey, title: string): void {
  LocalStore.set(KEY_UNWRITTEN_TITLES, [...(LocalStore.get(KEY_UNWRITTEN_TITLES) ?? []), { kbGuid, docGuid, title }]);
}

/** Those of other users' knowledge bases stay. */
export function storeUnwrittenTitles(store: AppStore): void {
  const all = LocalStore.get(KEY_UNWRITTEN_TITLES) ?? [];
  const own = all.filter(({ kbGuid }) => store.kbs?.getKb(kbGuid));
  if (own.length === 0) return;
  LocalStore.set(
    KEY_UNWRITTEN_TITLES,
    all.filter((entry) => !own.includes(entry)),
  );
  for (const { kbGuid, docGuid, title } of own) {
    const { docApi } = getNoteKbServices(store, { kbGuid });
    logFailure(docApi.updateDocInfo(docGuid, { title }), "Failed to store the note's title");
  }
}
