import { keyframes, styled } from "@mui/material/styles";

export const ROW_HEIGHT_PX = 32;

const appear = keyframes({ from: { opacity: 0, translate: "20px 0" } });

/** The looks of a tree and of all its rows, which compute no styles of their own. */
export const TreeFrame = styled("div")(({ theme }) => ({
  position: "relative",
  fontSize: 14,
  userSelect: "none",
  "& [role=treeitem]": { position: "absolute", insetInline: 0, height: ROW_HEIGHT_PX, outline: 0, cursor: "pointer" },
  "& .appearing": { "@media not (prefers-reduced-motion)": { animation: `${appear} 0.2s ease-out` } },
  "& .item-content": { position: "relative", display: "flex", alignItems: "center", height: "100%" },
  "& .item-label": {
    display: "flex",
    flex: 1,
    alignItems: "center",
    gap: 4,
    minWidth: 0,
    height: "100%",
    paddingInline: 4,
  },
  "& .orvella-label": { overflow: "hidden", textOverflow: "ellipsis", whiteSpace: "pre" },
  "& .label-sub": { flex: "none", color: theme.color.leftPaneSecondary, fontSize: 12 },
  "& .secondary": { display: "flex", flex: "none", alignItems: "center", marginLeft: "auto" },
  "& .expand-icon, & .orvella-label-icon, & .create-button": {
    display: "grid",
    flex: "none",
    placeItems: "center",
    width: 24,
    height: 24,
  },
  "& .orvella-label-icon .MuiSvgIcon-root": { fontSize: 21 },
  "& .expand-icon svg": { opacity: 0.7, transition: "rotate 0.15s" },
  "& [aria-expanded=true] .expand-icon svg": { rotate: "90deg" },
  "& button": { padding: 0, border: 0, borderRadius: 5, color: "inherit", background: "none", cursor: "inherit" },
  "& button:hover": { backgroundColor: theme.backgroundColor.leftPaneSelectedItem },
  "& .create-button svg": { fontSize: 20 },
  // Hidden buttons take no room, which a narrow pane needs for its labels.
  "& [role=treeitem]:not(:hover, .tree-root) .create-button, .orv-dragging & button": { display: "none" },
  "@media (hover: hover)": {
    "& .tree-root .create-button": { width: 0, overflow: "hidden" },
    // Tab can't go to what the row hides as it loses the focus. Safari doesn't notice the pointer in a :not() with :has().
    "& .tree-root:is(:hover, :focus-visible, :has(:focus-visible), .tree-item-selected) .create-button": { width: 24 },
  },
  "& .tree-root .item-label": { paddingLeft: 4 },
  "& .tree-item-selected": { color: "#FFFFFF" },
  "& :is(:focus-visible, .command-item) > .item-content::before": {
    content: '""',
    position: "absolute",
    inset: "0 0 0 4px",
    zIndex: -1,
    borderRadius: 7,
    backgroundColor: theme.backgroundColor.leftPaneActiveItem,
  },
  "& :focus-visible > .item-content::before": { boxShadow: `inset 0 0 0 1px ${theme.borderColor.active}` },
  "& .is-dragging": { opacity: 0.2 },
  "& .is-drop-inner": { color: "#448aff" },
  "& input": {
    flex: 1,
    width: 0,
    padding: 0,
    border: 0,
    outline: 0,
    color: "inherit",
    background: "none",
    font: "inherit",
  },

  "&.picker .tree-item-selected": { color: "inherit", fontWeight: 600 },
  "&.picker .item-content": { borderRadius: 6 },
  "&.picker .item-content:hover": { backgroundColor: theme.backgroundColor.leftPaneDialogButtonActive },
  "&.picker .secondary": { paddingRight: 6, color: theme.color.primaryActive },
  "&.picker .expand-icon:empty::before": { content: '""', width: 6, height: 6, borderRadius: 3, background: "#C0D2EB" },
}));
