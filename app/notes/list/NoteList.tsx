import { ChevronDown } from "lucide-react";
import { observer } from "mobx-react-lite";
import { useEffect, useEffectEvent, useMemo, useRef, useState } from "react";
import type { DocEntity } from "../../../sdk/index.ts";
import { dnd } from "../../uikit/dnd/DndSession.ts";
import { addNoteListCommandListener } from "../../store/eventBus.ts";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { classNames } from "../../uikit/classNames.ts";
import type { ContextMenuPosition } from "../../uikit/controls/ContextMenu.tsx";
import { type SelectionSource, VirtualList, type VirtualListHandle } from "../../uikit/list/VirtualList.tsx";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { commandNotes, type DisplayRow, isNoteRow, toDisplayRows } from "./listRules.ts";
import { NoteListHeader } from "./NoteListHeader.tsx";
import { NoteListMenu } from "./NoteListMenu.tsx";
import { NoteListPlaceholder } from "./NoteListPlaceholder.tsx";
import { NoteRow, type RowDisplay } from "./NoteRow.tsx";
import { awaitsFirstQuery } from "./readListState.ts";
import { RowStyles } from "./RowStyles.ts";

const MINUTE_MS = 60_000;

/** Counts the minutes since the view appeared. */
function useMinute(): number {
  const [minute, setMinute] = useState(0);
  useEffect(() => {
    const timer = setInterval(() => setMinute((count) => count + 1), MINUTE_MS);
    return () => clearInterval(timer);
  }, []);
  return minute;
}

function TopNotesRow({ count }: { count: number }) {
  const { noteList } = useAppStore();
  const text = useText();
  return (
    <button
      type="button"
      aria-expanded={false}
      className="orvella-note-item-container single-line top-notes"
      onClick={() => toastOnError(noteList.setCollapseTopNotes(false))}
    >
      {text("noteList.collapsedTopNotes", { count })}
      <ChevronDown size={16} />
    </button>
  );
}

interface NoteListProps extends RowDisplay {
  notes: readonly DocEntity[];
  selectedNotes: readonly DocEntity[];
  onNotesSelect: (notes: DocEntity[], cause: SelectionSource) => void;
  /** Keep its identity: a new function draws every row again. */
  onOpenInNewTab: (notes: readonly DocEntity[]) => void;
  className?: string;
}

/** The notes of whatever is selected in the left pane or was searched for, with their header and their commands. */
export const NoteList = observer(function NoteList(props: NoteListProps) {
  const { notes, selectedNotes, onNotesSelect, className, ...rowProps } = props;
  const store = useAppStore();
  const { noteList, category } = store;
  const text = useText();
  const minute = useMinute();
  const list = useRef<VirtualListHandle>(null);
  const { notesOptions } = noteList;
  const rows = useMemo(() => toDisplayRows(notes, notesOptions.collapseTopNotes), [notes, notesOptions]);

  // By guid, so that the open menu shows each change of its note, and closes when the note leaves the list.
  const [menu, setMenu] = useState<{ docGuid: string; position: ContextMenuPosition }>();
  const target = menu && notes.find((note) => note.docGuid === menu.docGuid);
  if (menu && !target) setMenu(undefined);

  // The options are the same record for as long as list and order are, so a refresh leaves the position alone.
  useEffect(() => list.current?.scrollToTop(), [notesOptions]);

  const reveal = useEffectEvent(({ docGuid }: DocEntity) => {
    const index = rows.findIndex((row) => row.docGuid === docGuid);
    if (index >= 0) list.current?.ensureItemVisible(index);
  });
  useEffect(() => addNoteListCommandListener((_command, note) => reveal(note)), []);

  const renderRow = (index: number, row: DisplayRow) =>
    isNoteRow(row) ? (
      <NoteRow {...rowProps} note={row} first={index === 0} commandTarget={row === target} minute={minute} />
    ) : (
      <TopNotesRow count={row.children.length} />
    );

  return (
    <RowStyles className={classNames(dnd.isDragging && "dragging", className)}>
      <NoteListHeader />
      {rows.length > 0 ? (
        <VirtualList<DisplayRow>
          autoHideDivider
          listRef={list}
          className="focus-note-list"
          label={text("noteList.label")}
          items={rows}
          nodeIdKey="docGuid"
          selectedItems={selectedNotes}
          onRenderItem={renderRow}
          onItemsSelect={(selected, source) => onNotesSelect(selected.filter(isNoteRow), source)}
          onItemMenu={({ docGuid }, { x, y }) => setMenu({ docGuid, position: { left: x - 2, top: y - 4 } })}
        />
      ) : (
        category.selectedCategoryItem && !awaitsFirstQuery(store) && <NoteListPlaceholder />
      )}
      <NoteListMenu
        request={target && { target, notes: commandNotes(target, selectedNotes), position: menu.position }}
        onClose={() => setMenu(undefined)}
        onOpenInNewTab={props.onOpenInNewTab}
        onDuplicated={(copy) => onNotesSelect([copy], "mouse")}
      />
    </RowStyles>
  );
});
