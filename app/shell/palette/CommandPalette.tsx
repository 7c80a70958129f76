import Autocomplete from "@mui/material/Autocomplete";
import Slide from "@mui/material/Slide";
import { styled } from "@mui/material/styles";
import TextField from "@mui/material/TextField";
import { observer } from "mobx-react-lite";
import { type SyntheticEvent, useEffect, useMemo, useRef, useState } from "react";
import { flushSync } from "react-dom";
import type { DocEntity } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import { FILE_ENDING, filterByTitle, splitAtMatches, toUsualWidth } from "../../store/notes/matchTitles.ts";
import { extractNoteTitle } from "../../store/notes/noteKinds.ts";
import { focusToNote } from "../../store/tabs/noteCommands.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { floatingShadow } from "../../uikit/theme/componentOverrides.ts";
import { useHotkey } from "../../uikit/window/useHotkey.ts";
import { isFocusLost } from "../../viewkit/isFocusLost.ts";

const LAYER = 7401;
/** Whoever looks for a note further down types another letter; drawing ten thousand rows would take seconds. */
const MOST_SUGGESTIONS = 100;

const Panel = styled("div")(({ theme }) => ({
  position: "fixed",
  inset: "40px 0 auto",
  zIndex: LAYER,
  width: "clamp(min(400px, 100%), 50%, 640px)",
  margin: "0 auto",
  borderRadius: 8,
  backgroundColor: theme.backgroundColor.rightPane,
  boxShadow: floatingShadow,
  "& .MuiAutocomplete-listbox": { scrollbarWidth: "thin" },
  "& .MuiAutocomplete-option span": { overflow: "hidden", textOverflow: "ellipsis", whiteSpace: "pre" },
}));

/** On show until the notes have been read. */
const UNREAD: readonly DocEntity[] = [];

interface PaletteProps {
  notes: readonly DocEntity[];
  onOpenNote: (note: DocEntity) => void;
  onClose: () => void;
}

const Palette = observer(function Palette({ notes, onOpenNote, onClose }: PaletteProps) {
  const { tabs, sync } = useAppStore();
  const text = useText();
  const [query, setQuery] = useState("");
  const namesFile = FILE_ENDING.test(query);
  const named = useMemo(
    () => notes.map((note) => ({ note, title: toUsualWidth(namesFile ? note.title : extractNoteTitle(note)) })),
    [notes, namesFile],
  );
  // Once for each letter, where the list would filter whenever it renders.
  const found = useMemo(() => filterByTitle(named, query, MOST_SUGGESTIONS), [named, query]);

  // Enter may come before the notes.
  const isAwaited = useRef(false);
  useEffect(() => {
    if (notes === UNREAD || !isAwaited.current) return;
    isAwaited.current = false;
    const [first] = found;
    if (first) onOpenNote(first.note);
  }, [notes, found, onOpenNote]);

  const noMatch = sync.lastSync === 0 ? "noteList.syncingNotes" : "wikiLink.suggestPlaceholderNoMatch";

  const choose = ({ nativeEvent: event }: SyntheticEvent, chosen: { note: DocEntity } | null) => {
    if (!chosen) return;
    const { note } = chosen;
    const host = event instanceof KeyboardEvent && (event.ctrlKey || event.metaKey) ? tabs.activeNote : undefined;
    if (host)
      return tabs.updateOpenTabExtra(host.docGuid, { type: "noteExtra", kbGuid: note.kbGuid, docGuid: note.docGuid });
    onOpenNote(note);
  };

  return (
    <Autocomplete
      open
      autoHighlight
      disablePortal
      disableCloseOnSelect
      forcePopupIcon={false}
      options={found}
      value={null}
      inputValue={query}
      onInputChange={(_event, value, reason) => (reason === "input" || reason === "clear") && setQuery(value)}
      filterOptions={(all) => all}
      getOptionKey={({ note }) => note.docGuid}
      getOptionLabel={({ note }) => extractNoteTitle(note)}
      noOptionsText={text(notes === UNREAD ? "common.loading" : noMatch)}
      onChange={choose}
      onKeyDown={({ key, nativeEvent }) => {
        if (notes === UNREAD) isAwaited.current = key === "Enter" && !nativeEvent.isComposing;
      }}
      onClose={(_event, reason) => reason !== "toggleInput" && onClose()}
      renderOption={({ key, ...option }, { note }) => (
        <li key={key} {...option}>
          <span>
            {splitAtMatches(extractNoteTitle(note) || text("editor.readonlyTitlePlaceholder"), query).map((piece, at) =>
              at % 2 ? <b key={at}>{piece}</b> : piece,
            )}
          </span>
        </li>
      )}
      renderInput={(field) => (
        <TextField {...field} autoFocus size="small" placeholder={text("commandSnackbar.placeholder")} />
      )}
    />
  );
});

/** Ctrl+P: opens a note of the current knowledge base by its title, in a tab or beside the active note. */
export const CommandPalette = observer(function CommandPalette() {
  const store = useAppStore();
  const text = useText();
  const [notes, setNotes] = useState<readonly DocEntity[]>();
  const focusedBefore = useRef<Element>(null);

  const { kb } = store;
  const isOpen = Boolean(notes);
  // Who looks for a note that the first sync has yet to bring sees it when that ends.
  const hasSynced = store.sync.lastSync !== 0;
  useEffect(() => {
    if (!isOpen || !kb) return;
    const read = async () => {
      const all = await kb.docApi.getCategoryDocs("/", 0, Infinity);
      const latestFirst = all.toSorted((a, b) => b.dataModified - a.dataModified);
      setNotes((shown) => shown && latestFirst);
    };
    toastOnError(read());
  }, [isOpen, kb, hasSynced]);

  const open = () => {
    // A window of one note has no tabs to open another in.
    if (!store.user || !kb || store.isPage || notes) return;
    focusedBefore.current = document.activeElement;
    setNotes(UNREAD);
  };
  useHotkey(
    "mod+p",
    (event) => {
      event.stopPropagation();
      open();
    },
    { preventDefault: true },
  );

  const close = () => {
    // Not after a click elsewhere, which has given the focus a new place.
    const { current: element } = focusedBefore;
    if (element instanceof HTMLElement && document.activeElement?.closest(".orvella-command-palette"))
      element.focus({ preventScroll: true });
    setNotes(undefined);
  };

  // The note takes the keys from here on: at once, or when it has loaded.
  const openNote = (note: DocEntity) => {
    flushSync(() => {
      setNotes(undefined);
      store.tabs.openNotesInNewTab([note]);
    });
    // A second time, it would lead on from a comment into the text.
    if (isFocusLost()) void focusToNote(note.docGuid);
  };

  if (!notes || !store.user) return null;
  return (
    <Slide in direction="down" timeout={120}>
      <Panel role="search" aria-label={text("commandSnackbar.placeholder")} className="orvella-command-palette">
        <Palette notes={notes} onOpenNote={openNote} onClose={close} />
      </Panel>
    </Slide>
  );
});
