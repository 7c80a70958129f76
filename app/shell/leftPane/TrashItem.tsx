import { observer } from "mobx-react-lite";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { chooseCategory } from "./chooseCategory.ts";
import { rootIcon } from "./tree/treeIcons.tsx";
import { TreeView } from "../../uikit/tree/TreeView.tsx";

const ID = "Trash";

/** The entry of the current knowledge base's trash. */
export const TrashItem = observer(function TrashItem() {
  const store = useAppStore();
  const label = useText()("category.trash");
  const selected = store.category.isTrashCategory();
  return (
    <TreeView
      label={label}
      items={[{ id: ID, isRoot: true, label, icon: rootIcon("trash", selected), className: "orvella-trash" }]}
      selectedId={selected ? ID : undefined}
      busyId={store.category.queryingNotesCategoryItem?.type === "trash" ? ID : undefined}
      onSelect={() => chooseCategory(store, { type: "trash", id: "" })}
    />
  );
});
