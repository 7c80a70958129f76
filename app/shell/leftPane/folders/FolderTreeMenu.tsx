import MenuItem from "@mui/material/MenuItem";
import { observer } from "mobx-react-lite";
import type { FolderEntity } from "../../../../sdk/index.ts";
import { deleteFolder, stepFolder } from "../../../store/folders/folderActions.ts";
import type { MessageId } from "../../../texts/AppMessages.ts";
import { useText } from "../../../texts/useText.ts";
import { logFailure } from "../../../uikit/notices/logFailure.ts";
import { toastOnError } from "../../../uikit/notices/toast.ts";
import { useAppStore } from "../../../store/useAppStore.ts";
import { ImportSubMenu } from "../../../tools/imports/ImportSubMenu.tsx";
import { ContextMenu } from "../../../uikit/controls/ContextMenu.tsx";
import type { TreeContextMenuState } from "../../../uikit/tree/TreeView.tsx";
import { useDeleteConfirmation } from "../tree/useDeleteConfirmation.ts";

interface FolderTreeMenuProps {
  /** Without a folder it is the root's. */
  menu: TreeContextMenuState<FolderEntity>;
  onClose: () => void;
  onCreate: () => void;
  onRename: (folder: FolderEntity) => void;
}

export const FolderTreeMenu = observer(function FolderTreeMenu({
  menu,
  onClose,
  onCreate,
  onRename,
}: FolderTreeMenuProps) {
  const store = useAppStore();
  const { favoriteList } = store;
  const text = useText();
  const confirmDelete = useDeleteConfirmation("folderMenu.deleteConfirmTitle");
  const folder = menu.value;

  const entry = (id: MessageId, action?: () => void) => (
    <MenuItem
      key={id}
      disabled={!action}
      onClick={() => {
        onClose();
        action?.();
      }}
    >
      {text(id)}
    </MenuItem>
  );

  return (
    <ContextMenu id="context-menu-folder-tree" position={menu.position} onClose={onClose}>
      {entry("folderMenu.createSubFolder", onCreate)}
      {folder && [
        !folder.isSystemFolder && entry("folderMenu.rename", () => onRename(folder)),
        favoriteList.favorites.some(({ guid }) => guid === folder.location)
          ? entry("folderMenu.addedToShortcuts")
          : entry("folderMenu.addToShortcuts", () =>
              logFailure(
                favoriteList.addFavorite(folder.kbGuid, folder.location, "folder"),
                "Failed to add a favorite",
              ),
            ),
        entry("folderMenu.moveUp", () => toastOnError(stepFolder(store, folder, "up"))),
        entry("folderMenu.moveDown", () => toastOnError(stepFolder(store, folder, "down"))),
        !folder.isSystemFolder && entry("folderMenu.delete", () => confirmDelete(() => deleteFolder(store, folder))),
        <ImportSubMenu key="import" location={folder.location} onClose={onClose} />,
      ]}
    </ContextMenu>
  );
});
