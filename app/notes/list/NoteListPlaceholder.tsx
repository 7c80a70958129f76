import { styled } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { classNames } from "../../uikit/classNames.ts";
import { EmptyListImage } from "../../uikit/icons/illustrations.tsx";
import { placeholderTextId } from "./listRules.ts";
import { readListState } from "./readListState.ts";

const Centre = styled("div")(({ theme }) => ({
  display: "flex",
  flex: 1,
  flexDirection: "column",
  alignItems: "center",
  justifyContent: "center",
  gap: 16,
  minHeight: 0,
  padding: "0 16px 96px",
  color: theme.color.noteListSecondary,
  fontSize: 12,
  textAlign: "center",
  outline: 0,
}));

/** What stands in place of an empty list, also for the focus. */
export const NoteListPlaceholder = observer(function NoteListPlaceholder({ className }: { className?: string }) {
  const store = useAppStore();
  const text = useText();
  const textId = placeholderTextId(readListState(store), store.category.selectedCategoryItem);
  return (
    <Centre
      role="group"
      aria-label={text(textId ?? "noteList.label")}
      tabIndex={-1}
      className={classNames("focus-note-list", className)}
    >
      <EmptyListImage />
      {store.noteList.failure ? <span role="alert">{store.noteList.failure}</span> : textId && text(textId)}
    </Centre>
  );
});
