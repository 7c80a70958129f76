import ButtonBase from "@mui/material/ButtonBase";
import { styled } from "@mui/material/styles";
import type { MouseEvent } from "react";
import { useText } from "../../texts/useText.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { classNames } from "../../uikit/classNames.ts";
import { AppLogo } from "../../uikit/icons/appIcons.tsx";
import { DragLayer } from "../../uikit/window/DragLayer.tsx";
import { WindowHeader } from "../../uikit/window/WindowHeader.tsx";

const Header = styled(WindowHeader)(() => (window.orvApp.isDesktopApp ? { height: 32 } : {}));

const MenuButton = styled(ButtonBase)(({ theme }) => ({
  gap: 8,
  padding: "0 12px",
  font: "inherit",
  fontSize: 13,
  letterSpacing: 1,
  "& svg": { fontSize: 20 },
  "&.Mui-focusVisible": { outline: `2px solid ${theme.borderColor.active}`, outlineOffset: -2 },
}));

function showSystemMenu({ currentTarget: button }: MouseEvent<HTMLElement>): void {
  const shown = window.orvApp.windowManager.showSystemMenu(
    button.offsetLeft + 8,
    button.offsetTop + button.offsetHeight,
  );
  logFailure(shown, "Failed to show the system menu");
}

/** The window's top left corner. Where the window has no menu bar, the product's name opens the menu. */
export function LeftPaneHeader({ className, nameClassName }: { className?: string; nameClassName?: string }) {
  const text = useText();
  const { isDesktopApp, platform } = window.orvApp;
  return (
    <Header className={classNames("orvella-left-pane-header", className)}>
      {isDesktopApp && !platform.isMac && (
        <MenuButton
          disableRipple
          aria-haspopup="menu"
          onClick={showSystemMenu}
          onDoubleClick={() => window.orvApp.windowManager.closeWindow()}
        >
          <AppLogo className="orvella-left-pane-header-logo" />
          <span className={nameClassName}>{text("app.name")}</span>
        </MenuButton>
      )}
      <DragLayer />
    </Header>
  );
}
