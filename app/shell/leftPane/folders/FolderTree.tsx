import { sumBy } from "es-toolkit";
import { observer } from "mobx-react-lite";
import { useMemo, useState } from "react";
import type { FolderEntity } from "../../../../sdk/index.ts";
import { categoryIdOf, ROOT_FOLDER } from "../../../store/categoryItem.ts";
import { createFolder, renameFolder } from "../../../store/folders/folderActions.ts";
import { getFolderDisplayName } from "../../../store/folders/folderNames.ts";
import { verifyBrotherFolderName, verifyChildFolderName } from "../../../store/folders/verifyFolderName.ts";
import { useText } from "../../../texts/useText.ts";
import { useAppStore } from "../../../store/useAppStore.ts";
import { NamePopover } from "../../../tools/places/NamePopover.tsx";
import type { ContextMenuPosition } from "../../../uikit/controls/ContextMenu.tsx";
import { asDragData, createFolderDragItemId, type DragData } from "../../../viewkit/dragData.ts";
import { toastOnError } from "../../../uikit/notices/toast.ts";
import { DropGroup, type DropMode } from "../../../uikit/dnd/DropGroup.tsx";
import { chooseCategory } from "../chooseCategory.ts";
import { countText, rootCountText } from "../tree/countText.ts";
import { rootIcon } from "../tree/treeIcons.tsx";
import type { TreeItem } from "../../../uikit/tree/treeRows.ts";
import { type TreeContextMenuState, TreeView } from "../../../uikit/tree/TreeView.tsx";
import { FolderTreeMenu } from "./FolderTreeMenu.tsx";

function dropMode(dragItemData: unknown): DropMode {
  const type = asDragData(dragItemData)?.type;
  if (type === "noteList") return "onlyCombine";
  return type === "folderList" ? "enableCombine" : "disabled";
}

function useFolderItems(holdsSelection: boolean): TreeItem<FolderEntity>[] {
  const {
    trees: { folders },
    display: { showNotesCount, showSubfolderNotes },
  } = useAppStore();
  const text = useText();
  const children = useMemo(() => {
    const toItem = (folder: FolderEntity): TreeItem<FolderEntity> => ({
      id: folder.location,
      label: getFolderDisplayName(text, folder),
      labelSub: showNotesCount ? countText(folder, showSubfolderNotes) : undefined,
      dragItemId: createFolderDragItemId(folder),
      dragItemData: { type: "folderList", folder } satisfies DragData,
      value: folder,
      children: folder.children?.map(toItem),
    });
    return folders.map(toItem);
  }, [folders, showNotesCount, showSubfolderNotes, text]);

  const labelSub = showNotesCount ? rootCountText(sumBy(folders, (folder) => folder.noteCount)) : undefined;
  return useMemo(
    () => [
      {
        id: ROOT_FOLDER,
        isRoot: true,
        label: text("label.allNotes"),
        labelSub,
        icon: rootIcon("notes", holdsSelection),
        className: "orvella-folder-tree-root-item",
        children,
      },
    ],
    [children, holdsSelection, labelSub, text],
  );
}

/** The folders of the personal knowledge base under "All Notes". */
export const FolderTree = observer(function FolderTree() {
  const store = useAppStore();
  const { trees, category } = store;
  const text = useText();
  const [menu, setMenu] = useState<TreeContextMenuState<FolderEntity>>();
  const [creating, setCreating] = useState<{ parent: FolderEntity | undefined; position: ContextMenuPosition }>();
  const [edited, setEdited] = useState<FolderEntity>();
  const selectedId = categoryIdOf(category.selectedCategoryItem, "folder");
  const items = useFolderItems(selectedId !== undefined);

  const startRename = (folder: FolderEntity) => {
    void category.setSelectedCategoryItem({ type: "folder", id: folder.location });
    setEdited(folder);
  };

  return (
    <>
      <DropGroup dropGroupId="folder-tree" modeFor={dropMode}>
        <TreeView
          label={text("label.allNotes")}
          className="orvella-folder-tree"
          itemClassName="orvella-folder-tree-item orvella-tree-item"
          items={items}
          selectedId={selectedId}
          busyId={categoryIdOf(category.queryingNotesCategoryItem, "folder")}
          commandId={(menu?.value ?? creating?.parent)?.location}
          expandedIds={trees.expandedFolders}
          onExpand={trees.setExpandedFolders}
          onSelect={({ id }) => chooseCategory(store, { type: "folder", id })}
          onContextMenu={setMenu}
          create={{ label: text("title.new.folder"), onClick: (parent, position) => setCreating({ parent, position }) }}
          edit={
            edited && {
              id: edited.location,
              verify: (name) => verifyBrotherFolderName(name, edited, trees.folders, text),
              onSubmit(name) {
                const renaming = renameFolder(store, edited, name);
                toastOnError(renaming);
                return renaming;
              },
              onClose: () => setEdited(undefined),
            }
          }
        />
      </DropGroup>
      {menu && (
        <FolderTreeMenu
          menu={menu}
          onClose={() => setMenu(undefined)}
          onCreate={() => setCreating({ parent: menu.value, position: menu.popoverPosition })}
          onRename={startRename}
        />
      )}
      {creating && (
        <NamePopover
          id="new-folder-popover"
          title={text("title.new.folder")}
          anchorPosition={creating.position}
          verify={(name) => verifyChildFolderName(name, creating.parent, trees.folders, text)}
          onSubmit={(name) => createFolder(store, name, creating.parent)}
          onClose={() => setCreating(undefined)}
        />
      )}
    </>
  );
});
