import MenuItem from "@mui/material/MenuItem";
import { styled } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import { useState } from "react";
import { NoteListPlaceholder } from "../../notes/list/NoteListPlaceholder.tsx";
import { useText } from "../../texts/useText.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import type { ShownMessage } from "../../store/slices/MessagesSlice.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { ContextMenu, type ContextMenuPosition } from "../../uikit/controls/ContextMenu.tsx";
import { TextButton } from "../../uikit/controls/TextButton.tsx";
import { useConfirmDialog } from "../../uikit/dialogs/useConfirmDialog.ts";
import type { ListItem } from "../../uikit/list/ListSelection.ts";
import { type SelectionSource, VirtualList } from "../../uikit/list/VirtualList.tsx";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { MessageListItem } from "./MessageListItem.tsx";
import { getMessageTitle } from "./messageTexts.ts";
import { openMessage } from "./openMessage.ts";

const Header = styled("div")(({ theme }) => ({
  display: "flex",
  flex: "0 0 32px",
  alignItems: "center",
  justifyContent: "space-between",
  gap: 8,
  padding: "0 20px",
  color: theme.color.noteListSecondary,
  fontSize: 12,
  whiteSpace: "nowrap",
}));

const MessageListHeader = observer(function MessageListHeader() {
  const store = useAppStore();
  const text = useText();
  const { messages, unreadMessagesCount: count } = store.messageList;
  const caption = text(store.sync.lastSync ? "messageList.unreadCount" : "noteList.syncingNotes", { count });
  const markAllRead = () => logFailure(store.requireUser().messageApi.markAllRead(), "handleMarkAllRead");
  return (
    <Header>
      <span role="status">{store.loading && messages.length === 0 ? "" : caption}</span>
      <TextButton onClick={markAllRead}>{text("message.markAllRead")}</TextButton>
    </Header>
  );
});

/** The user's messages, which stand in the middle pane in place of the notes. */
export const MessageList = observer(function MessageList() {
  const store = useAppStore();
  const { messages, selectedMessages } = store.messageList;
  const text = useText();
  const dialog = useConfirmDialog();
  const [menu, setMenu] = useState<{ id: number; position: ContextMenuPosition }>();
  const [removedIds, setRemovedIds] = useState<number[]>([]);
  const selectedIds = selectedMessages.map(({ id }) => id);

  const select = (selected: ShownMessage[], source: SelectionSource) => {
    store.messageList.setSelectedMessages(selected);
    // The selection may hold a record from before the last reading of the list.
    const message = selected.length === 1 && messages.find(({ id }) => id === selected[0]?.id);
    if (message && source === "mouse") openMessage(store, message, getMessageTitle(message, text, store.kbs), dialog);
  };

  /** A selected row stands for the whole selection. */
  const remove = async (targetId: number) => {
    const ids = selectedIds.includes(targetId) ? selectedIds : [targetId];
    setMenu(undefined);
    setRemovedIds(ids);
    store.messageList.setSelectedMessages(selectedMessages.filter(({ id }) => !ids.includes(id)));
    try {
      await Promise.all(ids.map((id) => store.requireUser().messageApi.deleteMessage(id)));
    } catch (error) {
      setRemovedIds([]);
      throw error;
    }
  };

  return (
    <>
      <MessageListHeader />
      {messages.length === 0 ? (
        <NoteListPlaceholder />
      ) : (
        <VirtualList<ShownMessage & ListItem>
          autoHideDivider
          className="focus-note-list"
          label={text("category.messages")}
          items={messages}
          nodeIdKey="id"
          selectedItems={selectedMessages}
          onItemsSelect={select}
          onItemMenu={({ id }, { x, y }) => setMenu({ id, position: { left: x - 2, top: y - 4 } })}
          onRenderItem={(_index, message) => (
            <MessageListItem
              message={message}
              selected={selectedIds.includes(message.id)}
              commandTarget={message.id === menu?.id}
              removed={removedIds.includes(message.id)}
            />
          )}
        />
      )}
      {menu && (
        <ContextMenu id="context-menu-message-list" position={menu.position} onClose={() => setMenu(undefined)}>
          <MenuItem onClick={() => toastOnError(remove(menu.id))}>{text("messageList.delete")}</MenuItem>
        </ContextMenu>
      )}
    </>
  );
});
