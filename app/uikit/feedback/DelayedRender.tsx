import { type ReactNode, useEffect, useState } from "react";

/** Holds back content that is only worth showing when a wait lasts longer than `timeout` ms. */
export function DelayedRender({ timeout, children }: { timeout: number; children: ReactNode }) {
  const [shown, setShown] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setShown(true), timeout);
    return () => clearTimeout(timer);
  }, [timeout]);
  return shown ? children : null;
}
