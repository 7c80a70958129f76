import { useLayoutEffect, useState } from "react";
import { useAppStore } from "../../store/useAppStore.ts";
import { ViewNotePage } from "./ViewNotePage.tsx";

/** The screen of an export window: the note that the address names. */
export function ViewNoteWindow() {
  const store = useAppStore();
  const [query] = useState(() => new URLSearchParams(location.search));
  useLayoutEffect(() => {
    const theme = (["auto", "light", "dark"] as const).find((each) => each === query.get("systemTheme"));
    if (theme) store.display.setTheme(theme, true);
  }, [store, query]);

  const input = (name: string) => query.get(name) ?? "";
  return (
    <ViewNotePage
      isWindow
      kbGuid={input("kbGuid")}
      docGuid={input("docGuid")}
      exportType={input("exportType")}
      colorTheme={input("colorTheme")}
    />
  );
}
