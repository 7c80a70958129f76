import type { Disposer } from "../../../base/index.ts";
import { addMainProcessEventListener } from "../../store/eventBus.ts";
import { downloadObjectToArrayBuffer } from "../../uikit/imageViewer/download.ts";

async function answer(address: string, replyChannel: string): Promise<void> {
  const { windowManager } = window.orvApp;
  // Without the worker the request would reach the page server, which would hand it back to this page for ever.
  const result = navigator.serviceWorker.controller && (await downloadObjectToArrayBuffer(address));
  if (result) windowManager.sendToMain(replyChannel, undefined, result);
  else windowManager.sendToMain(replyChannel, new Error(`failed to download ${address}`));
}

/** Fetches for the main process what only a page can get: the note pages that the sync worker serves. */
export function answerRendererFetch(): Disposer {
  return addMainProcessEventListener("rendererFetch", (address, replyChannel) => void answer(address, replyChannel));
}
