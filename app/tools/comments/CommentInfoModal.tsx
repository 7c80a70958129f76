import { styled } from "@mui/material/styles";
import { MessageSquarePlus } from "lucide-react";
import { PanelTitle } from "../../editorext/toolbarKit/panelParts.tsx";
import { type PanelProps, ToolbarPanel } from "../../editorext/toolbarKit/ToolbarPanel.tsx";
import { useText } from "../../texts/useText.ts";

const Hint = styled("div")(({ theme }) => ({
  display: "grid",
  placeContent: "center",
  justifyItems: "center",
  height: 400,
  fontSize: 14,
  "& svg": { width: 66, height: 66, color: theme.color.menuItemIcon, strokeWidth: 1 },
  "& mark": { borderBottom: "2px solid #FFC328", backgroundColor: "#FFC32840", color: "inherit" },
}));

/** Tells how a co-edited note gets its first comment. */
export function CommentInfoModal(panel: PanelProps) {
  const text = useText();
  return (
    <ToolbarPanel {...panel} label={text("toolbar.comment")}>
      <PanelTitle>{text("note.comment", { count: "" })}</PanelTitle>
      <Hint>
        <MessageSquarePlus />
        <p>
          {text("note.commentInfoStart")} <mark>{text("note.commentInfoEnd")}</mark>
        </p>
      </Hint>
    </ToolbarPanel>
  );
}
