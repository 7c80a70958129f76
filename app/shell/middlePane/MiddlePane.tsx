import { styled } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { WindowHeader } from "../../uikit/window/WindowHeader.tsx";
import { NewNoteButton } from "./NewNoteButton.tsx";
import { NoteListContainer } from "./NoteListContainer.tsx";
import { NoteSearchBar } from "./NoteSearchBar.tsx";
import { TrashHeader } from "./TrashHeader.tsx";
import { lazyComponent } from "../../uikit/lazyComponent.ts";

const MessageList = lazyComponent(async () => (await import("../../account/messages/MessageList.tsx")).MessageList);

const Pane = styled("section")(({ theme }) => ({
  position: "relative",
  display: "flex",
  flexDirection: "column",
  height: "100%",
  contain: "strict",
  backgroundColor: theme.backgroundColor.middlePane,
}));

const FloatingNewNoteButton = styled(NewNoteButton)({ position: "absolute", right: 16, bottom: 56, zIndex: 10 });

/** The pane of the note list. */
export const MiddlePane = observer(function MiddlePane() {
  const { noteList, category } = useAppStore();
  const text = useText();
  const { isMobile } = window.orvApp;
  const { type } = noteList.notesOptions;
  const showsMessages = category.selectedCategoryItem?.type === "message" && type !== "searchResult";
  return (
    <Pane className="orvella-middle-pane" aria-label={text("noteList.label")}>
      {!isMobile && <WindowHeader withDragLayer />}
      {type === "trash" && !showsMessages ? <TrashHeader /> : <NoteSearchBar />}
      {showsMessages ? <MessageList /> : <NoteListContainer />}
      {isMobile && <FloatingNewNoteButton />}
    </Pane>
  );
});
