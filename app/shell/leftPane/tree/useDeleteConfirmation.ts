import type { MessageId } from "../../../texts/AppMessages.ts";
import { useConfirmDialog } from "../../../uikit/dialogs/useConfirmDialog.ts";
import { reportTreeFailure } from "./reportTreeFailure.ts";

/** Asks before a folder or a tag is deleted. After a failure the question stays open, for another try. */
export function useDeleteConfirmation(titleId: MessageId): (remove: () => Promise<void>) => void {
  const dialog = useConfirmDialog();

  const confirm = async (remove: () => Promise<void>) => {
    dialog.setLoading(true);
    try {
      await remove();
      dialog.close();
    } catch (err) {
      reportTreeFailure(err);
      dialog.setLoading(false);
    }
  };

  return (remove) =>
    dialog.show({
      titleId,
      contentId: "folderMenu.deleteContent",
      confirmationId: "folderMenu.deleteConfirmDelete",
      dangerousConfirm: true,
      onConfirmation: () => void confirm(remove),
    });
}
