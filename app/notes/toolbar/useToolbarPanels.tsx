import { reaction } from "mobx";
import { useCallback, useEffect, useState } from "react";
import { NoteTocPanel } from "../../editorext/contents/NoteTocPanel.tsx";
import { StylePalette } from "../../editorext/palette/StylePalette.tsx";
import { addToolbarCommandListener, type ModalType } from "../../editorext/toolbarKit/toolbarBuses.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { useCurrentNote } from "../NoteContext.ts";

/** The popover that a note's toolbar has open. There is one at most, and none once its tab is left or its mode changes. */
export function useToolbarPanels(anchorEl: HTMLElement | null) {
  const { tabs, noteViews } = useAppStore();
  const { docGuid } = useCurrentNote();
  const [openPanel, setOpenPanel] = useState<ModalType>();
  const close = useCallback(() => setOpenPanel(undefined), []);
  const togglePanel = useCallback((type: ModalType) => setOpenPanel((open) => (open === type ? undefined : type)), []);

  useEffect(
    () => addToolbarCommandListener((_name, { note, modalType }) => note.docGuid === docGuid && togglePanel(modalType)),
    [docGuid, togglePanel],
  );
  useEffect(() => reaction(() => tabs.activeKey, close), [tabs, close]);
  useEffect(
    () => reaction(() => noteViews.getNoteViewState(docGuid)?.operationMode, close),
    [noteViews, docGuid, close],
  );

  const Panel = openPanel === "style" ? StylePalette : NoteTocPanel;
  return { openPanel, togglePanel, panel: openPanel && <Panel anchorEl={anchorEl} onClose={close} /> };
}
