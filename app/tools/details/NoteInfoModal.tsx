import { History, LayoutTemplate, Trash2 } from "lucide-react";
import { useState } from "react";
import { flushSync } from "react-dom";
import { PanelEntry, PanelTitle } from "../../editorext/toolbarKit/panelParts.tsx";
import { type PanelProps, ToolbarPanel } from "../../editorext/toolbarKit/ToolbarPanel.tsx";
import { ensureEditsUploaded } from "../../viewers/editor/uploadOfflineEdits.ts";
import { deleteNotes } from "../../viewkit/listCommands.ts";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import { useNoteViewer } from "../../viewkit/NoteViewerHandle.ts";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { toast } from "../../uikit/notices/toast.ts";
import { useConfirmedRequest, useRequest } from "../../uikit/notices/useRequest.ts";
import { NoteFacts } from "./NoteFacts.tsx";
import { NotePlaces } from "./NotePlaces.tsx";
import { lazyComponent } from "../../uikit/lazyComponent.ts";

const NormalNoteVersionDialog = lazyComponent(
  async () => (await import("../history/NormalNoteVersionDialog.tsx")).NormalNoteVersionDialog,
);

/** The panel with the details of the page's note, and what can be done with the note as a whole. */
export function NoteInfoModal(panel: PanelProps) {
  const store = useAppStore();
  const text = useText();
  const note = useCurrentNote();
  const ask = useConfirmedRequest();
  const { run } = useRequest();
  const viewer = useNoteViewer();
  const [showsVersions, setShowsVersions] = useState(false);
  const { kbGuid, docGuid, title } = note;
  const makesTemplate = !window.orvApp.isMobile && kbGuid === store.personalKbGuid && note.isCollaboration;

  const close = () => panel.onClose?.();
  const showHistory = () => {
    if (!note.isCollaboration) return setShowsVersions(true);
    // The panel gives the focus back as it goes, which must happen before the history takes it.
    flushSync(close);
    viewer?.showVersionsDialog();
  };
  const saveAsTemplate = async () => {
    await ensureEditsUploaded(store, note);
    const draft = { docGuid, kbGuid, title, isTeam: false, bizGuid: null };
    await store.requireUser().templateApi.addCustomizedTemplate(draft);
    void toast.success(text("success.saveAsTemplate"));
    store.templates.refresh();
  };
  const askToDelete = () =>
    ask(
      {
        titleId: "noteList.deleteConfirmTitle",
        confirmationId: "noteList.deleteConfirmDelete",
        dangerousConfirm: true,
      },
      () => deleteNotes(store, [note]),
      "error.failedToDeleteNote",
    );

  return (
    <ToolbarPanel {...panel} takesFocus width={320} label={text("note.noteInfo")}>
      <PanelTitle>{text("note.noteInfo")}</PanelTitle>
      <NoteFacts />
      <NotePlaces />
      <PanelTitle style={{ marginTop: 8 }}>{text("note.handle")}</PanelTitle>
      <PanelEntry onClick={showHistory}>
        <History />
        {text("note.checkHistory")}
      </PanelEntry>
      {makesTemplate && (
        <PanelEntry onClick={() => run(saveAsTemplate, "error.saveAsTemplate")}>
          <LayoutTemplate />
          {text("note.saveAsTemplate")}
        </PanelEntry>
      )}
      <PanelEntry className="dangerous" onClick={askToDelete}>
        <Trash2 />
        {text("note.removeNote")}
      </PanelEntry>
      {showsVersions && <NormalNoteVersionDialog onClose={close} />}
    </ToolbarPanel>
  );
}
