import Badge from "@mui/material/Badge";
import { observer } from "mobx-react-lite";
import { categoryIdOf, MESSAGES_ITEM_ID } from "../../store/categoryItem.ts";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { chooseCategory } from "./chooseCategory.ts";
import { rootIcon } from "./tree/treeIcons.tsx";
import { TreeView } from "../../uikit/tree/TreeView.tsx";

/** The entry of the user's messages. On the desktop it appears once the user has turned to them. */
export const MessagesItem = observer(function MessagesItem() {
  const store = useAppStore();
  const { category, messageList } = store;
  const label = useText()("category.messages");
  const selectedId = categoryIdOf(category.selectedCategoryItem, "message");
  if (!window.orvApp.isMobile && !selectedId && !messageList.showMessagesItem) return null;

  const icon = rootIcon("messages", !!selectedId);
  const unread = messageList.unreadMessagesCount;
  const secondary = unread > 0 && <Badge color="secondary" badgeContent={unread} sx={{ marginRight: "16px" }} />;
  return (
    <TreeView
      label={label}
      items={[{ id: MESSAGES_ITEM_ID, isRoot: true, label, icon, secondary, className: "orvella-my-messages" }]}
      selectedId={selectedId}
      busyId={categoryIdOf(category.queryingNotesCategoryItem, "message")}
      onSelect={({ id }) => chooseCategory(store, { type: "message", id })}
    />
  );
});
