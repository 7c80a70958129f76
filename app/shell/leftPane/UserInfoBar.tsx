import { styled } from "@mui/material/styles";
import { useEffect } from "react";
import { useAppStore } from "../../store/useAppStore.ts";
import { UserMenu } from "./UserMenu.tsx";

/** The first sync waits until the window has settled. */
const FIRST_SYNC_DELAY_MS = 5000;

const Bar = styled("div")({ display: "flex", alignItems: "center", padding: "8px 12px" });

/** The row of the signed-in user at the top of the left pane. */
export function UserInfoBar() {
  const store = useAppStore();
  useEffect(() => {
    const timer = setTimeout(() => store.user?.sync(), FIRST_SYNC_DELAY_MS);
    return () => clearTimeout(timer);
  }, [store]);

  return (
    <Bar>
      <UserMenu />
    </Bar>
  );
}
