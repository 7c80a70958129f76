// oxlint-disable-next-line layers/imports -- A real page gets its bridge from a script of its own.
import "../../main/bridge/browser/main.ts";
import type { ReactNode } from "react";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { onTestFinished } from "vitest";
import { MessageProvider } from "../texts/MessageProvider.tsx";
import { DialogProvider } from "../uikit/dialogs/DialogProvider.tsx";
import { SnackbarHost } from "../uikit/notices/SnackbarHost.tsx";
import { AppThemeProvider } from "../shell/entry/AppThemeProvider.tsx";

/** Shows a view with all that a page has around it, until the test ends. */
export function renderPage(view: ReactNode): void {
  const element = Object.assign(document.createElement("div"), { id: "root" });
  document.body.append(element);
  const root = createRoot(element);
  flushSync(() =>
    root.render(
      <MessageProvider>
        <AppThemeProvider>
          <DialogProvider>
            {view}
            <SnackbarHost />
          </DialogProvider>
        </AppThemeProvider>
      </MessageProvider>,
    ),
  );
  onTestFinished(() => {
    root.unmount();
    element.remove();
  });
}
