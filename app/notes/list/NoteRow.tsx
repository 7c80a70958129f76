import { observer } from "mobx-react-lite";
import type { MouseEvent } from "react";
import type { DocEntity } from "../../../sdk/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { getFolderNoteListDisplayName } from "../../store/folders/folderNames.ts";
import { fromNowString } from "../../store/fromNowString.ts";
import type { Text } from "../../texts/intl.ts";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { classNames } from "../../uikit/classNames.ts";
import { NoteItemLines, NoteListItem } from "./NoteListItem.tsx";

const MIDDLE_BUTTON = 1;

export const DateType = { Created: 1, Modified: 2 } as const;
export type DateType = (typeof DateType)[keyof typeof DateType];

/** What all rows of a list show. */
export interface RowDisplay {
  showTitleOnly: boolean;
  showAbstract: boolean;
  showCoverImage: boolean;
  showFolder: boolean;
  showFavorite: boolean;
  dateType: DateType;
}

function dateTextOf(text: Text, note: DocEntity, dateType: DateType): string {
  if (note.deletedInfo) return text("note.deletedAt", { date: fromNowString(text, note.deletedInfo.created) });
  return fromNowString(text, dateType === DateType.Modified ? note.dataModified : note.created);
}

/** In a team the tags are the folders. A note with several tags has no single place. */
function folderTextOf({ personalKbGuid, trees }: AppStore, text: Text, note: DocEntity): string | undefined {
  if (note.kbGuid === personalKbGuid) return getFolderNoteListDisplayName(text, note.category);
  const tag = trees.getTag(note.tags);
  if (!tag) return undefined;
  const names = trees.getTagFullParents(tag).map(({ name }) => name);
  return `/${names.join("/")}/`;
}

function coverUrlOf({ kbs }: AppStore, { kbGuid, docGuid, coverImage }: DocEntity): string | undefined {
  const server = coverImage > 0 ? kbs?.getKb(kbGuid)?.kbServer : undefined;
  return server && `${server}/ks/note/view/${kbGuid}/${docGuid}/cover?version=${coverImage}`;
}

interface NoteRowProps extends RowDisplay {
  note: DocEntity;
  first: boolean;
  commandTarget: boolean;
  /** Changes as time passes, so that relative dates stay true. */
  minute: number;
  onOpenInNewTab: (notes: DocEntity[]) => void;
}

/** Reads from the store what one row shows. It is cheap to run again: the drawing is `NoteListItem`'s. */
export const NoteRow = observer(function NoteRow({ note, ...props }: NoteRowProps) {
  const store = useAppStore();
  const text = useText();
  const { noteList, favoriteList, noteViews } = store;
  const selected = noteList.selectedGuids.has(note.docGuid);

  // It would start the browser's scrolling by pointer.
  const refuseMiddleButton = (event: MouseEvent) => event.button === MIDDLE_BUTTON && event.preventDefault();

  return (
    <div
      role="presentation"
      className={classNames(
        "orvella-note-item",
        noteList.changingGuids.has(note.docGuid) && "changing",
        noteList.leavingGuids.has(note.docGuid) && "leaving",
      )}
      title-text={note.title}
      onMouseDown={refuseMiddleButton}
      onAuxClick={({ button }) => button === MIDDLE_BUTTON && props.onOpenInNewTab([note])}
    >
      <NoteListItem
        note={note}
        lines={props.showTitleOnly ? NoteItemLines.SingleLine : NoteItemLines.MultiLines}
        selected={selected}
        commandTarget={props.commandTarget}
        tabbable={props.first || (selected && noteList.selectedNotes.length === 1)}
        unsent={
          note.localModified ||
          note.collaborationStatus === "localDataModified" ||
          noteViews.unstoredNotes.has(note.docGuid)
        }
        favorite={favoriteList.getFavoriteNotesSet().has(note.docGuid)}
        showFavorite={props.showFavorite}
        showAbstract={props.showAbstract}
        dateText={dateTextOf(text, note, props.dateType)}
        folderText={props.showFolder ? folderTextOf(store, text, note) : undefined}
        coverUrl={props.showCoverImage ? coverUrlOf(store, note) : undefined}
      />
    </div>
  );
});
