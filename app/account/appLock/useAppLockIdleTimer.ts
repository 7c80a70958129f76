import { throttle } from "es-toolkit";
import { useEffect } from "react";
import { ACTIVITY_CHANNEL } from "../../../base/index.ts";
import { handleCheckAppLock } from "../../store/eventBus.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { appLock } from "./AppLock.ts";

const REPORT_INTERVAL_MS = 1000;

/**
 * Asks for the app-lock check when the mouse has rested for the user's idle time. Every window calls it, in an
 * `observer`: the main one keeps the time, and the others tell it of their mouse.
 */
export function useAppLockIdleTimer(): void {
  const { open, checkOperation, timer: minutes } = useAppStore().display.appLockData;
  const { isDesktopApp, isMainWindow } = window.orvApp;
  const keepsTime = isMainWindow || !isDesktopApp;
  // Another window has the settings of the moment at which it was opened, so it reports whatever they say.
  const active = !appLock.isLocked && (!keepsTime || (open && checkOperation));

  useEffect(() => {
    if (!active) return undefined;
    const channel = new BroadcastChannel(ACTIVITY_CHANNEL);
    let timer: number | undefined;
    const restart = () => {
      clearTimeout(timer);
      timer = window.setTimeout(handleCheckAppLock, minutes * 60_000);
    };
    const report = throttle(() => channel.postMessage(null), REPORT_INTERVAL_MS, { edges: ["leading"] });
    const onMouseMove = keepsTime ? restart : report;
    if (keepsTime) {
      channel.addEventListener("message", restart);
      restart();
    }
    window.addEventListener("mousemove", onMouseMove, true);
    return () => {
      window.removeEventListener("mousemove", onMouseMove, true);
      clearTimeout(timer);
      channel.close();
    };
  }, [active, keepsTime, minutes]);
}
