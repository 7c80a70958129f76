import { styled } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { GroupUserRole } from "../../../sdk/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { PaneType, toggleActivePane } from "../../store/eventBus.ts";
import { useText } from "../../texts/useText.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { classNames } from "../../uikit/classNames.ts";
import { SearchBox, type SearchBoxHandle } from "../../uikit/inputs/SearchBox.tsx";
import { useHotkey } from "../../uikit/window/useHotkey.ts";
import { focusToPane } from "../layout/focusToPane.ts";
import { NewNoteButton } from "./NewNoteButton.tsx";
import { NoteSearch } from "./NoteSearch.ts";
import { ShowFoldersButton } from "./ShowFoldersButton.tsx";

const Row = styled("div")(({ theme }) => ({
  display: "flex",
  flex: "0 0 48px",
  alignItems: "center",
  gap: 8,
  padding: "0 8px",
  "& .search": {
    zIndex: 1,
    flex: 1,
    minWidth: 0,
    backgroundColor: theme.backgroundColor.searchBox,
    transition: "background-color 0.3s",
  },
  // The button keeps its size and slides under the field, which takes its room.
  "& .new-note": {
    display: "flex",
    justifyContent: "flex-end",
    interpolateSize: "allow-keywords",
    transition: "all 0.3s",
  },
  "& .new-note > *": { transition: "opacity 0.3s, scale 0.3s" },
  "&.widened .search": { backgroundColor: theme.backgroundColor.searchBoxExpand },
  "&.widened .new-note:not(:focus-within)": {
    width: 0,
    marginLeft: -8,
    "& > *": { opacity: 0, scale: "0.7" },
  },
}));

function enableCreateNote({ kb, isPersonalKb, category }: AppStore): boolean {
  if (isPersonalKb || !category.isFavoriteCategory()) return true;
  return (kb?.kb.userGroup ?? GroupUserRole.NONE) <= GroupUserRole.AUTHOR;
}

/** The head of the middle pane: the search field, which widens while it is in use, and "New Note". */
export const NoteSearchBar = observer(function NoteSearchBar() {
  const store = useAppStore();
  const text = useText();
  const { isMobile } = window.orvApp;
  const box = useRef<SearchBoxHandle>(null);
  const [widened, setWidened] = useState(false);
  const [search] = useState(() => new NoteSearch(store));

  useEffect(
    () =>
      search.watchNavigation(() => {
        box.current?.clear();
        setWidened(false);
      }),
    [search],
  );

  const focus = () => {
    // A hidden field takes no focus, and the words would go into the note.
    if (store.paneCount === 1) flushSync(() => store.setPaneCount(3));
    box.current?.focus();
    toggleActivePane(PaneType.NODE_LIST);
  };
  useHotkey("mod+shift+f", focus, { preventDefault: true });

  /** The hotkeys of the panes rest in a field, and Escape would drop the hits. */
  const goToList = (event: KeyboardEvent) => {
    if (event.key !== "ArrowDown" || event.nativeEvent.isComposing) return;
    if (!(event.target instanceof HTMLInputElement)) return;
    event.preventDefault();
    const { notes, selectedNotes, setSelectedNotes } = store.noteList;
    if (selectedNotes.length === 0) setSelectedNotes(notes.slice(0, 1));
    focusToPane(2);
  };

  return (
    <Row role="search" className={classNames(widened && "widened")} onKeyDown={goToList}>
      <ShowFoldersButton />
      <SearchBox
        ref={box}
        className="search"
        placeholder={text("note.search.placeholder")}
        // On a phone it looks out from behind the folders. Its focus alone may only say that one is back from another app,
        // and its cross leaves the focus where it is.
        onClick={({ currentTarget }) => {
          if (currentTarget.contains(document.activeElement)) toggleActivePane(PaneType.NODE_LIST);
        }}
        onFocus={() => setWidened(true)}
        onSearch={(keyword) => search.search(keyword)}
        onExitSearch={() => {
          setWidened(false);
          logFailure(search.exit(), "Failed to leave the search");
        }}
      />
      {!isMobile && (
        <div className="new-note">
          <NewNoteButton disabled={!enableCreateNote(store)} />
        </div>
      )}
    </Row>
  );
});
