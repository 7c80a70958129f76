import { reaction } from "mobx";
import { isMessageOfType } from "../../../sdk/index.ts";
import type { AppStore } from "../AppStore.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { OfflineDocs } from "../notes/OfflineDocs.ts";
import { getKbReferences, whenIdle } from "./KbReferences.ts";

const NORMAL_SYNC = "orv-ds-normal-sync-doc";
const DELETE = "orv-ds-delete-doc";

interface DocNotice<Type extends string> {
  type: Type;
  appId: string;
  docId: string;
  title: string;
  version: number;
}

async function handleNotice(data: unknown): Promise<void> {
  if (isMessageOfType<DocNotice<typeof NORMAL_SYNC>>(data, NORMAL_SYNC)) {
    await getKbReferences(data.appId).onNormalDocChanged(data.docId, data.title, data.version);
  } else if (isMessageOfType<DocNotice<typeof DELETE>>(data, DELETE)) {
    await getKbReferences(data.appId).onDeleteDoc(data.docId);
  }
}

/** Has the index of each knowledge base built when that becomes current, and passes the sync worker's notices on. */
export function followReferences(store: AppStore): void {
  reaction(
    () => (store.initializingKb ? null : store.kb),
    (kb) => {
      if (!kb || !store.user) return;
      const docs = new OfflineDocs(store.user);
      const index = () => getKbReferences(kb.kb.kbGuid).reIndexAllDocs(docs, kb);
      // The first screen does not need it.
      logFailure(whenIdle().then(index), "reIndexAllDocs");
    },
  );
  // Missing on pages that are not served securely.
  const channel = navigator.serviceWorker as ServiceWorkerContainer | undefined;
  channel?.addEventListener("message", ({ data }: MessageEvent<unknown>) => {
    if (window.orvApp.isMainWindow) logFailure(handleNotice(data), "Failed to update the reference index");
  });
}
