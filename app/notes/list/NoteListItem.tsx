import { ArchiveRestore, CloudUpload, Star } from "lucide-react";
import { memo, type MouseEvent, useState } from "react";
import type { DocEntity } from "../../../sdk/index.ts";
import { createNoteDragItemId } from "../../viewkit/dragData.ts";
import { DragItem } from "../../uikit/dnd/DragItem.tsx";
import { useText } from "../../texts/useText.ts";
import { extractNoteTitle } from "../../store/notes/noteKinds.ts";
import { marksOf } from "../../store/notes/noteMarks.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { classNames } from "../../uikit/classNames.ts";
import { HighlightText } from "../../uikit/feedback/HighlightText.tsx";
import { TopNoteIcon } from "../../uikit/icons/appIcons.tsx";
import { getNoteIcon } from "../../viewkit/getNoteIcon.tsx";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { addFavorite, recoverNotes, removeFavorite } from "../../viewkit/listCommands.ts";
import { NoteDragPreview } from "./NoteDragPreview.tsx";
import { NoteMarkDots } from "./NoteMarkDots.tsx";

const PREVIEW_OFFSET_PX = 15;

export const NoteItemLines = { SingleLine: 1, DoubleLines: 2, MultiLines: 3 } as const;
export type NoteItemLines = (typeof NoteItemLines)[keyof typeof NoteItemLines];

/** Plain values only, besides the record, so that a row is drawn again only when it would look different. */
interface NoteListItemProps {
  note: DocEntity;
  lines: NoteItemLines;
  selected: boolean;
  /** The context menu is open on this row. */
  commandTarget: boolean;
  /** Its button is in the Tab order. */
  tabbable: boolean;
  /** The server lacks something of it. */
  unsent: boolean;
  favorite: boolean;
  /** A favorite's star shows without the pointer. */
  showFavorite: boolean;
  showAbstract: boolean;
  dateText: string;
  folderText?: string;
  coverUrl?: string;
}

function RowButton({ note, favorite, showFavorite, tabbable }: NoteListItemProps) {
  const store = useAppStore();
  const text = useText();
  const starred = favorite && !note.deletedInfo;
  const starText = text(favorite ? "note.handle.removeFavorite" : "note.handle.addToFavorite");
  const label = note.deletedInfo ? text("note.handle.recover") : starText;

  const press = (event: MouseEvent) => {
    event.stopPropagation();
    if (note.deletedInfo) toastOnError(recoverNotes(store, [note]), "error.failedToRecoverNote");
    else toastOnError(favorite ? removeFavorite(store, note) : addFavorite(store, note));
  };

  return (
    <button
      type="button"
      title={label}
      aria-label={label}
      tabIndex={tabbable ? 0 : -1}
      className={classNames("row-button", starred && "starred", !(starred && showFavorite) && "hover-visible")}
      onClick={press}
    >
      {note.deletedInfo ? <ArchiveRestore size={15} /> : <Star size={15} fill={starred ? "currentColor" : "none"} />}
    </button>
  );
}

function Cover({ url }: { url: string }) {
  const [failedUrl, setFailedUrl] = useState<string>();
  if (url === failedUrl) return null;
  return (
    <img
      className="orvella-note-item-cover-image"
      src={url}
      alt=""
      decoding="async"
      draggable={false}
      onError={() => setFailedUrl(url)}
    />
  );
}

/** With the hits of a search, unless the note has got another title since. */
function markedTitle({ title, highlight }: DocEntity): string | undefined {
  const searched = highlight?.title?.replaceAll(/<\/?em>/g, "") ?? "";
  return toSearchedForm(searched) === toSearchedForm(title) ? highlight?.title : undefined;
}

/** As the server marks it: with letters and accents in one character, and without the blanks of Khmer, which have no width. */
function toSearchedForm(title: string): string {
  return title.replaceAll("\u200B", "").normalize();
}

function RowBox(props: NoteListItemProps) {
  const { note, lines, folderText, coverUrl } = props;
  const text = useText();
  const title = extractNoteTitle(note);
  const singleLine = lines === NoteItemLines.SingleLine;
  const showsContent = lines === NoteItemLines.MultiLines && !note.protected;
  const marked = markedTitle(note);
  const snippet = !note.protected && note.highlight?.text;
  const abstract = showsContent && props.showAbstract && note.abstractText;

  return (
    <div
      className={classNames(
        "orvella-note-item-container",
        singleLine && "single-line",
        props.selected && "selected",
        props.commandTarget && "command-target",
      )}
    >
      {note.top && (
        <span className="pin" role="img" aria-label={text("noteList.pinned")}>
          <TopNoteIcon />
        </span>
      )}
      <div className="orvella-note-item-title">
        <NoteMarkDots colors={marksOf(note)} />
        <span dir="auto" className={classNames("orvella-note-item-title-text", !title && "untitled")}>
          {marked ? (
            <HighlightText text={extractNoteTitle({ type: note.type, title: marked })} />
          ) : (
            title || text("common.untitled")
          )}
        </span>
        {props.unsent && <CloudUpload size={14} role="img" aria-label={text("noteList.notUploaded")} />}
        <RowButton {...props} />
      </div>
      {!singleLine && (
        <div className="orvella-note-item-info">
          {getNoteIcon(note, "fill")}
          <span>{props.dateText}</span>
          {folderText && <span className="folder">{folderText}</span>}
        </div>
      )}
      {(snippet || abstract) && (
        <div dir="auto" className="orvella-note-item-abstract">
          {snippet ? <HighlightText text={snippet} /> : abstract}
        </div>
      )}
      {showsContent && coverUrl && <Cover url={coverUrl} />}
    </div>
  );
}

/** One note of the list, and the handle by which it is dragged. Its looks are in `RowStyles`. */
export const NoteListItem = memo(function NoteListItem(props: NoteListItemProps) {
  const { note } = props;
  const { noteList } = useAppStore();
  return (
    <>
      <div className="item-divider" />
      <DragItem
        dragItemId={createNoteDragItemId(note)}
        dragItemData={{ type: "noteList", note }}
        disabled={!!note.deletedInfo}
        childRender={() => <RowBox {...props} />}
        snapRender={({ movePos }) => (
          <NoteDragPreview
            notes={noteList.selectedNotes}
            left={movePos.x + PREVIEW_OFFSET_PX}
            top={movePos.y + PREVIEW_OFFSET_PX}
          />
        )}
      />
    </>
  );
});
