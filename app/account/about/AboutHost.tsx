import { useEffect, useState } from "react";
import { addMainProcessEventListener } from "../../store/eventBus.ts";
import { lazyComponent } from "../../uikit/lazyComponent.ts";

const AboutDialog = lazyComponent(async () => (await import("./AboutDialog.tsx")).AboutDialog);

/** Loads the About dialog when a menu first asks for it. */
export function AboutHost() {
  const [open, setOpen] = useState<boolean>();
  useEffect(
    () =>
      addMainProcessEventListener("menuItemClicked", (id) => {
        if (id === "menu.about") setOpen(true);
      }),
    [],
  );

  if (open === undefined) return null;
  return <AboutDialog open={open} onClose={() => setOpen(false)} />;
}
