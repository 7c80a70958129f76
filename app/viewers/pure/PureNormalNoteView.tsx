import { useTheme } from "@mui/material/styles";
import { useRef } from "react";
import { extractNoteTitle, getNoteType, NoteType } from "../../store/notes/noteKinds.ts";
import { NormalNoteIFrame } from "../legacy/NormalNoteIFrame.tsx";
import { unfoldAll } from "../legacy/page/outline.ts";
import { TitleField } from "../legacy/TitleField.tsx";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import { useNoteKbServices } from "../../viewkit/useNoteKbServices.ts";
import type { OrvFrameMessage, OrvIFrameHandle } from "../../uikit/controls/OrvIFrame.tsx";
import { PureView, type PureViewProps } from "./PureView.tsx";

/** A legacy note for reading, under its title. */
export function PureNormalNoteView(props: PureViewProps) {
  const note = useCurrentNote();
  const { kb } = useNoteKbServices();
  const { palette } = useTheme();
  const isDark = (props.themeMode ?? palette.mode) === "dark";
  const frame = useRef<OrvIFrameHandle>(null);

  const handleMessage = ({ type }: OrvFrameMessage) => {
    const send = (message: OrvFrameMessage) => void frame.current?.postMessage(message);
    if (type === "getReadOnlyStatus") send({ type: "setReadOnly", data: { readOnly: true, needEditorFocus: true } });
    if (type !== "OrvDocumentInitialized") return;
    // On paper nobody can unfold a row.
    const page = frame.current?.iframe?.contentDocument;
    if (page && getNoteType(note) === NoteType.Outline) unfoldAll(page);
    // The page begins in the interface's colours.
    send({ type: isDark ? "setDarkMode" : "closeDarkMode", data: {} });
    props.onLoad();
  };
  return (
    <PureView {...props}>
      <TitleField readOnly value={extractNoteTitle(note)} style={{ color: props.themeMode && "CanvasText" }} />
      <NormalNoteIFrame
        ref={frame}
        kb={kb}
        note={note}
        noteType={getNoteType(note)}
        canEdit={false}
        frameKey={`pure_normal_note_${note.docGuid}`}
        onMessage={handleMessage}
      />
    </PureView>
  );
}
