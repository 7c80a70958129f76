import { throttle } from "es-toolkit";
import { useEffect } from "react";
import { ACTIVITY_CHANNEL, ACTIVITY_EVENTS } from "../../../base/index.ts";
import { handleCheckAppLock } from "../../store/eventBus.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { appLock } from "./AppLock.ts";

const REPORT_INTERVAL_MS = 1000;
const CHECK_INTERVAL_MS = 5000;

/**
 * Asks for the app-lock check when nobody has used mouse or keyboard for the user's idle time, in whichever window.
 * Every window keeps the time, since any of them may be the last. To be called in an `observer`.
 */
export function useAppLockIdleTimer(): void {
  const { open, checkOperation, timer: minutes } = useAppStore().display.appLockData;
  const active = open && checkOperation && !appLock.isLocked;

  useEffect(() => {
    if (!active) return undefined;
    const channel = new BroadcastChannel(ACTIVITY_CHANNEL);
    const report = throttle(() => channel.postMessage(null), REPORT_INTERVAL_MS, { edges: ["leading"] });
    let lastUse = Date.now();
    // By the clock: a timer stands still while the machine sleeps.
    const check = () => {
      if (Date.now() - lastUse < minutes * 60_000) return false;
      lastUse = Date.now();
      handleCheckAppLock();
      return true;
    };
    const noteUse = () => {
      if (check()) return;
      lastUse = Date.now();
      report();
    };
    const timer = setInterval(check, CHECK_INTERVAL_MS);
    channel.addEventListener("message", () => void (lastUse = Date.now()));
    for (const type of ACTIVITY_EVENTS) window.addEventListener(type, noteUse, { capture: true, passive: true });
    return () => {
      for (const type of ACTIVITY_EVENTS) window.removeEventListener(type, noteUse, { capture: true });
      clearInterval(timer);
      channel.close();
    };
  }, [active, minutes]);
}
