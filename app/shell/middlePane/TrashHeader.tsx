import Button from "@mui/material/Button";
import IconButton from "@mui/material/IconButton";
import { styled } from "@mui/material/styles";
import { Paperclip } from "lucide-react";
import { observer } from "mobx-react-lite";
import { useState } from "react";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { StyledTooltip } from "../../uikit/controls/StyledTooltip.tsx";
import { useConfirmDialog } from "../../uikit/dialogs/useConfirmDialog.ts";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { DeletedAttachmentsDialog } from "./DeletedAttachmentsDialog.tsx";
import { ShowFoldersButton } from "./ShowFoldersButton.tsx";

const Row = styled("div")(({ theme }) => ({
  display: "flex",
  flex: "0 0 48px",
  alignItems: "center",
  gap: 4,
  padding: `0 12px 0 ${theme.isMobile ? 8 : 20}px`,
  "& h2": {
    margin: 0,
    overflow: "hidden",
    fontSize: 14,
    fontWeight: 500,
    textOverflow: "ellipsis",
    whiteSpace: "nowrap",
  },
  "& .MuiIconButton-root": { color: theme.color.noteListSecondary },
}));

const EmptyButton = styled(Button)(({ theme }) => ({
  flex: "none",
  minWidth: 0,
  marginLeft: "auto",
  padding: "1px 10px",
  borderColor: theme.borderColor.clearButton,
  borderRadius: 14,
  color: theme.color.baseText,
}));

/** Stands in place of the search bar while the list is the trash. */
export const TrashHeader = observer(function TrashHeader() {
  const store = useAppStore();
  const text = useText();
  const confirm = useConfirmDialog();
  const [attachmentsOpen, setAttachmentsOpen] = useState(false);
  const { kb, category } = store;
  if (!kb) return null;

  const emptyTrash = async () => {
    confirm.setLoading(true);
    try {
      await kb.deletedApi.clearDeleted();
    } finally {
      confirm.setLoading(false);
    }
    confirm.close();
    if (category.isTrashCategory()) await category.setSelectedCategoryItem({ type: "trash", id: "" });
  };

  const closeAttachments = () => {
    setAttachmentsOpen(false);
    // Whoever has recovered one looks for it in its note.
    kb.sync();
  };

  const askToEmpty = () =>
    confirm.show({
      titleId: "trashList.emptyConfirmTitle",
      contentId: "trashList.emptyConfirmContent",
      confirmationId: "common.empty",
      dangerousConfirm: true,
      onConfirmation: () => toastOnError(emptyTrash()),
    });

  return (
    <Row>
      <ShowFoldersButton />
      <h2>{text("trash.deletedNotes")}</h2>
      <StyledTooltip title={text("trash.deletedAttachments")} placement="top" disableFocusListener disableInteractive>
        <IconButton onClick={() => setAttachmentsOpen(true)}>
          <Paperclip size={16} />
        </IconButton>
      </StyledTooltip>
      <EmptyButton size="small" variant="outlined" onClick={askToEmpty}>
        {text("common.empty")}
      </EmptyButton>
      <DeletedAttachmentsDialog open={attachmentsOpen} kb={kb.kb} onClose={closeAttachments} />
    </Row>
  );
});
