import type { PopoverPosition } from "@mui/material/Popover";
import { styled } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import { useEffect, useMemo, useRef, useState } from "react";
import type { DocEntity, FolderEntity, TagEntity } from "../../../sdk/index.ts";
import { changeNotePath } from "../../viewkit/dropMoves.ts";
import type { TreeItem } from "../../uikit/tree/treeRows.ts";
import { TreeView } from "../../uikit/tree/TreeView.tsx";
import type { AppStore } from "../../store/AppStore.ts";
import { getFolderDisplayName } from "../../store/folders/folderNames.ts";
import { locationChain } from "../../store/folders/folderTree.ts";
import type { MessageId } from "../../texts/AppMessages.ts";
import { useText } from "../../texts/useText.ts";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { DialogButton, DialogFooter, DialogTitle } from "../../uikit/dialogs/dialogKit.tsx";
import { SearchBox } from "../../uikit/inputs/SearchBox.tsx";
import { filterPlaces } from "./filterPlaces.ts";
import { PlacePopover } from "./PlacePopover.tsx";

const Header = styled("div")({
  display: "flex",
  alignItems: "center",
  justifyContent: "space-between",
  gap: 12,
  whiteSpace: "nowrap",
  "& .search": { width: 256 },
});

const Places = styled("div")(({ theme }) => ({
  height: "min(480px, 100vh - 180px)",
  marginTop: 12,
  overflowY: "auto",
  scrollbarWidth: "thin",
  isolation: "isolate",
  "& .nothing": { padding: 48, color: theme.color.infoText, textAlign: "center" },
}));

const Footer = styled(DialogFooter)({ marginTop: 12 });

interface MoveNotePopoverProps {
  open: boolean;
  onClose: () => void;
  titleID: MessageId;
  anchorPosition: PopoverPosition | undefined;
  curNotes: readonly DocEntity[];
}

/** Where a single note is now, and the places to open so that this shows. */
function presentPlace({ isPersonalKb, trees }: AppStore, [note, ...others]: readonly DocEntity[]) {
  if (!note || others.length > 0) return { id: undefined, expandedIds: [] };
  if (isPersonalKb) return { id: note.category, expandedIds: locationChain(note.category).slice(1, -1) };
  const tag = trees.getTag(note.tags ?? "");
  return { id: tag?.tagGuid, expandedIds: tag ? trees.getTagFullParents(tag).map(({ tagGuid }) => tagGuid) : [] };
}

const PlaceChooser = observer(function PlaceChooser({ titleID, curNotes, onClose }: MoveNotePopoverProps) {
  const store = useAppStore();
  const text = useText();
  const [present] = useState(() => presentPlace(store, curNotes));
  const [chosenId, setChosenId] = useState(present.id);
  const [expandedIds, setExpandedIds] = useState(present.expandedIds);
  const [search, setSearch] = useState("");
  const tree = useRef<HTMLDivElement>(null);
  const places = store.isPersonalKb ? store.trees.folders : store.trees.tags;

  const items = useMemo(() => {
    const toItem = (place: FolderEntity | TagEntity): TreeItem => ({
      ...("location" in place
        ? { id: place.location, label: getFolderDisplayName(text, place) }
        : { id: place.tagGuid, label: place.name }),
      children: place.children?.map(toItem),
    });
    return filterPlaces<FolderEntity | TagEntity>(places, search).map(toItem);
  }, [places, search, text]);

  const focusTree = () => tree.current?.querySelector<HTMLElement>("[tabindex='0']")?.focus();
  useEffect(focusTree, []);

  const moveTo = (id: string | undefined) => {
    toastOnError(changeNotePath(store, curNotes, store.isPersonalKb ? { category: id } : { tags: id }));
    onClose();
  };

  return (
    <>
      <Header>
        <DialogTitle id={titleID} />
        <SearchBox
          className="search"
          showPlaceholderAlways
          placeholder={text("common.searchFolders")}
          onChange={(event) => setSearch(event.target.value)}
          onSearch={focusTree}
          onExitSearch={() => setSearch("")}
        />
      </Header>
      <Places ref={tree}>
        {items.length === 0 ? (
          <div className="nothing">{text("select.noResult")}</div>
        ) : (
          <TreeView
            picker
            label={text(titleID)}
            items={items}
            selectedId={chosenId}
            expandedIds={expandedIds}
            onExpand={setExpandedIds}
            onSelect={({ id }) => setChosenId(id)}
            onAccept={({ id }) => moveTo(id)}
          />
        )}
      </Places>
      <Footer>
        <DialogButton id="button.move" disabled={!chosenId} onClick={() => moveTo(chosenId)} />
      </Footer>
    </>
  );
});

/** Moves notes to a folder of the current knowledge base; a team's folders are its tags. */
export function MoveNotePopover(props: MoveNotePopoverProps) {
  const text = useText();
  if (!props.open) return null;
  return (
    <PlacePopover
      id="move-note-popover"
      label={text(props.titleID)}
      width={400}
      anchorPosition={props.anchorPosition}
      onClose={props.onClose}
    >
      <PlaceChooser {...props} />
    </PlacePopover>
  );
}
