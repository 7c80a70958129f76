import ListSubheader from "@mui/material/ListSubheader";
import Menu from "@mui/material/Menu";
import MenuItem from "@mui/material/MenuItem";
import { styled } from "@mui/material/styles";
import { ArrowDown, ArrowUp, Check } from "lucide-react";
import { observer } from "mobx-react-lite";
import type { MessageId } from "../../texts/AppMessages.ts";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { nextSortType, type SortKey, sortKeys } from "./listRules.ts";
import { NoteMarkPicker } from "./NoteMarkPicker.tsx";

const Section = styled(ListSubheader)(({ theme }) => ({
  position: "static",
  padding: "4px 24px 0",
  color: theme.palette.mode === "dark" ? theme.color.dialogContentText : theme.color.noteListSecondary,
  background: "none",
  fontSize: 12,
  fontWeight: 400,
  lineHeight: "24px",
}));

const Entry = styled(MenuItem)(({ theme }) => ({
  justifyContent: "space-between",
  gap: 16,
  "& svg": { color: theme.color.primaryActive },
  "&.Mui-disabled": { cursor: "not-allowed", pointerEvents: "auto", background: "none" },
}));

interface ListOptionsMenuProps {
  anchor: HTMLElement | null;
  onClose: () => void;
}

/** What the rows show, their order, and the filter by colour mark. */
export const ListOptionsMenu = observer(function ListOptionsMenu({ anchor, onClose }: ListOptionsMenuProps) {
  const { display, noteList } = useAppStore();
  const text = useText();
  const { type, sortType, collapseTopNotes = false } = noteList.notesOptions;
  const { noteListShowAbstract, noteListShowCoverImage, filterMarkers } = display;
  // A search result always shows its snippets.
  const isSearch = type === "searchResult";

  const showOnlyTitles = () => {
    display.setNoteListShowTitleOnly(true);
    display.setNoteListShowAbstract(false);
    display.setNoteListShowCoverImage(false);
  };

  const showMore = (setShown: (shown: boolean) => void, shown: boolean) => {
    if (shown) display.setNoteListShowTitleOnly(false);
    setShown(shown);
  };

  const section = (id: MessageId) => <Section role="presentation">{text(id)}</Section>;

  const checkEntry = (id: MessageId, checked: boolean, change: () => void, disabled = false) => (
    <Entry
      role="menuitemcheckbox"
      aria-checked={checked}
      disabled={disabled}
      onClick={() => {
        if (disabled) return;
        change();
        onClose();
      }}
    >
      {text(id)}
      {checked && <Check size={16} />}
    </Entry>
  );

  const sortEntry = (key: SortKey) => (
    <Entry
      key={key.textId}
      role="menuitemradio"
      aria-checked={sortType === key.ascending || sortType === key.descending}
      onClick={() => {
        toastOnError(noteList.setNoteListSortType(nextSortType(key, sortType)));
        onClose();
      }}
    >
      {text(key.textId)}
      {sortType === key.ascending && <ArrowUp size={16} role="img" aria-label={text("noteList.sortAscending")} />}
      {sortType === key.descending && <ArrowDown size={16} role="img" aria-label={text("noteList.sortDescending")} />}
    </Entry>
  );

  const filterBy = (marks: string[]) => toastOnError(noteList.setNoteListFilterMark(marks));

  return (
    <Menu id="sort-menu" open={!!anchor} anchorEl={anchor} onClose={onClose}>
      {section("noteList.contents")}
      {checkEntry("noteList.contents.titleOnly", display.noteListShowTitleOnly && !isSearch, showOnlyTitles, isSearch)}
      {checkEntry(
        "noteList.contents.abstract",
        noteListShowAbstract || isSearch,
        () => showMore(display.setNoteListShowAbstract, !noteListShowAbstract),
        isSearch,
      )}
      {checkEntry("noteList.contents.coverImage", noteListShowCoverImage, () =>
        showMore(display.setNoteListShowCoverImage, !noteListShowCoverImage),
      )}
      {section("noteList.sortBy")}
      {sortKeys.map(sortEntry)}
      {section("noteList.options")}
      {checkEntry("noteList.collapseTopNotes", collapseTopNotes, () =>
        toastOnError(noteList.setCollapseTopNotes(!collapseTopNotes)),
      )}
      {section("noteList.filter.mark")}
      <NoteMarkPicker
        isFilter
        selectedMarkers={filterMarkers}
        onSelect={(mark) => filterBy([...filterMarkers, mark])}
        onDeselect={(mark) => filterBy(filterMarkers.filter((other) => other !== mark))}
      />
    </Menu>
  );
});
