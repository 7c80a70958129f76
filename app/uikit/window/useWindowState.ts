import { useEffect, useState } from "react";

export interface WindowState {
  fullScreen: boolean;
  /** Also true in full screen. */
  maximized: boolean;
}

/** The window's state, read again after each resize. The record keeps its identity until the state changes. */
export function useWindowState(enabled: boolean): WindowState | null {
  const [state, setState] = useState<WindowState | null>(null);

  useEffect(() => {
    if (!enabled) return undefined;
    const { windowManager } = window.orvApp;
    const read = async () => {
      const [fullScreen, isMaximized] = await Promise.all([windowManager.isFullScreen(), windowManager.isMaximized()]);
      const maximized = fullScreen || isMaximized;
      setState((last) =>
        last?.fullScreen === fullScreen && last.maximized === maximized ? last : { fullScreen, maximized },
      );
    };
    let timer: number | undefined;
    const readSoon = () => {
      clearTimeout(timer);
      timer = window.setTimeout(() => void read());
    };
    readSoon();
    window.addEventListener("resize", readSoon);
    return () => {
      clearTimeout(timer);
      window.removeEventListener("resize", readSoon);
    };
  }, [enabled]);

  return state;
}
