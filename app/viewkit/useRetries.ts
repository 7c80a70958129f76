import { reaction } from "mobx";
import { useEffect, useEffectEvent, useRef } from "react";
import { useAppStore } from "../store/useAppStore.ts";

const FIRST_PAUSE_MS = 5000;

/**
 * Tries again what has failed: after a pause that grows each time, once the network is back, and when a sync says that
 * the server is.
 */
export function useRetries(error: Error | undefined, retry: () => void): void {
  const { sync } = useAppStore();
  const pauseMs = useRef(FIRST_PAUSE_MS);
  const tryAgain = useEffectEvent(retry);
  useEffect(
    () =>
      reaction(
        () => sync.lastSync,
        () => tryAgain(),
      ),
    [sync],
  );
  useEffect(() => {
    if (!error) return undefined;
    const timer = setTimeout(() => navigator.onLine && tryAgain(), pauseMs.current);
    pauseMs.current *= 2;
    const tryAtOnce = () => {
      // A network often needs a moment more than it says.
      pauseMs.current = FIRST_PAUSE_MS;
      tryAgain();
    };
    window.addEventListener("online", tryAtOnce);
    return () => {
      clearTimeout(timer);
      window.removeEventListener("online", tryAtOnce);
    };
  }, [error]);
}
