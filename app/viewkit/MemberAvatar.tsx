import Avatar from "@mui/material/Avatar";
import { useAppStore } from "../store/useAppStore.ts";

/** Somebody's picture beside their name; the name's first letter while there is none, or no account. */
export function MemberAvatar({ userGuid, name, size }: { userGuid?: string; name: string; size: number }) {
  const { user } = useAppStore();
  return (
    <Avatar
      aria-hidden
      alt=""
      src={userGuid ? user?.userApi.getUserAvatar(userGuid) : undefined}
      style={{ width: size, height: size, fontSize: size / 2, color: "white", backgroundColor: "#7C889C" }}
    >
      {name.charAt(0).toUpperCase()}
    </Avatar>
  );
}
