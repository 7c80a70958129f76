import { reaction } from "mobx";
import { useCallback, useEffect, useState } from "react";
import { NoteTocPanel } from "../../editorext/contents/NoteTocPanel.tsx";
import { StylePalette } from "../../editorext/palette/StylePalette.tsx";
import {
  addOpenShareModelListener,
  addToolbarCommandListener,
  type ModalType,
} from "../../editorext/toolbarKit/toolbarBuses.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import type { SharePageContent } from "../../editorext/toolbarKit/SharePageContent.ts";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import { NoteToolPanels } from "./NoteToolPanels.tsx";

export type PanelType = ModalType | "share" | "info" | "attachments" | "comments";

/** The popover that a note's toolbar has open. There is one at most, and none once its tab is left or its mode changes. */
export function useToolbarPanels(anchorEl: HTMLElement | null) {
  const { tabs, noteViews } = useAppStore();
  const { docGuid } = useCurrentNote();
  const [openPanel, setOpenPanel] = useState<PanelType>();
  const [sharePage, setSharePage] = useState<SharePageContent>();
  const close = useCallback(() => setOpenPanel(undefined), []);
  const togglePanel = useCallback((type: PanelType) => {
    setSharePage(undefined);
    setOpenPanel((open) => (open === type ? undefined : type));
  }, []);

  useEffect(
    () => addToolbarCommandListener((_name, { note, modalType }) => note.docGuid === docGuid && togglePanel(modalType)),
    [docGuid, togglePanel],
  );
  useEffect(
    () =>
      addOpenShareModelListener((askedGuid, page) => {
        if (askedGuid !== docGuid) return;
        setSharePage(page);
        setOpenPanel("share");
      }),
    [docGuid],
  );
  useEffect(() => reaction(() => tabs.activeKey, close), [tabs, close]);
  useEffect(
    () =>
      reaction(
        () => noteViews.getNoteViewState(docGuid)?.operationMode,
        (_mode, before) => before && close(),
      ),
    [noteViews, docGuid, close],
  );

  const frame = { anchorEl, onClose: close };
  const panel = (
    <>
      {openPanel === "style" && <StylePalette {...frame} />}
      {openPanel === "toc" && <NoteTocPanel {...frame} />}
      <NoteToolPanels {...frame} openPanel={openPanel} sharePage={sharePage} />
    </>
  );
  return { openPanel, togglePanel, panel };
}
