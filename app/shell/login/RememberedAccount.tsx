import { styled } from "@mui/material/styles";
import type { AccountEntity } from "../../../sdk/index.ts";
import { OrvMenuItem } from "../../uikit/controls/OrvMenuItem.tsx";
import { getDefaultAsServerUrl } from "../../store/serverAddresses.ts";

const Server = styled("div")(({ theme }) => ({ color: theme.color.infoText, fontSize: 12 }));

export function isOnPrivateServer(account: AccountEntity): boolean {
  return !account.serverUrl.includes(getDefaultAsServerUrl());
}

/** An entry of the list of accounts that have signed in on this device. */
export function RememberedAccount({ account, onClick }: { account: AccountEntity; onClick: () => void }) {
  return (
    <OrvMenuItem onClick={onClick}>
      {account.userId}
      {isOnPrivateServer(account) && <Server>{account.serverUrl}</Server>}
    </OrvMenuItem>
  );
}
