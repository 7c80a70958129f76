import Divider from "@mui/material/Divider";
import MenuItem from "@mui/material/MenuItem";
import { observer } from "mobx-react-lite";
import { flushSync } from "react-dom";
import type { DocEntity } from "../../../sdk/index.ts";
import type { MessageId } from "../../texts/AppMessages.ts";
import { useText } from "../../texts/useText.ts";
import { isCoEditNote } from "../../store/notes/noteKinds.ts";
import { commonMarks } from "../../store/notes/noteMarks.ts";
import { canMoveNotes } from "../../store/notes/noteRights.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { copyInnerLinkToClipboard } from "../../viewkit/clipboard.ts";
import { ExportSubMenu } from "../../tools/exports/ExportSubMenu.tsx";
import type { NoteExports } from "../../tools/exports/useNoteExports.tsx";
import { useConfirmDialog } from "../../uikit/dialogs/useConfirmDialog.ts";
import { SubMenuPopover } from "../../uikit/feedback/SubMenuPopover.tsx";
import { toastOnError } from "../../uikit/notices/toast.ts";
import {
  addFavorite,
  deleteNotes,
  deleteNotesForGood,
  gotoFolder,
  recoverNotes,
  removeCovers,
  removeFavorite,
  setMark,
  switchTop,
} from "../../viewkit/listCommands.ts";
import { NoteMarkPicker } from "./NoteMarkPicker.tsx";

interface EntriesProps {
  /** What the commands act on. */
  notes: readonly DocEntity[];
  /** Called when an entry is chosen, before its command. */
  onClose: () => void;
}

function useEntry(onClose: () => void) {
  const text = useText();
  return (id: MessageId, command: () => void, disabled = false) => (
    <MenuItem
      disabled={disabled}
      onClick={() => {
        onClose();
        command();
      }}
    >
      {text(id)}
    </MenuItem>
  );
}

export function TrashMenuEntries({ notes, onClose }: EntriesProps) {
  const store = useAppStore();
  const confirm = useConfirmDialog();
  const entry = useEntry(onClose);

  const askToDelete = () =>
    confirm.show({
      titleId: "noteList.deleteConfirmTitle",
      contentId: "noteList.deleteContent",
      confirmationId: "noteList.deleteConfirmDelete",
      dangerousConfirm: true,
      onConfirmation() {
        confirm.setLoading(true);
        const deletion = deleteNotesForGood(store, notes).then(confirm.close);
        toastOnError(
          deletion.finally(() => confirm.setLoading(false)),
          "error.failedToDeleteNote",
        );
      },
    });

  return (
    <>
      {entry("note.handle.recover", () => toastOnError(recoverNotes(store, notes), "error.failedToRecoverNote"))}
      {entry("note.handle.clearComplete", askToDelete)}
    </>
  );
}

interface NoteMenuEntriesProps extends EntriesProps {
  /** The note whose row was clicked. */
  target: DocEntity;
  onOpenInNewTab: (notes: readonly DocEntity[]) => void;
  onDuplicate: () => void;
  onMove: () => void;
  exports: NoteExports;
  onProtect: (type: "encrypt" | "decrypt") => void;
}

export const NoteMenuEntries = observer(function NoteMenuEntries(props: NoteMenuEntriesProps) {
  const { target, notes, onClose } = props;
  const store = useAppStore();
  const entry = useEntry(onClose);
  const { kb, user, tabs } = store;
  if (!kb || !user) return null;

  const single = notes.length === 1;
  const protection = target.protected ? "decrypt" : "encrypt";
  const favorite = store.favoriteList.getFavoriteNotesSet().has(target.docGuid);
  // The places to choose from are those of the current knowledge base.
  const movable = notes.every((note) => note.kbGuid === kb.kb.kbGuid) && canMoveNotes(notes, kb.kb, user.account);
  const places = store.isPersonalKb ? store.trees.folders : store.trees.tags;

  const openInNewWindows = () => {
    for (const note of notes) window.orvApp.windowManager.openInNewWindow(note.category, note.kbGuid, note.docGuid);
  };
  const openBeside = () => {
    const { kbGuid, docGuid } = target;
    if (tabs.activeNote) tabs.updateOpenTabExtra(tabs.activeNote.docGuid, { type: "noteExtra", kbGuid, docGuid });
  };
  const openInNewTab = () => {
    // The menu gives the focus back first, or a phone would scroll back to it from the note.
    flushSync(onClose);
    props.onOpenInNewTab(notes);
  };
  const copyLinks = () => copyInnerLinkToClipboard(notes);

  return (
    <>
      {single &&
        store.noteList.notesOptions.type === "searchResult" &&
        entry("note.handle.gotoFolder", () => toastOnError(gotoFolder(store, target)))}
      {entry("note.handle.openInNewTab", openInNewTab)}
      {window.orvApp.isDesktopApp && entry("note.handle.openInNewWindow", openInNewWindows)}
      {/* A phone has no button to close the second note. */}
      {!window.orvApp.isMobile && entry("note.handle.openInNoteRight", openBeside, !single || !tabs.activeNote)}
      <Divider />
      {single &&
        entry(target.top ? "note.handle.cancelTop" : "note.handle.setTop", () =>
          toastOnError(switchTop(store, target)),
        )}
      {single && favorite && entry("note.handle.removeFavorite", () => toastOnError(removeFavorite(store, target)))}
      {single && !favorite && entry("note.handle.addToFavorite", () => toastOnError(addFavorite(store, target)))}
      {notes.some((note) => note.coverImage > 0) &&
        entry("note.handle.removeCoverImage", () => toastOnError(removeCovers(store, notes)))}
      {entry("note.handle.copyInnerUrl", copyLinks)}
      {single && entry("note.handle.copyNote", props.onDuplicate)}
      <SubMenuPopover rootOpen formatId="note.handle.addColorMarker">
        <NoteMarkPicker
          selectedMarkers={commonMarks(notes)}
          onSelect={(mark) => void setMark(store, notes, mark, true)}
          onDeselect={(mark) => void setMark(store, notes, mark, false)}
        />
      </SubMenuPopover>
      <Divider sx={{ marginBlock: 1 }} />
      {movable && entry("note.handle.move", props.onMove, places.length === 0)}
      {entry("note.handle.delete", () => toastOnError(deleteNotes(store, notes), "error.failedToDeleteNote"))}
      {target.kbGuid === user.account.kbGuid &&
        (target.protected || !notes.some((note) => isCoEditNote(note.type))) &&
        entry(`note.handle.${protection}`, () => props.onProtect(protection))}
      {single && <ExportSubMenu note={target} exports={props.exports} onClose={onClose} />}
    </>
  );
});
