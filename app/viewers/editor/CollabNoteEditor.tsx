import { observer } from "mobx-react-lite";
import { useEffect, useMemo, useState } from "react";
import { useAppStore } from "../../store/useAppStore.ts";
import { LazyTemplatesDialog } from "../templates/LazyTemplatesDialog.tsx";
import { useImagesViewer } from "../../uikit/imageViewer/useImagesViewer.ts";
import type { NoteViewProps } from "../../viewkit/NoteViewProps.ts";
import { CollabView } from "./CollabView.ts";
import { createCollabOptions } from "./createCollabOptions.ts";
import { EditorPane } from "./EditorPane.tsx";
import { MentionPopovers } from "./mentions/MentionPopovers.tsx";
import { NoteTemplates } from "./NoteTemplates.ts";
import { lazyComponent } from "../../uikit/lazyComponent.ts";

const NoteLinksPanel = lazyComponent(async () => (await import("../../editorext/links/LinksPanel.tsx")).NoteLinksPanel);

/** The view of a collaborative note: the block editor, connected to the knowledge base's editing service. */
export const CollabNoteEditor = observer(function CollabNoteEditor(props: NoteViewProps) {
  const { note, isExtra } = props;
  const store = useAppStore();
  const [view] = useState(() => new CollabView(store, props));
  const [templates] = useState(() => new NoteTemplates(view));
  useEffect(() => templates.connect(), [templates]);
  const imagesViewer = useImagesViewer();
  const kbServer = store.kbs?.getKb(note.kbGuid)?.kbServer;
  const options = useMemo(
    () => (kbServer ? createCollabOptions(view, kbServer, imagesViewer, templates) : undefined),
    [view, kbServer, imagesViewer, templates],
  );

  return (
    <EditorPane view={view} viewProps={props} options={options}>
      <MentionPopovers mentions={view.mentions} />
      {templates.isDialogOpen && (
        <LazyTemplatesDialog
          fromDocGuid={note.docGuid}
          onUseTemplate={(template) => void templates.apply(template)}
          onClose={() => templates.setDialogOpen(false)}
        />
      )}
      {!isExtra && store.noteViews.getNoteViewState(note.docGuid)?.showNoteLinks && (
        <NoteLinksPanel note={note} getEditor={() => view.loadedEditor} />
      )}
    </EditorPane>
  );
});
