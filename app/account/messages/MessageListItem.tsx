import { styled } from "@mui/material/styles";
import { Bell, Mail, UserCheck, UserPlus } from "lucide-react";
import { observer } from "mobx-react-lite";
import { MessageType } from "../../../sdk/index.ts";
import { fromNowString } from "../../store/fromNowString.ts";
import { useText } from "../../texts/useText.ts";
import type { ShownMessage } from "../../store/slices/MessagesSlice.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { classNames } from "../../uikit/classNames.ts";
import { MemberAvatar } from "../../viewkit/MemberAvatar.tsx";
import { getMessageLabel, getMessageSender, getMessageTitle } from "./messageTexts.ts";

const Row = styled("div")(({ theme }) => ({
  position: "relative",
  display: "grid",
  gridTemplateColumns: "32px minmax(0, 1fr)",
  gap: 12,
  padding: 12,
  overflow: "hidden",
  borderRadius: 8,
  color: theme.color.noteListSecondary,
  fontSize: 12,
  lineHeight: "18px",
  cursor: "default",
  interpolateSize: "allow-keywords",
  transition: "height .3s, padding .3s, visibility .3s",
  "&:hover": { backgroundColor: theme.backgroundColor.middlePaneItemHover },
  "&.selected": { backgroundColor: theme.backgroundColor.middlePaneSelectedItem },
  "&.command-target": { outline: `1px dashed ${theme.borderColor.active}`, outlineOffset: -1 },
  "&.removed": { height: 1, paddingBlock: 0, visibility: "hidden" },
  "& .item-divider": {
    position: "absolute",
    inset: "0 12px auto",
    height: 1,
    backgroundColor: theme.backgroundColor.noteListUnderLine,
  },
  "& .unread": { position: "absolute", top: 10, left: 8, width: 8, height: 8, borderRadius: 4, background: "#FF5A7B" },
  "& p": { margin: 0, overflow: "hidden", textOverflow: "ellipsis", whiteSpace: "nowrap" },
  "& b": { color: theme.color.noteListTitle, fontWeight: 500 },
  "& .title": { color: theme.color.noteListTitle, fontSize: 16, lineHeight: "26px" },
}));

const Square = styled("div")({ display: "grid", placeItems: "center", height: 32, borderRadius: 8, color: "white" });

const SYMBOLS = new Map<number, { Icon: typeof Bell; color: string }>([
  [MessageType.USER_APPLY, { Icon: UserPlus, color: "#FFB806" }],
  [MessageType.ADMIN_PROCESS, { Icon: UserCheck, color: "#28D17B" }],
  [MessageType.SYSTEM, { Icon: Bell, color: "#448AFF" }],
]);

function MessageIcon({ message: { type, senderId, senderGuid, senderAlias } }: { message: ShownMessage }) {
  const symbol = SYMBOLS.get(type);
  if (!symbol && senderId) return <MemberAvatar userGuid={senderGuid} name={senderAlias || senderId} size={32} />;
  const { Icon, color } = symbol ?? { Icon: Mail, color: "#B2BCCD" };
  return (
    <Square style={{ backgroundColor: color }}>
      <Icon size={18} />
    </Square>
  );
}

interface MessageListItemProps {
  message: ShownMessage;
  selected: boolean;
  /** The open context menu acts on it. */
  commandTarget: boolean;
  /** It is being deleted, and shrinks away. */
  removed: boolean;
}

export const MessageListItem = observer(function MessageListItem({ message, ...state }: MessageListItemProps) {
  const { kbs } = useAppStore();
  const text = useText();
  const title = getMessageTitle(message, text, kbs);
  return (
    <Row
      className={classNames(
        state.selected && "selected",
        state.commandTarget && "command-target",
        state.removed && "removed",
      )}
    >
      <div className="item-divider" />
      <MessageIcon message={message} />
      {!message.readStatus && <span className="unread" role="img" aria-label={text("messageList.unread")} />}
      <div>
        <p>
          <b>{getMessageSender(message, text)}</b> {getMessageLabel(message, text)}
        </p>
        <p className="title" title={title}>
          {title}
        </p>
        <p>{fromNowString(text, message.created)}</p>
      </div>
    </Row>
  );
});
