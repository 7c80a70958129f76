import { autorun } from "mobx";
import { useEffect } from "react";
import { appLock } from "../../account/appLock/AppLock.ts";
import { useText } from "../../texts/useText.ts";

/** Names the window after what it shows, while the component is there and the application is not locked. */
export function useWindowTitle(subject: string | undefined): void {
  const appName = useText()("app.name");
  useEffect(() => {
    const stop = autorun(() => (document.title = subject && !appLock.isLocked ? `${subject} - ${appName}` : appName));
    return () => {
      stop();
      document.title = appName;
    };
  }, [subject, appName]);
}
