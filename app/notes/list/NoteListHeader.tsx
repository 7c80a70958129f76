import IconButton from "@mui/material/IconButton";
import { styled } from "@mui/material/styles";
import { ListFilter } from "lucide-react";
import { observer } from "mobx-react-lite";
import { useState } from "react";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { classNames } from "../../uikit/classNames.ts";
import { countTextId } from "./listRules.ts";
import { ListOptionsMenu } from "./ListOptionsMenu.tsx";
import { NoteMarkDots } from "./NoteMarkDots.tsx";
import { readListState } from "./readListState.ts";

const Line = styled("div")(({ theme }) => ({
  display: "flex",
  flex: "0 0 32px",
  alignItems: "center",
  padding: "0 12px 0 20px",
  color: theme.color.noteListSecondary,
  fontSize: 12,
  whiteSpace: "nowrap",
  "& [role=status]": { flex: 1, overflow: "hidden", textOverflow: "ellipsis" },
  "& button": { color: "inherit" },
}));

const FilterLabel = styled("div")({
  display: "flex",
  flex: "none",
  alignItems: "center",
  gap: 4,
  width: 0,
  overflow: "hidden",
  opacity: 0,
  visibility: "hidden",
  interpolateSize: "allow-keywords",
  "&.shown": { width: "max-content", marginRight: 6, opacity: 1, visibility: "visible" },
  "&.animated": { transition: "all .3s ease" },
});

/** The line above the list: its filter, its length and the button of its options. */
export const NoteListHeader = observer(function NoteListHeader() {
  const store = useAppStore();
  const text = useText();
  const [menuAnchor, setMenuAnchor] = useState<HTMLElement | null>(null);
  const list = readListState(store);
  const { isIncomplete, failure } = store.noteList;
  const countId = isIncomplete || failure ? undefined : countTextId(list);

  return (
    <Line>
      {/* The stored filter appears with the window; only the user's own changes are animated. */}
      <FilterLabel className={classNames(list.filtered && "shown", !!menuAnchor && "animated")}>
        {text("noteList.filter.result")}
        <NoteMarkDots colors={store.display.filterMarkers} />
      </FilterLabel>
      <div role="status" className="orvella-note-list-count">
        {countId && text(countId, { count: list.count })}
      </div>
      <IconButton
        aria-label={text("noteList.menu")}
        aria-haspopup="menu"
        aria-expanded={!!menuAnchor}
        onClick={(event) => setMenuAnchor(event.currentTarget)}
      >
        <ListFilter size={16} />
      </IconButton>
      <ListOptionsMenu anchor={menuAnchor} onClose={() => setMenuAnchor(null)} />
    </Line>
  );
});
