import { Copy, Maximize2, Minimize2, Minus, Square, X } from "lucide-react";
import { useEffect, useState } from "react";
import type { OrvApp } from "../../main/bridge/index.ts";
import { localize } from "../ImageEditorLabels.ts";

/** The strip by which the frameless window is dragged, and its buttons. On macOS it has the system's own. */
export function TitleBar({ onClose }: { onClose?: () => void }) {
  const { windowManager, hasSystemFrame, platform }: OrvApp = window.orvApp;
  const [{ isFullScreen, isMaximized }, setState] = useState({ isFullScreen: false, isMaximized: false });

  useEffect(() => {
    const read = async () => {
      const [full, maximized] = await Promise.all([windowManager.isFullScreen(), windowManager.isMaximized()]);
      setState({ isFullScreen: full, isMaximized: full || maximized });
    };
    const onResize = () => void read();
    onResize();
    window.addEventListener("resize", onResize);
    return () => window.removeEventListener("resize", onResize);
  }, [windowManager]);

  if (hasSystemFrame) return null;
  const toggleSize = () => (isFullScreen ? windowManager.toggleFullScreen() : windowManager.toggleMaximize());
  const button = (label: string, Icon: typeof X, onClick: () => void) => (
    <button type="button" aria-label={localize(label)} onClick={onClick}>
      <Icon />
    </button>
  );

  return (
    <header className="title-bar">
      <div onDoubleClick={toggleSize} />
      {!platform.isMac && (
        <>
          {button("Minimize", Minus, () => windowManager.minimizeWindow())}
          {button(isFullScreen ? "ExitFullScreen" : "EnterFullScreen", isFullScreen ? Minimize2 : Maximize2, () =>
            windowManager.toggleFullScreen(),
          )}
          {button(isMaximized ? "Restore" : "Maximize", isMaximized ? Copy : Square, toggleSize)}
          {onClose && button("Close", X, onClose)}
        </>
      )}
    </header>
  );
}
