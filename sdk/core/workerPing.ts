/** From a page to the worker. It keeps the browser from stopping the worker, and brings what only a page can know. */
export interface WorkerPing {
  type: typeof WORKER_PING;
  /** Not extractable, and held in memory only. */
  credentialKey?: CryptoKey;
  deviceId?: string;
}

export const WORKER_PING = "orv-ping";

/** The `type` of the message with which a worker that has just woken up asks the pages for a ping. */
export const PING_REQUEST = "orv-ping-request";

/** Whether a posted value is a message of that `type`. Only our own pages and worker can post, so its form is known. */
export function isMessageOfType<Message extends { type: string }>(
  posted: unknown,
  type: Message["type"],
): posted is Message {
  return typeof posted === "object" && posted !== null && "type" in posted && posted.type === type;
}
