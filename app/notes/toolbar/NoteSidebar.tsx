import { styled } from "@mui/material/styles";
import type { Ref } from "react";
import type { WordCounterHandle } from "../../editorext/wordCounter/WordCounter.tsx";
import type { TabExtraData } from "../../store/tabs/tabList.ts";
import { NoteSubToolbar } from "./NoteSubToolbar.tsx";
import { NoteToolbar } from "./NoteToolbar.tsx";

const Column = styled("div")(({ theme }) => ({
  position: "absolute",
  top: 0,
  right: theme.editor.rightSidebarRight,
  bottom: 40,
  zIndex: 100,
  display: "flex",
  flexDirection: "column",
  justifyContent: "space-between",
  width: theme.editor.rightSidebarWidth,
  // In a low window it scrolls. That would cut off a long word count, which the padding has room for.
  marginRight: -8,
  paddingInline: 8,
  overflow: "hidden auto",
  scrollbarWidth: "none",
  pointerEvents: "none",
  "& > *": { display: "grid", justifyItems: "center", gap: 4, marginTop: 16, pointerEvents: "auto" },
}));

interface NoteSidebarProps {
  /** What the side pane shows. */
  dockedType: TabExtraData["type"];
  wordCounterRef: Ref<WordCounterHandle>;
  /** For a view that has neither the focus nor the typewriter mode. */
  hideFocusButton?: boolean;
}

/** The column of tools at the right edge of a note. */
export function NoteSidebar({ dockedType, wordCounterRef, hideFocusButton }: NoteSidebarProps) {
  return (
    <Column>
      <NoteToolbar dockedType={dockedType} />
      <NoteSubToolbar wordCounterRef={wordCounterRef} hideFocusButton={hideFocusButton} />
    </Column>
  );
}
