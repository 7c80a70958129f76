import { observer } from "mobx-react-lite";
import { type ComponentType, useState } from "react";
import { AboutHost } from "../../account/about/AboutHost.tsx";
import { UpdateNotify } from "../../account/about/UpdateNotify.tsx";
import { AppLockScreen } from "../../account/appLock/AppLockScreen.tsx";
import { DrawIoDialog } from "../../editorext/drawio/DrawIoDialog.tsx";
import { FileDialogs } from "../../editorext/files/FileDialogs.tsx";
import { MessageProvider } from "../../texts/MessageProvider.tsx";
import { takeBackInNote } from "../../store/tabs/noteCommands.ts";
import { getAppStore } from "../../store/useAppStore.ts";
import { DialogProvider } from "../../uikit/dialogs/DialogProvider.tsx";
import { SnackbarHost } from "../../uikit/notices/SnackbarHost.tsx";
import { AppThemeProvider } from "./AppThemeProvider.tsx";
import { useHotkey } from "../../uikit/window/useHotkey.ts";
import { MainLayout } from "../layout/MainLayout.tsx";
import { useKeptFocus } from "../layout/useKeptFocus.ts";
import { LoginPage } from "../login/LoginPage.tsx";
import { SecureLoginPage } from "../login/SecureLoginPage.tsx";
import { closeActiveTab } from "../noteArea/closeActiveTab.ts";
import { NoteWindowPage } from "../noteArea/NoteWindowPage.tsx";
import { CommandPalette } from "../palette/CommandPalette.tsx";
import { currentRoute, type Route } from "../../store/route.ts";
import { StartPage } from "./StartPage.tsx";
import { lazyComponent } from "../../uikit/lazyComponent.ts";

const ViewNoteWindow = lazyComponent(
  async () => (await import("../../tools/exports/ViewNoteWindow.tsx")).ViewNoteWindow,
);

const screens: Partial<Record<Route, ComponentType>> = {
  "/": StartPage,
  "/login": LoginPage,
  "/secureLogin": SecureLoginPage,
  "/note": NoteWindowPage,
  "/view": ViewNoteWindow,
  "/app": MainLayout,
};

const CurrentScreen = observer(function CurrentScreen() {
  const route = currentRoute();
  useKeptFocus(route);
  const Screen = screens[route] ?? MainLayout;
  return <Screen />;
});

const outsideText = {
  preventDefault: true,
  except: (target: HTMLElement) => target.isContentEditable || target.matches("input, textarea"),
};

/** Who has pressed something beside a note can still undo there. */
function takeBack(direction: "undo" | "redo"): void {
  const note = getAppStore().tabs.activeNote;
  if (note) void takeBackInNote(note.docGuid, direction);
}

function readThemeName(): string | undefined {
  const name = window.orvApp.settings.get("theme");
  return typeof name === "string" ? name : undefined;
}

/** What every window has around its screen: language, theme, dialogs and notices. */
export function AppRoot() {
  const [themeName] = useState(readThemeName);
  // The browser would select all that the window shows, and go back to a field to take back what was typed there.
  useHotkey("mod+a", () => {}, outsideText);
  useHotkey("mod+z", () => takeBack("undo"), outsideText);
  useHotkey("mod+y", () => takeBack("redo"), outsideText);
  useHotkey("mod+shift+z", () => takeBack("redo"), outsideText);
  useHotkey("mod+w", () => closeActiveTab(getAppStore()), { preventDefault: true });

  return (
    <MessageProvider>
      <AppThemeProvider themeName={themeName}>
        <DialogProvider>
          <CurrentScreen />
          <DrawIoDialog />
          <SnackbarHost />
          <CommandPalette />
          <FileDialogs />
          <AboutHost />
          <UpdateNotify />
          <AppLockScreen />
        </DialogProvider>
      </AppThemeProvider>
    </MessageProvider>
  );
}
