import type { MessageId } from "../../../texts/AppMessages.ts";
import { useConfirmedRequest } from "../../../uikit/notices/useRequest.ts";

/** Asks before a folder or a tag is deleted. */
export function useDeleteConfirmation(titleId: MessageId): (remove: () => Promise<void>) => void {
  const ask = useConfirmedRequest();
  return (remove) =>
    ask(
      {
        titleId,
        contentId: "folderMenu.deleteContent",
        confirmationId: "folderMenu.deleteConfirmDelete",
        dangerousConfirm: true,
      },
      remove,
    );
}
