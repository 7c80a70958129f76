import Avatar from "@mui/material/Avatar";
import ButtonBase from "@mui/material/ButtonBase";
import Menu from "@mui/material/Menu";
import MenuItem from "@mui/material/MenuItem";
import { styled } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import { useState } from "react";
import { didUserLogout } from "../../store/eventBus.ts";
import { useText } from "../../store/i18n/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";

const UserButton = styled(ButtonBase)(({ theme }) => ({
  gap: 8,
  minWidth: 0,
  padding: 4,
  borderRadius: 8,
  font: "inherit",
  "& .MuiAvatar-root": {
    width: 28,
    height: 28,
    fontSize: 14,
    color: "white",
    backgroundColor: theme.color.primaryActive,
  },
  "& .name": { overflow: "hidden", textOverflow: "ellipsis", whiteSpace: "nowrap" },
  "&:hover, &.Mui-focusVisible": { backgroundColor: theme.backgroundColor.leftPaneSelectedItem },
}));

/** The user's avatar and name, with the account's menu. */
export const UserMenu = observer(function UserMenu() {
  const store = useAppStore();
  const text = useText();
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  if (!store.user) return null;
  const { account, userApi } = store.user;
  const name = account.displayName || account.userId;

  const logOut = async () => {
    setAnchor(null);
    await store.logout();
    store.clear();
    didUserLogout();
  };

  return (
    <>
      <UserButton
        className="orvella-user-menu"
        aria-haspopup="menu"
        onClick={(event) => setAnchor(event.currentTarget)}
      >
        <Avatar aria-hidden alt={name} src={userApi.getUserAvatar(account.userGuid)} />
        <span className="name">{name}</span>
      </UserButton>
      <Menu open={anchor !== null} anchorEl={anchor} onClose={() => setAnchor(null)}>
        <MenuItem onClick={() => void logOut()}>{text("userMenu.logout")}</MenuItem>
      </Menu>
    </>
  );
});
