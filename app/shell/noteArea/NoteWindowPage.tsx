import { styled } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import { useEffect, useState } from "react";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import { NotePage } from "../../notes/page/NotePage.tsx";
import { extractNoteTitle } from "../../store/notes/noteKinds.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { DesktopTitleHeader } from "../../viewkit/window/DesktopTitleHeader.tsx";
import { TemplateEditingCover } from "../layout/TemplateEditingCover.tsx";
import { useWindowTitle } from "./useWindowTitle.ts";

const Page = styled("main")(({ theme }) => ({
  display: "flex",
  flexDirection: "column",
  height: "100%",
  color: theme.color.baseText,
  backgroundColor: theme.backgroundColor.rightPane,
  "& > * > .note": { position: "relative", flex: 1, minHeight: 0 },
}));

/** A note in a window of its own. It is the window's only tab, so it is refreshed and has a side pane like any. */
export const NoteWindowPage = observer(function NoteWindowPage() {
  const store = useAppStore();
  const [query] = useState(() => new URLSearchParams(location.search));
  const note = store.tabs.activeNote;
  useWindowTitle(note && extractNoteTitle(note));

  useEffect(() => {
    const kbGuid = query.get("kbGuid");
    const docGuid = query.get("docGuid");
    if (!kbGuid || !docGuid) return;
    const open = async () => store.tabs.openNote(await getNoteKbServices(store, { kbGuid }).docApi.getDoc(docGuid));
    toastOnError(open());
  }, [store, query]);

  // The title row shows also without a note: it holds the only button that closes the window.
  return (
    <Page className="orvella-note-window">
      <TemplateEditingCover>
        <DesktopTitleHeader />
        <div className="note">{note && <NotePage key={note.docGuid} note={note} />}</div>
      </TemplateEditingCover>
    </Page>
  );
});
