import { memo, useEffect } from "react";
import type { DocEntity } from "../../../sdk/index.ts";
import { watchOpening } from "../../store/tabs/openingNotes.ts";
import { NoteGate } from "./NoteGate.tsx";
import { NoteRoot } from "./NoteRoot.tsx";

interface NotePageProps {
  note: DocEntity;
  disabledExtra?: boolean;
  disabledSidebar?: boolean;
}

/** The body of one open note, in a tab or in a window of its own. Key it by the note's guid. */
export const NotePage = memo(function NotePage({ note, disabledExtra, disabledSidebar }: NotePageProps) {
  useEffect(() => watchOpening(note.docGuid), [note.docGuid]);
  const isDeleted = note.deletedInfo !== undefined;
  return (
    <NoteGate note={note}>
      <NoteRoot onlyExtraToc={isDeleted} disabledExtra={disabledExtra} disabledSidebar={disabledSidebar || isDeleted} />
    </NoteGate>
  );
});
