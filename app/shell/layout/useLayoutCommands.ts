import { useEffect } from "react";
import type { AppStore, PaneCount } from "../../store/AppStore.ts";
import { addMainProcessEventListener } from "../../store/eventBus.ts";
import { showFindDialog } from "../../store/tabs/noteCommands.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { useHotkey } from "../../uikit/window/useHotkey.ts";
import { focusToPane } from "./focusToPane.ts";

const menuPaneCounts: Record<string, PaneCount> = {
  "menu.viewEditorOnly": 1,
  "menu.viewEditorAndNotes": 2,
  "menu.viewAll": 3,
};

/** Everywhere, the note and its title included, except in a form's field. */
const outsideFields = {
  except: (target: HTMLElement) => target.matches("input, textarea:not(.note-title), select"),
};

function usePaneHotkey(count: PaneCount): void {
  const store = useAppStore();
  useHotkey(
    `${window.orvApp.platform.isMac ? "ctrl" : "ctrl+alt"}+${count}`,
    (event) => {
      // Also when inactive: the menu has the same accelerator and would toggle the layout.
      event.preventDefault();
      event.stopPropagation();
      if (store.canToggleFullScreenByHotKeys) store.setPaneCount(count);
    },
    outsideFields,
  );
}

async function escapeOneStep(store: AppStore): Promise<void> {
  const { windowManager } = window.orvApp;
  if (await windowManager.isFullScreen()) windowManager.toggleFullScreen();
  else if (store.paneCount === 1) store.setPaneCount(3);
  // With no note open, the window would be empty.
  else if (store.tabs.openedTabs.length > 0) store.setPaneCount(1);
}

/** The hotkeys and the menu's view commands that show, hide and focus the panes. */
export function useLayoutCommands(): void {
  const store = useAppStore();
  usePaneHotkey(1);
  usePaneHotkey(2);
  usePaneHotkey(3);
  useHotkey("mod+shift+1", () => focusToPane(1), outsideFields);
  useHotkey("mod+shift+2", () => focusToPane(2), outsideFields);
  useHotkey("mod+shift+3", () => focusToPane(3), outsideFields);
  useHotkey(
    "mod+f",
    (event) => {
      const note = store.tabs.activeNote;
      // An editor that has the focus has opened the dialog itself.
      if (!note || event.defaultPrevented) return;
      event.preventDefault();
      void showFindDialog(note.docGuid);
    },
    outsideFields,
  );
  useHotkey(
    "escape",
    (event) => {
      // An Escape that closed a popup or a composition has done its job.
      if (store.canToggleFullScreenByHotKeys && !event.defaultPrevented && !event.isComposing)
        void escapeOneStep(store);
    },
    outsideFields,
  );

  useEffect(
    () =>
      addMainProcessEventListener("menuItemClicked", (id) => {
        const count = menuPaneCounts[id];
        if (count) store.setPaneCount(count);
      }),
    [store],
  );
}
