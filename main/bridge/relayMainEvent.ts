import type { MainEventMessage, MainEvents } from "./OrvApp.ts";

/** The main process's events, each with its name in the page. */
export const MAIN_EVENT_NAMES = {
  menuItemClicked: "menuItemClicked",
  shouldCheckAppLock: "shouldCheckAppLock",
  updateAvailable: "updateAvailable",
  fileChanged: "fileChanged",
  "renderer.fetch": "rendererFetch",
} as const satisfies Record<string, keyof MainEvents>;

export type MainEventName = keyof typeof MAIN_EVENT_NAMES;

/** Posts an event inside the page. Nothing is queued: a page that does not listen yet misses it. */
export function relayMainEvent(event: MainEventName, args: unknown[]): void {
  const message: MainEventMessage = { type: "MESSAGE_FROM_MAIN", event: MAIN_EVENT_NAMES[event], args };
  window.postMessage(message, location.origin);
}
