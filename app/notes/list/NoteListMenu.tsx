import { observer } from "mobx-react-lite";
import { useState } from "react";
import { Logger, newGuid } from "../../../base/index.ts";
import type { DocEntity } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { CertPasswordPrompt } from "../../tools/encryption/CertPasswordPrompt.tsx";
import { useNoteExports } from "../../tools/exports/useNoteExports.tsx";
import { MoveNotePopover } from "../../tools/places/MoveNotePopover.tsx";
import { ContextMenu, type ContextMenuPosition } from "../../uikit/controls/ContextMenu.tsx";
import { toast } from "../../uikit/notices/toast.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import { duplicateNote, needsPasswordToDuplicate, prepareToDuplicate } from "./duplicateNote.ts";
import { NoteMenuEntries, TrashMenuEntries } from "./NoteMenuEntries.tsx";
import { lazyComponent } from "../../uikit/lazyComponent.ts";

const ProtectNotes = lazyComponent(async () => (await import("../../tools/encryption/ProtectNotes.tsx")).ProtectNotes);

const POPOVER_DROP_PX = 8;

interface MenuRequest {
  target: DocEntity;
  notes: readonly DocEntity[];
  position: ContextMenuPosition;
}

interface ProtectionRequest extends MenuRequest {
  key: string;
  type: "encrypt" | "decrypt";
}

function placeBelow({ position: { left, top } }: MenuRequest): ContextMenuPosition {
  return { left, top: top + POPOVER_DROP_PX };
}

interface NoteListMenuProps {
  /** Nothing while the menu is closed. */
  request?: MenuRequest;
  onClose: () => void;
  onOpenInNewTab: (notes: readonly DocEntity[]) => void;
  onDuplicated: (copy: DocEntity) => void;
}

/** The context menu of the note list, with the popovers that its entries lead to. */
export const NoteListMenu = observer(function NoteListMenu({ request, onClose, ...props }: NoteListMenuProps) {
  const store = useAppStore();
  const text = useText();
  // It keeps its notes: a sync that changes the list doesn't close what the user is filling in.
  const [popover, setPopover] = useState<MenuRequest & { kind: "move" | "password" }>();
  // Each goes on, and may still have to ask, while the menu is used for other notes.
  const [protections, setProtections] = useState<readonly ProtectionRequest[]>([]);
  const exports = useNoteExports({ pdf: "onNoteListPrintToPDFProgress", word: "onNoteListPrintToWordProgress" });
  const closePopover = () => setPopover(undefined);
  const anchorPosition = popover && placeBelow(popover);

  const duplicate = async (note: DocEntity, password?: string) => {
    const { noteList } = store;
    const { key, type } = noteList.notesOptions;
    const copy = await duplicateNote(getNoteKbServices(store, note), await prepareToDuplicate(store, note), password);
    if (password) store.setCertPassword(note.kbGuid, password);
    // Opening a note that the list lacks would leave the list for the note's folder.
    if (type === "normal" && noteList.notesOptions.key === key) await noteList.addNote(copy);
    props.onDuplicated(copy);
    void toast.success(text("success.copyNote"));
  };

  const startDuplicate = (asked: MenuRequest) => {
    const { target } = asked;
    if (needsPasswordToDuplicate(getNoteKbServices(store, target), target)) {
      setPopover({ ...asked, kind: "password" });
      return;
    }
    duplicate(target).catch((err: unknown) => {
      Logger.error("Failed to duplicate a note", { err });
      void toast.error(text("error.copyNote"));
    });
  };

  return (
    <>
      {request && (
        <ContextMenu id="context-menu-note-list" position={request.position} onClose={onClose}>
          {request.target.deletedInfo ? (
            <TrashMenuEntries notes={request.notes} onClose={onClose} />
          ) : (
            <NoteMenuEntries
              target={request.target}
              notes={request.notes}
              onClose={onClose}
              onOpenInNewTab={props.onOpenInNewTab}
              onDuplicate={() => startDuplicate(request)}
              exports={exports}
              onMove={() => setPopover({ ...request, kind: "move" })}
              onProtect={(type) => setProtections((all) => [...all, { ...request, type, key: newGuid() }])}
            />
          )}
        </ContextMenu>
      )}
      {exports.dialog}
      {anchorPosition && popover.kind === "move" && (
        <MoveNotePopover
          open
          titleID="note.handle.move"
          anchorPosition={anchorPosition}
          curNotes={popover.notes}
          onClose={closePopover}
        />
      )}
      {protections.map((asked) => (
        <ProtectNotes
          key={asked.key}
          type={asked.type}
          kb={getNoteKbServices(store, asked.target)}
          notes={asked.notes.filter(({ kbGuid }) => kbGuid === asked.target.kbGuid)}
          anchorPosition={placeBelow(asked)}
          onClose={() => setProtections((all) => all.filter((each) => each !== asked))}
        />
      ))}
      {anchorPosition && popover.kind === "password" && (
        <CertPasswordPrompt
          open
          type="decrypt"
          titleId="note.handle.copyNote"
          anchorPosition={anchorPosition}
          callback={(password) => duplicate(popover.target, password)}
          onClose={closePopover}
        />
      )}
    </>
  );
});
