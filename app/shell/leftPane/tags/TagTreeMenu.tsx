import MenuItem from "@mui/material/MenuItem";
import { observer } from "mobx-react-lite";
import type { TagEntity } from "../../../../sdk/index.ts";
import type { MessageId } from "../../../texts/AppMessages.ts";
import { useText } from "../../../texts/useText.ts";
import { logFailure } from "../../../uikit/notices/logFailure.ts";
import { useAppStore } from "../../../store/useAppStore.ts";
import { ContextMenu, type ContextMenuPosition } from "../../../uikit/controls/ContextMenu.tsx";
import { useDeleteConfirmation } from "../tree/useDeleteConfirmation.ts";
import { deleteTag } from "./tagActions.ts";
import { tagTexts } from "./tagTexts.ts";

interface TagTreeMenuProps {
  tag: TagEntity;
  position: ContextMenuPosition;
  onClose: () => void;
  onCreate: () => void;
  onRename: (tag: TagEntity) => void;
}

/** Only super users change a team's folders. */
export const TagTreeMenu = observer(function TagTreeMenu({
  tag,
  position,
  onClose,
  onCreate,
  onRename,
}: TagTreeMenuProps) {
  const store = useAppStore();
  const text = useText();
  const texts = tagTexts(store.isPersonalKb);
  const confirmDelete = useDeleteConfirmation("noteList.deleteConfirmTitle");

  const entry = (id: MessageId, action: () => void) => (
    <MenuItem
      key={id}
      onClick={() => {
        onClose();
        action();
      }}
    >
      {text(id)}
    </MenuItem>
  );

  return (
    <ContextMenu id="context-menu-tag-tree" position={position} onClose={onClose}>
      {store.kb?.kb.isSuper && [
        entry(texts.newChild, onCreate),
        entry(texts.remove, () => confirmDelete(() => deleteTag(store, tag))),
        entry(texts.rename, () => onRename(tag)),
      ]}
      {entry("tag.addToShortcuts", () =>
        logFailure(store.favoriteList.addFavorite(tag.kbGuid, tag.tagGuid, "tag"), "Failed to add a favorite"),
      )}
    </ContextMenu>
  );
});
