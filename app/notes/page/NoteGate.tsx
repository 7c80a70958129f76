import { styled } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import { type ReactNode, useEffect, useState } from "react";
import type { DocEntity } from "../../../sdk/index.ts";
import { isCoEditNote } from "../../store/notes/noteKinds.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { holdUnlocked } from "../../viewers/body/unlockedNotes.ts";
import { NoteContext } from "../../viewkit/NoteContext.ts";
import { NotePasswordView } from "../../viewers/NotePasswordView.tsx";
import { RecycledNoteView } from "../../viewers/RecycledNoteView.tsx";
import { NoteErrorBoundary } from "./NoteErrorBoundary.tsx";
import { OnlineOnly } from "./OnlineOnly.tsx";
import { StandIn } from "./StandIn.tsx";

const Cover = styled("div")(({ theme }) => ({
  position: "absolute",
  inset: 0,
  zIndex: theme.zIndex.drawer,
  backgroundColor: theme.backgroundColor.rightPane,
}));

/**
 * Provides the note, and shows its children unless the note is locked or only the server can show it. One that is
 * protected while it is open stays open, since its view may hold what isn't saved yet. Key it by the note's guid.
 */
export const NoteGate = observer(function NoteGate({ note, children }: { note: DocEntity; children: ReactNode }) {
  const store = useAppStore();
  const [isUnlocked, setUnlocked] = useState(!note.protected);
  const { kbGuid, docGuid } = note;
  const kb = store.user && store.kbs?.getKb(kbGuid);
  const hasKb = Boolean(kb);
  const needsLock = hasKb && Boolean(note.protected) && !note.deletedInfo;
  useEffect(
    () => (needsLock ? holdUnlocked(store, { kbGuid, docGuid }) : undefined),
    [store, kbGuid, docGuid, needsLock],
  );
  if (!hasKb) return null;

  let content = children;
  // The trash comes first: a deleted note has no package on this device that a password could open.
  if (note.deletedInfo && !isCoEditNote(note.type)) {
    content = (
      <StandIn>
        <RecycledNoteView />
      </StandIn>
    );
  } else if (note.protected && !isUnlocked) {
    content = (
      <StandIn>
        <NotePasswordView onLoad={() => setUnlocked(true)} />
      </StandIn>
    );
  }
  return (
    <NoteContext value={note}>
      <NoteErrorBoundary>{kb?.isOnlineOnly ? <OnlineOnly>{content}</OnlineOnly> : content}</NoteErrorBoundary>
      {needsLock && isUnlocked && !store.getCertPassword(kbGuid) && (
        <Cover>
          <StandIn>
            <NotePasswordView onLoad={() => {}} />
          </StandIn>
        </Cover>
      )}
    </NoteContext>
  );
});
