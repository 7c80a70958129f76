import type { Disposer } from "./Owner.ts";

// How the windows tell each other of the lock screen. Not all of them run the same script.

/** In the local storage while the windows are behind the lock screen. */
export const KEY_APP_LOCKED = "orv_app_locked";
/** The broadcast channel on which a window reports that somebody uses it. */
export const ACTIVITY_CHANNEL = "orv-mouse-moved";
export const ACTIVITY_EVENTS = ["pointermove", "wheel", "keydown"] as const;

const REPORT_INTERVAL_MS = 1000;

/** For pages and frames that don't keep the lock's time themselves: tells those that do that somebody is here. */
export function reportActivity(): Disposer {
  const channel = new BroadcastChannel(ACTIVITY_CHANNEL);
  let reportedMs = 0;
  const report = () => {
    if (Date.now() - reportedMs < REPORT_INTERVAL_MS) return;
    reportedMs = Date.now();
    channel.postMessage(null);
  };
  for (const type of ACTIVITY_EVENTS) addEventListener(type, report, { capture: true, passive: true });
  return () => {
    for (const type of ACTIVITY_EVENTS) removeEventListener(type, report, { capture: true });
    channel.close();
  };
}
