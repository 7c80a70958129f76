import type { EditorAuth } from "../interface/EditorAuth.ts";

const MESSAGE_TYPE = "orv-editor-ot-msg";
/** The worker stays silent when it cannot get a token, or when it is stopped meanwhile. */
const REPLY_TIMEOUT_MS = 5000;

interface WorkerReply {
  type?: string;
  id?: number;
  auth?: EditorAuth;
}

let lastRequestId = 0;

/** Missing on pages that are not served securely. */
function workerChannel(): ServiceWorkerContainer | undefined {
  return (globalThis.navigator as Navigator | undefined)?.serviceWorker;
}

/** Lets the sync worker transfer the note's files, and other pages open it, without asking the server for a token. */
export function updateTokenCache(auth: EditorAuth): void {
  workerChannel()?.controller?.postMessage({ type: MESSAGE_TYPE, action: "set-token", auth });
}

/** Gives nothing when no worker controls the page, or when it has no record or does not answer. */
export function readFromTokenCache(appId: string, docId: string): Promise<EditorAuth | undefined> {
  const channel = workerChannel();
  const worker = channel?.controller;
  if (!channel || !worker) return Promise.resolve(undefined);
  const id = (lastRequestId = Math.max(Date.now(), lastRequestId + 1));
  return new Promise((resolve) => {
    const finish = (auth?: EditorAuth) => {
      clearTimeout(timer);
      channel.removeEventListener("message", onMessage);
      resolve(auth);
    };
    const onMessage = ({ data }: MessageEvent<WorkerReply | null>) => {
      if (data?.type === MESSAGE_TYPE && data.id === id) finish(data.auth);
    };
    const timer = setTimeout(finish, REPLY_TIMEOUT_MS);
    channel.addEventListener("message", onMessage);
    worker.postMessage({ type: MESSAGE_TYPE, action: "get-token", appId, docId, id });
  });
}
