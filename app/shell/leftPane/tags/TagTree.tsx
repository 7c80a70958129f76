import { styled } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import { useMemo, useState } from "react";
import type { TagEntity } from "../../../../sdk/index.ts";
import { categoryIdOf, ROOT_TAG_ITEM_ID } from "../../../store/categoryItem.ts";
import { useText } from "../../../texts/useText.ts";
import { logFailure } from "../../../uikit/notices/logFailure.ts";
import { toastOnError } from "../../../uikit/notices/toast.ts";
import { useAppStore } from "../../../store/useAppStore.ts";
import { NewTagPopover } from "../../../tools/places/NewTagPopover.tsx";
import type { ContextMenuPosition } from "../../../uikit/controls/ContextMenu.tsx";
import { asDragData, createTagDragItemId, type DragData } from "../../../viewkit/dragData.ts";
import { DropGroup, type DropMode } from "../../../uikit/dnd/DropGroup.tsx";
import { chooseCategory } from "../chooseCategory.ts";
import { countText, rootCountText } from "../tree/countText.ts";
import { rootIcon } from "../tree/treeIcons.tsx";
import type { TreeItem } from "../../../uikit/tree/treeRows.ts";
import { type TreeContextMenuState, TreeView } from "../../../uikit/tree/TreeView.tsx";
import { renameTag, showNewTag } from "./tagActions.ts";
import { tagTexts } from "./tagTexts.ts";
import { TagTreeMenu } from "./TagTreeMenu.tsx";

const LoadingLine = styled("div")(({ theme }) => ({ padding: "6px 0 6px 44px", color: theme.color.leftPaneSecondary }));

function dropMode(dragItemData: unknown, isPersonalKb: boolean): DropMode {
  const type = isPersonalKb ? undefined : asDragData(dragItemData)?.type;
  if (type === "noteList") return "onlyCombine";
  return type === "tagList" ? "enableCombine" : "disabled";
}

function useTagItems(personal: boolean, holdsSelection: boolean): TreeItem<TagEntity>[] {
  const {
    kb,
    trees: { tags },
    display: { showNotesCount, showSubfolderNotes },
  } = useAppStore();
  const text = useText();
  const counted = showNotesCount && !personal;
  const children = useMemo(() => {
    const toItem = (tag: TagEntity): TreeItem<TagEntity> => ({
      id: tag.tagGuid,
      label: tag.name,
      labelSub: counted ? countText(tag, showSubfolderNotes) : undefined,
      dragItemId: createTagDragItemId(tag, personal),
      dragItemData: { type: "tagList", tag } satisfies DragData,
      value: tag,
      children: tag.children?.map(toItem),
    });
    return tags.map(toItem);
  }, [tags, counted, personal, showSubfolderNotes]);

  const labelSub = counted ? rootCountText(kb?.kb.noteCount ?? 0) : undefined;
  return useMemo(
    () => [
      {
        id: ROOT_TAG_ITEM_ID,
        isRoot: true,
        label: text(tagTexts(personal).root),
        labelSub,
        icon: rootIcon(personal ? "tags" : "notes", holdsSelection),
        className: "orvella-tag-tree-root-item",
        children,
      },
    ],
    [children, holdsSelection, labelSub, personal, text],
  );
}

/** The tags of the current knowledge base. In a team or group they are its folders. */
export const TagTree = observer(function TagTree() {
  const store = useAppStore();
  const { trees, category } = store;
  const text = useText();
  const [menu, setMenu] = useState<TreeContextMenuState<TagEntity>>();
  const [creating, setCreating] = useState<{ parent: TagEntity | undefined; position: ContextMenuPosition }>();
  const [edited, setEdited] = useState<TagEntity>();
  const personal = store.isPersonalKb || !store.kb;
  const texts = tagTexts(personal);
  const selectedId = categoryIdOf(category.selectedCategoryItem, "tag");
  const items = useTagItems(personal, selectedId !== undefined);

  const startRename = (tag: TagEntity) => {
    void category.setSelectedCategoryItem({ type: "tag", id: tag.tagGuid });
    setEdited(tag);
  };

  const verifyName = (tag: TagEntity, name: string) => {
    const namesake = trees.hasSameChildTag(tag.parentGuid, name.trim());
    return namesake && namesake.tagGuid !== tag.tagGuid ? text(texts.duplicate) : "";
  };

  return (
    <>
      <DropGroup dropGroupId="tag-tree" modeFor={(data) => dropMode(data, personal)}>
        <TreeView
          label={text(texts.root)}
          className="orvella-tag-tree"
          itemClassName="orvella-tag-tree-item orvella-tree-item"
          items={items}
          selectedId={selectedId}
          busyId={categoryIdOf(category.queryingNotesCategoryItem, "tag")}
          commandId={(menu?.value ?? creating?.parent)?.tagGuid}
          expandedIds={trees.expandedTags}
          expandRootOnClick={personal}
          onExpand={trees.setExpandedTags}
          onSelect={({ id }) => chooseCategory(store, { type: "tag", id })}
          onContextMenu={setMenu}
          create={
            store.kb?.kb.isSuper
              ? { label: text(texts.newTitle), onClick: (parent, position) => setCreating({ parent, position }) }
              : undefined
          }
          edit={
            edited && {
              id: edited.tagGuid,
              verify: (name) => verifyName(edited, name),
              onSubmit(name) {
                const renaming = renameTag(store, edited, name.trim());
                toastOnError(renaming);
                return renaming;
              },
              onClose: () => setEdited(undefined),
            }
          }
        />
      </DropGroup>
      {store.initializingKb && trees.expandedTags.includes(ROOT_TAG_ITEM_ID) && (
        <LoadingLine>{text("common.loading")}</LoadingLine>
      )}
      {menu?.value && (
        <TagTreeMenu
          tag={menu.value}
          position={menu.position}
          onClose={() => setMenu(undefined)}
          onCreate={() => setCreating({ parent: menu.value, position: menu.popoverPosition })}
          onRename={startRename}
        />
      )}
      {creating && (
        <NewTagPopover
          titleID={texts.newTitle}
          parentTag={creating.parent?.tagGuid}
          anchorPosition={creating.position}
          onCreated={(tag) => logFailure(showNewTag(store, tag), "Failed to show a new tag")}
          onClose={() => setCreating(undefined)}
        />
      )}
    </>
  );
});
