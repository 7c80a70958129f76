import { styled } from "@mui/material/styles";
import { ROW_LEAVE_MS } from "../../store/slices/NoteListSlice.ts";

const oneLine = { overflow: "hidden", textOverflow: "ellipsis", whiteSpace: "nowrap" } as const;

/** The looks of all rows, as one rule set on the list: drawing a row then computes no style. */
export const RowStyles = styled("div")(({ theme }) => ({
  display: "flex",
  flex: 1,
  flexDirection: "column",
  minHeight: 0,
  userSelect: "none",

  "& .orvella-note-item": {
    interpolateSize: "allow-keywords",
    // Few notes are stored before it shows.
    "&.changing": { opacity: 0.4, cursor: "progress", transition: "opacity 0.1s 0.15s" },
    "&.leaving": { height: 1, overflow: "hidden", opacity: 0, transition: `all ${ROW_LEAVE_MS}ms` },
  },
  "& .item-divider": { height: 1, margin: "0 12px", backgroundColor: theme.backgroundColor.noteListUnderLine },
  "& .orvella-note-item-container": {
    position: "relative",
    padding: "10px 12px 12px",
    borderRadius: 8,
    color: theme.color.noteListSecondary,
    fontSize: 12,
    lineHeight: "18px",
    "&.single-line": { paddingBlock: 8 },
  },
  "&:not(.dragging) .orvella-note-item-container:hover, & .virtual-list-item-focused .orvella-note-item-container": {
    backgroundColor: theme.backgroundColor.middlePaneItemHover,
  },
  "&&& .orvella-note-item-container.selected": { backgroundColor: theme.backgroundColor.middlePaneSelectedItem },
  "& .command-target:not(.selected)": { outline: "2px solid #448AFF", outlineOffset: -2, borderRadius: 6 },

  "& .pin": { position: "absolute", top: 3, left: 3, display: "flex", "& svg": { fontSize: 18 } },
  "& .orvella-note-item-title": {
    display: "flex",
    alignItems: "center",
    gap: 6,
    height: 22,
    "& > svg": { flex: "none" },
  },
  "& .orvella-note-item-title-text": {
    ...oneLine,
    flex: 1,
    color: theme.color.noteListTitle,
    fontSize: 14,
    fontWeight: 500,
    lineHeight: "22px",
    "&.untitled": { color: "inherit" },
  },
  "& .row-button": {
    display: "flex",
    flex: "none",
    margin: "0 -4px",
    padding: 4,
    border: 0,
    borderRadius: 4,
    color: theme.color.noteTitleIcon,
    background: "none",
    cursor: "pointer",
    "&:hover": { color: theme.color.noteItemIconHover },
    "&.starred": { color: "#F5A623" },
  },
  // Out of the line's flow while hidden, so that a title has the row's whole width.
  "& .hover-visible:not(:focus-visible)": { position: "absolute", right: 12, opacity: 0, pointerEvents: "none" },
  "&:not(.dragging) .orvella-note-item-container:hover .hover-visible": {
    position: "static",
    opacity: 1,
    pointerEvents: "auto",
  },

  "& .orvella-note-item-info": {
    display: "flex",
    alignItems: "center",
    gap: 4,
    marginTop: 2,
    whiteSpace: "nowrap",
    "& svg": { flex: "none", width: 14, height: 14, color: theme.color.noteInfoIcon },
    "& .folder": { ...oneLine, marginLeft: 6 },
  },
  "& .orvella-note-item-abstract": {
    display: "-webkit-box",
    marginTop: 4,
    overflow: "hidden",
    overflowWrap: "anywhere",
    WebkitBoxOrient: "vertical",
    WebkitLineClamp: 2,
  },
  // Its box is there before the picture, or rows would jump as covers arrive.
  "& .orvella-note-item-cover-image": {
    display: "block",
    width: "min(100%, 360px)",
    aspectRatio: "5 / 2",
    marginTop: 8,
    borderRadius: 6,
    objectFit: "cover",
    backgroundColor: theme.backgroundColor.noteListUnderLine,
  },
  "& .top-notes": {
    display: "flex",
    alignItems: "center",
    justifyContent: "space-between",
    width: "100%",
    border: 0,
    background: "none",
    fontFamily: "inherit",
    cursor: "pointer",
  },
}));
