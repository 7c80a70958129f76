import { useEffect } from "react";
import { useText } from "../../store/i18n/useText.ts";

/** Names the window after what it shows, while the component is there. */
export function useWindowTitle(subject: string | undefined): void {
  const appName = useText()("app.name");
  useEffect(() => {
    document.title = subject ? `${subject} - ${appName}` : appName;
    return () => void (document.title = appName);
  }, [subject, appName]);
}
