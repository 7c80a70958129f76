import { styled } from "@mui/material/styles";
import { useEffect, useState } from "react";
import { z } from "zod";
import { type DocEntity, OrvSdkError } from "../../sdk/index.ts";
import type { AppStore } from "../store/AppStore.ts";
import { curLang } from "../texts/language.ts";
import { logFailure } from "../uikit/notices/logFailure.ts";
import { getOrvDocumentLang } from "../store/notes/legacyNotes.ts";
import { extractNoteTitle } from "../store/notes/noteKinds.ts";
import { buildUrlWithoutToken } from "../store/serverPageUrls.ts";
import { useAppStore } from "../store/useAppStore.ts";
import { useCurrentNote } from "../viewkit/NoteContext.ts";
import { getNoteKbServices } from "../viewkit/noteKb.ts";
import { LoadErrorPanel } from "./LoadErrorPanel.tsx";
import { LoadingBar } from "./LoadingBar.tsx";
import { ServerPageFrame } from "../uikit/controls/ServerPageFrame.tsx";

/** The row shrinks away meanwhile. */
const RELIST_DELAY_MS = 1000;

const Frame = styled(ServerPageFrame)({ display: "block", width: "100%", height: "100%", border: 0 });

const leftTheTrash = z.object({
  type: z.literal("ForceClientSync"),
  data: z.object({ params: z.object({ from: z.literal("recycleBin") }) }),
});

function unlist(store: AppStore, note: DocEntity): void {
  const { noteList } = store;
  // Whoever has restored it looks for it in its folder.
  getNoteKbServices(store, note).docApi.startSyncKb(undefined, 0);
  noteList.removeNoteFromList(note);
  setTimeout(() => {
    const options = { type: "trash", key: `${note.kbGuid}/trash` } as const;
    if (noteList.notesOptions.key !== options.key) return;
    const rest = noteList.notesBeforeFilter.filter(({ docGuid }) => docGuid !== note.docGuid);
    logFailure(noteList.setNotes(rest, options, noteList.selectedNotes, true), "Failed to set the trash list");
  }, RELIST_DELAY_MS);
}

/** A deleted note as the server's page shows it, which also restores it or deletes it for good. */
export function RecycledNoteView({ className }: { className?: string }) {
  const store = useAppStore();
  const note = useCurrentNote();
  const { kbGuid, docGuid } = note;
  const frameKey = `recycled_note_${docGuid}`;
  const [address, setAddress] = useState<string>();
  const [error, setError] = useState<Error>();

  useEffect(() => {
    const show = (tokenId: string) => {
      const params = { kbGuid, docGuid, tokenId, l: getOrvDocumentLang(curLang()) };
      setAddress(buildUrlWithoutToken("recycle_bin_note", params, { frameKey, origin: location.origin }));
    };
    const token = store.requireUser().userApi.getTempToken();
    token.then(show).catch((err: unknown) => setError(OrvSdkError.from(err)));
  }, [store, kbGuid, docGuid, frameKey]);

  if (error) return <LoadErrorPanel error={error} />;
  if (!address) return <LoadingBar />;
  return (
    <Frame
      className={className}
      src={address}
      frameKey={frameKey}
      title={extractNoteTitle(note)}
      scrolling="auto"
      onMessage={(message) => leftTheTrash.safeParse(message).success && unlist(store, note)}
    />
  );
}
