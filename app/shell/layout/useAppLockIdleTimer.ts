import { useEffect, useRef } from "react";
import { handleCheckAppLock } from "../../store/eventBus.ts";
import { useAppStore } from "../../store/useAppStore.ts";

/** Asks for the app-lock check when the mouse has rested for the user's idle time. Returns the mouse-move handler. */
export function useAppLockIdleTimer(): () => void {
  const { display } = useAppStore();
  const timer = useRef<number>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  return () => {
    clearTimeout(timer.current);
    const { open, checkOperation, timer: minutes } = display.appLockData;
    if (open && checkOperation) timer.current = window.setTimeout(handleCheckAppLock, minutes * 60_000);
  };
}
