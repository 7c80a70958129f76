import { styled } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import { Check, Pencil } from "lucide-react";
import { type KeyboardEvent, useEffect, useMemo, useState } from "react";
import { commandKeyOf } from "../../../base/index.ts";
import type { EditorOptions } from "../../../brindle/index.ts";
import type { DocEntity } from "../../../sdk/index.ts";
import { formatText } from "../../texts/intl.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { BackButton } from "../../viewers/templates/BackButton.tsx";
import { StarButton } from "../../viewers/templates/StarButton.tsx";
import { DELETE_QUESTION, deleteTemplate, starTemplate } from "../../viewers/templates/templateActions.ts";
import { TemplateMenu } from "../../viewers/templates/TemplateMenu.tsx";
import type { ConfirmOptions } from "../../uikit/dialogs/ConfirmDialog.tsx";
import { type ImagesViewerControl, useImagesViewer } from "../../uikit/imageViewer/useImagesViewer.ts";
import { useConfirmedRequest, useRequest } from "../../uikit/notices/useRequest.ts";
import { createCollabOptions } from "../../viewers/editor/createCollabOptions.ts";
import { EditorPane } from "../../viewers/editor/EditorPane.tsx";
import type { NoteViewProps } from "../../viewkit/NoteViewProps.ts";
import { ToolbarButton } from "../toolbar/ToolbarButton.tsx";
import { LoadErrorPanel } from "../../viewers/LoadErrorPanel.tsx";
import { TemplateView } from "./TemplateView.ts";

const QUIT_QUESTION: ConfirmOptions = {
  titleId: "dialog.confirm",
  contentId: "confirm.quit.template.content",
  confirmationId: "confirm.quit.template.ok",
  dangerousConfirm: true,
};

const Root = styled("div")(({ theme }) => ({
  display: "flex",
  flex: 1,
  flexDirection: "column",
  minHeight: 0,
  "& > nav": {
    display: "flex",
    alignItems: "center",
    gap: 8,
    padding: "4px 24px 8px 16px",
    borderBottom: `1px solid ${theme.borderColor.settingDivider}`,
    "& > button:first-of-type": { marginRight: "auto" },
  },
  "& > .template-body": { position: "relative", flex: 1 },
  "& .note-kind-icon.note-kind-icon": { display: "none" },
}));

function createTemplateOptions(view: TemplateView, kbServer: string, viewer: ImagesViewerControl): EditorOptions {
  const options = createCollabOptions(view, kbServer, viewer);
  return {
    ...options,
    readonlyTitlePlaceholder: formatText("editor.template.readonlyTitlePlaceholder"),
    disableMentions: true,
    // Its links stay out of the reference index, where the template would show as a note that nobody can open.
    callbacks: { ...options.callbacks, onLocalDataUpdated: (_editor, stored) => view.handleStored(stored) },
  };
}

function useStar({ kbGuid, docGuid: templateGuid }: DocEntity) {
  const store = useAppStore();
  const [starred, setStarred] = useState(false);
  useEffect(() => {
    const read = async () => {
      const marks = await store.requireUser().templateApi.getUserTemplates(kbGuid, false);
      setStarred(marks.some((mark) => mark.templateGuid === templateGuid && mark.isStar));
    };
    logFailure(read(), "Failed to read the template's star");
  }, [store, kbGuid, templateGuid]);

  const change = async (star: boolean) => {
    if (await starTemplate(store, { kbGuid, templateGuid }, star)) setStarred(star);
  };
  return { isStar: starred, onChange: change };
}

interface TemplateNoteEditorProps {
  note: DocEntity;
  /** The note whose gallery began the editing; none when it was that of the settings. */
  fromDocGuid?: string;
}

/** Edits a custom template, under a bar whose Back and Delete are the only ways out. */
export const TemplateNoteEditor = observer(function TemplateNoteEditor({ note, fromDocGuid }: TemplateNoteEditorProps) {
  const store = useAppStore();
  const imagesViewer = useImagesViewer();
  const askFirst = useConfirmedRequest();
  const saving = useRequest();
  const star = useStar(note);
  const [error, setError] = useState<Error>();
  const viewProps: NoteViewProps = { note, noteExtraType: "none", onLoadError: setError };
  const [view] = useState(() => new TemplateView(store, viewProps));
  const kbServer = store.kbs?.getKb(note.kbGuid)?.kbServer;
  const options = useMemo(
    () => (kbServer ? createTemplateOptions(view, kbServer, imagesViewer) : undefined),
    [view, kbServer, imagesViewer],
  );
  useEffect(() => {
    store.setCanToggleFullScreenByHotKeys(false);
    return () => {
      store.setCanToggleFullScreenByHotKeys(true);
      view.stopWarning();
    };
  }, [store, view]);

  const quitAfter = (work: () => Promise<void>) => () => work().then(() => view.quit(fromDocGuid));
  const saveAndQuit = quitAfter(() => view.save());
  const deleteAndQuit = quitAfter(() => deleteTemplate(store, note.docGuid));

  const mode = store.noteViews.getNoteViewState(note.docGuid)?.operationMode;
  const isEditing = mode === "readOrWrite";
  // The page would give this key to the note under the template.
  const takeEditKey = (event: KeyboardEvent) => {
    if (commandKeyOf(event) !== "e" || !window.Brindle.keyboardTypes.hasCtrlOrCmdOnly(event.nativeEvent)) return;
    event.preventDefault();
    event.stopPropagation();
    view.setReadOnly(isEditing);
    view.focus();
  };

  return (
    <Root className="template-note-editor" onKeyDownCapture={takeEditKey}>
      <nav>
        <BackButton
          onClick={() => (view.isUploaded ? saving.run(saveAndQuit) : askFirst(QUIT_QUESTION, saveAndQuit))}
        />
        <ToolbarButton
          tipId={isEditing ? "toolbar.read" : "toolbar.edit"}
          shortcut="CtrlOrCmd+E"
          className={isEditing ? "saved" : undefined}
          disabled={!mode}
          onClick={() => view.setReadOnly(isEditing)}
        >
          {isEditing ? <Check /> : <Pencil />}
        </ToolbarButton>
        <StarButton placement="bottom" {...star} />
        <TemplateMenu onDelete={() => askFirst(DELETE_QUESTION, deleteAndQuit, "error.template.delete")} />
      </nav>
      <div className="template-body note-root-container">
        {error ? <LoadErrorPanel error={error} /> : <EditorPane view={view} viewProps={viewProps} options={options} />}
      </div>
    </Root>
  );
});
