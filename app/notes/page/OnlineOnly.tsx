import { observer } from "mobx-react-lite";
import { type ReactNode, useEffect, useState } from "react";
import { useAppStore } from "../../store/useAppStore.ts";
import { useRetries } from "../../viewkit/useRetries.ts";
import { LoadErrorPanel } from "../../viewers/LoadErrorPanel.tsx";
import { LoadingBar } from "../../viewers/LoadingBar.tsx";
import { StandIn } from "./StandIn.tsx";

/** For a group whose notes nobody may read offline: shows its children once the server has answered. */
export const OnlineOnly = observer(function OnlineOnly({ children }: { children: ReactNode }) {
  const store = useAppStore();
  const [isOnline, setOnline] = useState(false);
  const [error, setError] = useState<Error>();

  useRetries(error, () => setError(undefined));
  useEffect(() => {
    if (error) return;
    const asking = store.requireUser().kbApi.getKbs(true);
    asking.then(() => setOnline(true), setError);
  }, [store, error]);

  if (isOnline) return children;
  return <StandIn>{error ? <LoadErrorPanel error={error} /> : <LoadingBar />}</StandIn>;
});
