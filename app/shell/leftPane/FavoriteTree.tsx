import MenuItem from "@mui/material/MenuItem";
import { observer } from "mobx-react-lite";
import { useMemo, useState } from "react";
import { type FavoriteEntity, FolderEntity, TagEntity } from "../../../sdk/index.ts";
import { categoryIdOf, ROOT_FAVORITE_ITEM_ID } from "../../store/categoryItem.ts";
import { getFolderDisplayName } from "../../store/folders/folderNames.ts";
import { useText } from "../../texts/useText.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { ContextMenu } from "../../uikit/controls/ContextMenu.tsx";
import { chooseCategory } from "./chooseCategory.ts";
import { folderIcon, rootIcon, tagIcon } from "./tree/treeIcons.tsx";
import type { TreeItem } from "../../uikit/tree/treeRows.ts";
import { type TreeContextMenuState, TreeView } from "../../uikit/tree/TreeView.tsx";

/** The favorite folders and tags, under the item that lists the favorite notes. */
export const FavoriteTree = observer(function FavoriteTree() {
  const store = useAppStore();
  const { personalKbGuid, category, favoriteList } = store;
  const { favorites } = favoriteList;
  const text = useText();
  const [expandedIds, setExpandedIds] = useState<string[]>([]);
  const [menu, setMenu] = useState<TreeContextMenuState<FavoriteEntity>>();
  const selectedId = categoryIdOf(category.selectedCategoryItem, "favorite");
  const holdsSelection = selectedId !== undefined;

  const items = useMemo((): TreeItem<FavoriteEntity>[] => {
    const children = favorites.flatMap((value) => {
      const { obj, guid: id } = value;
      if (obj instanceof FolderEntity) return [{ id, value, label: getFolderDisplayName(text, obj), icon: folderIcon }];
      if (!(obj instanceof TagEntity)) return [];
      return [{ id, value, label: obj.name, icon: obj.kbGuid === personalKbGuid ? tagIcon : folderIcon }];
    });
    const label = text("category.my-favorite");
    const icon = rootIcon("favorites", holdsSelection);
    return [
      { id: ROOT_FAVORITE_ITEM_ID, isRoot: true, label, icon, className: "orvella-fav-tree-root-item", children },
    ];
  }, [favorites, holdsSelection, personalKbGuid, text]);

  const remove = () => {
    setMenu(undefined);
    if (menu?.value) logFailure(favoriteList.removeFavorite(menu.value), "Failed to remove a favorite");
  };

  return (
    <>
      <TreeView
        label={text("category.my-favorite")}
        className="orvella-fav-tree"
        itemClassName="orvella-fav-tree-item orvella-tree-item"
        items={items}
        selectedId={selectedId}
        commandId={menu?.value?.guid}
        expandedIds={expandedIds}
        onExpand={setExpandedIds}
        onSelect={({ id, value }) => chooseCategory(store, { type: "favorite", id, obj: value })}
        onContextMenu={setMenu}
      />
      {menu?.value && (
        <ContextMenu id="context-menu-favorite-tree" position={menu.position} onClose={() => setMenu(undefined)}>
          <MenuItem onClick={remove}>{text("folderMenu.removeShortcuts")}</MenuItem>
        </ContextMenu>
      )}
    </>
  );
});
