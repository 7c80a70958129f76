import ButtonBase from "@mui/material/ButtonBase";
import { styled } from "@mui/material/styles";
import { useState } from "react";
import { useText } from "../../texts/useText.ts";
import { DragLayer, toggleWindowSize } from "../../uikit/window/DragLayer.tsx";
import type { WindowState } from "../../uikit/window/useWindowState.ts";
import { WindowHeader } from "../../uikit/window/WindowHeader.tsx";
import {
  CloseIcon,
  EnterFullScreenIcon,
  ExitFullScreenIcon,
  MaximizeIcon,
  MinimizeIcon,
  RestoreIcon,
} from "../../uikit/window/windowIcons.tsx";

const Row = styled("div")({ display: "flex", width: "100%" });

const SystemButton = styled(ButtonBase)(({ theme }) => ({
  minWidth: 48,
  minHeight: 24,
  color: theme.color.systemButton,
  "&:hover, &.Mui-focusVisible": {
    color: theme.color.systemButtonHover,
    backgroundColor: theme.backgroundColor.systemButtonHover,
  },
}));

const CloseButton = styled(SystemButton)({ "&:hover": { color: "white", backgroundColor: "#e82100" } });

interface WindowSystemButtonsProps {
  classes?: {
    systemButtonContainer?: string;
    systemButtonRoot?: string;
    closeButtonRoot?: string;
    titleHeader?: string;
  };
}

/** The title bar of a frameless window. Any other has buttons of its own, and so has each on macOS. */
export function WindowSystemButtons({ classes = {} }: WindowSystemButtonsProps) {
  const text = useText();
  const [{ fullScreen, maximized }, setState] = useState<WindowState>({ fullScreen: false, maximized: false });
  const { isDesktopApp, hasSystemFrame, platform, windowManager } = window.orvApp;
  if (!isDesktopApp || hasSystemFrame || platform.isMac)
    return <WindowHeader withDragLayer className={classes.titleHeader} />;

  const className = classes.systemButtonRoot;
  return (
    <WindowHeader className={classes.titleHeader} onWindowStateChanged={setState}>
      <Row className={classes.systemButtonContainer}>
        <DragLayer />
        <SystemButton
          className={className}
          aria-label={text("window.minimize")}
          onClick={() => windowManager.minimizeWindow()}
        >
          <MinimizeIcon />
        </SystemButton>
        <SystemButton
          className={className}
          aria-label={text(fullScreen ? "window.exitFullScreen" : "window.enterFullScreen")}
          onClick={() => windowManager.toggleFullScreen()}
        >
          {fullScreen ? <ExitFullScreenIcon /> : <EnterFullScreenIcon />}
        </SystemButton>
        <SystemButton
          className={className}
          aria-label={text(maximized ? "window.restore" : "window.maximize")}
          onClick={() => void toggleWindowSize()}
        >
          {maximized ? <RestoreIcon /> : <MaximizeIcon />}
        </SystemButton>
        <CloseButton
          className={classes.closeButtonRoot}
          aria-label={text("dialog.close")}
          onClick={() => window.orvApp.windowManager.closeWindow()}
        >
          <CloseIcon />
        </CloseButton>
      </Row>
    </WindowHeader>
  );
}
