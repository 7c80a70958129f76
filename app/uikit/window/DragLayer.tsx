import { styled } from "@mui/material/styles";

const Region = styled("div")({ flex: 1, alignSelf: "stretch", WebkitAppRegion: "drag" });

/** Maximises or restores the window; in full screen it only leaves full screen. */
export async function toggleWindowSize(): Promise<void> {
  const { isDesktopApp, windowManager } = window.orvApp;
  if (!isDesktopApp) return;
  if (await windowManager.isFullScreen()) windowManager.toggleFullScreen();
  else windowManager.toggleMaximize();
}

/** The free space of a title row, by which the user moves the window. */
export function DragLayer({ className }: { className?: string }) {
  return <Region className={className} onDoubleClick={() => void toggleWindowSize()} />;
}
