import { styled } from "@mui/material/styles";

const Box = styled("div")({
  position: "fixed",
  zIndex: 999_999,
  boxSizing: "border-box",
  width: 196,
  padding: "7px 12px",
  overflow: "hidden",
  borderRadius: 7,
  color: "#F0F0F0",
  backgroundColor: "rgba(60, 66, 82, 0.85)",
  fontSize: 13,
  textOverflow: "ellipsis",
  whiteSpace: "nowrap",
  pointerEvents: "none",
});

/** Follows the pointer while a folder or a tag is dragged. */
export function TreeItemDragPreview({ name, top, left }: { name: string; top: number; left: number }) {
  return <Box style={{ top, left }}>{name}</Box>;
}
