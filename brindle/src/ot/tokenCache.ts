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

function postMessage(message: object): void {
  workerChannel()?.controller?.postMessage({ type: MESSAGE_TYPE, ...message });
}

/** Gives nothing when no worker controls the page, or when it does not answer. */
function postMessageAndWaitForReply(message: object): Promise<WorkerReply | undefined> {
  const channel = workerChannel();
  if (!channel?.controller) return Promise.resolve(undefined);
  const id = (lastRequestId = Math.max(Date.now(), lastRequestId + 1));
  return new Promise((resolve) => {
    const finish = (reply?: WorkerReply) => {
      clearTimeout(timer);
      channel.removeEventListener("message", onMessage);
      resolve(reply);
    };
    const onMessage = ({ data }: MessageEvent<WorkerReply | null>) => {
      if (data?.type === MESSAGE_TYPE && data.id === id) finish(data);
    };
    const timer = setTimeout(finish, REPLY_TIMEOUT_MS);
    channel.addEventListener("message", onMessage);
    postMessage({ ...message, id });
  });
}

/** Lets the sync worker transfer the note's files, and other pages open it, without asking the server for a token. */
export function updateTokenCache(auth: EditorAuth): void {
  postMessage({ action: "set-token", auth });
}

export async function readFromTokenCache(appId: string, docId: string): Promise<EditorAuth | undefined> {
  return (await postMessageAndWaitForReply({ action: "get-token", appId, docId }))?.auth;
}
