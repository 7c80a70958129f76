import Avatar from "@mui/material/Avatar";
import Badge from "@mui/material/Badge";
import ButtonBase from "@mui/material/ButtonBase";
import Drawer from "@mui/material/Drawer";
import Popover from "@mui/material/Popover";
import { styled } from "@mui/material/styles";
import { LogOut, MessageSquareText, Pencil, Settings } from "lucide-react";
import { observer } from "mobx-react-lite";
import { useState } from "react";
import type { UserServices } from "../../../sdk/index.ts";
import { SettingsHost, showSettings } from "../../account/settings/SettingsHost.tsx";
import { signOut } from "../../account/signOut.ts";
import { MESSAGES_ITEM_ID } from "../../store/categoryItem.ts";
import { AppEventBus } from "../../store/eventBus.ts";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { moveFocusInRow } from "../../uikit/controls/moveFocusInRow.ts";
import { TextButton } from "../../uikit/controls/TextButton.tsx";
import { DialogButton } from "../../uikit/dialogs/dialogKit.tsx";
import { IconTitleButton } from "../../uikit/inputs/IconTitleButton.tsx";
import { floatingShadow } from "../../uikit/theme/componentOverrides.ts";
import { chooseCategory } from "./chooseCategory.ts";
import { lazyComponent } from "../../uikit/lazyComponent.ts";

const MobileAccountSetting = lazyComponent(
  async () => (await import("../../account/profile/MobileAccountSetting.tsx")).MobileAccountSetting,
);

const PLACEHOLDER_COLORS = ["#9dce65", "#f6bf26", "#1bd1a5", "#4dd0e1"];

const UserButton = styled(ButtonBase)(({ theme }) => ({
  gap: 8,
  minWidth: 0,
  marginRight: "auto",
  padding: 4,
  borderRadius: 8,
  font: "inherit",
  "& .name": { overflow: "hidden", textOverflow: "ellipsis", whiteSpace: "nowrap" },
  "&:hover, &.Mui-focusVisible": { backgroundColor: theme.backgroundColor.leftPaneSelectedItem },
}));

const Card = styled(Popover)(({ theme }) => ({
  "& .MuiPopover-paper": {
    minWidth: 240,
    maxWidth: 332,
    padding: 16,
    borderRadius: 10,
    color: theme.color.baseText,
    boxShadow: floatingShadow,
  },
  "& .first-line": { display: "flex", alignItems: "baseline", justifyContent: "space-between", gap: 16 },
  "& .name": { fontSize: 16, fontWeight: 600, overflowWrap: "anywhere" },
  "& .secondary": { color: theme.color.infoText, fontSize: 12, overflowWrap: "anywhere", userSelect: "text" },
  "& [role=menu]": { display: "flex", justifyContent: "space-around", marginTop: 12 },
}));

const Sheet = styled(Drawer)(({ theme }) => ({
  "& .MuiDrawer-paper": { alignItems: "center", gap: 8, minHeight: "50%", padding: 16, color: theme.color.baseText },
  "& .close": { alignSelf: "flex-end" },
  "& .name": { fontSize: 18, fontWeight: 600 },
}));

const UserAvatar = observer(function UserAvatar({ user, sizePx }: { user: UserServices; sizePx: number }) {
  const { account, userApi } = user;
  const [initial = "?"] = (account.displayName || account.userId).toUpperCase();
  const backgroundColor = PLACEHOLDER_COLORS[initial.charCodeAt(0) % PLACEHOLDER_COLORS.length];
  return (
    <Avatar
      aria-hidden
      className="orvella-userinfo-avatar"
      alt={account.displayName}
      src={userApi.getUserAvatar(account.userGuid)}
      style={{ width: sizePx, height: sizePx, fontSize: sizePx / 2, color: "white", backgroundColor }}
    >
      {initial}
    </Avatar>
  );
});

/** The user's avatar and name, with the account's menu: a card below them, on a phone a sheet from the bottom. */
export const UserMenu = observer(function UserMenu() {
  const store = useAppStore();
  const { user, messageList } = store;
  const text = useText();
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const [accountPageOpen, setAccountPageOpen] = useState(false);
  if (!user) return null;
  const { account } = user;
  const name = account.displayName || account.userId;
  const unread = messageList.unreadMessagesCount;
  const close = () => setAnchor(null);

  const closingFor = (action: () => void) => () => {
    close();
    action();
  };
  const logOut = closingFor(() => void signOut(store));
  const showMessages = closingFor(() => chooseCategory(store, { type: "message", id: MESSAGES_ITEM_ID }));
  const showAbout = closingFor(() => AppEventBus.emit("menuItemClicked", "menu.about"));

  const paper = { role: "dialog", "aria-label": text("userMenu.account") };
  return (
    <>
      <UserButton
        className="orvella-user-menu"
        aria-haspopup="dialog"
        onClick={(event) => setAnchor(event.currentTarget)}
      >
        <Badge color="secondary" overlap="circular" badgeContent={messageList.showMessagesItem ? 0 : unread}>
          <UserAvatar user={user} sizePx={32} />
        </Badge>
        <span className="name">{name}</span>
      </UserButton>
      {window.orvApp.isMobile ? (
        <Sheet anchor="bottom" open={anchor !== null} onClose={close} slotProps={{ paper }}>
          <TextButton className="close" onClick={close}>
            {text("dialog.close")}
          </TextButton>
          <UserAvatar user={user} sizePx={98} />
          <div className="name">
            {name}{" "}
            <TextButton aria-label={text("setting.account")} onClick={() => setAccountPageOpen(true)}>
              <Pencil size={16} />
            </TextButton>
          </div>
          {account.email && <div>{account.email}</div>}
          {account.mobile && <div>{account.mobile}</div>}
          <DialogButton id="userMenu.settings" onClick={closingFor(showSettings)} />
          <DialogButton id="userMenu.logout" onClick={logOut} />
        </Sheet>
      ) : (
        <Card
          open={anchor !== null}
          anchorEl={anchor}
          anchorOrigin={{ vertical: "bottom", horizontal: "left" }}
          onClose={close}
          slotProps={{ paper }}
        >
          <div className="first-line">
            <span className="name">{name}</span>
            <TextButton className="secondary" title={text("aboutDialog.title")} onClick={showAbout}>
              {window.orvApp.version}
            </TextButton>
          </div>
          <div className="secondary">{account.userId}</div>
          <div role="menu" aria-orientation="horizontal" onKeyDown={moveFocusInRow}>
            <IconTitleButton
              role="menuitem"
              title={text("userMenu.message")}
              icon={
                <Badge color="secondary" badgeContent={unread}>
                  <MessageSquareText strokeWidth={1.5} />
                </Badge>
              }
              onClick={showMessages}
            />
            <IconTitleButton
              role="menuitem"
              title={text("userMenu.settings")}
              icon={<Settings strokeWidth={1.5} />}
              onClick={closingFor(showSettings)}
            />
            <IconTitleButton
              role="menuitem"
              title={text("userMenu.logout")}
              icon={<LogOut strokeWidth={1.5} />}
              onClick={logOut}
            />
          </div>
        </Card>
      )}
      <SettingsHost />
      {accountPageOpen && <MobileAccountSetting open onClose={() => setAccountPageOpen(false)} />}
    </>
  );
});
