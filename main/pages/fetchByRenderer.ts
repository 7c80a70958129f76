import { Owner, toErrorMessage } from "../../base/index.ts";
import type { RendererFetchResult } from "../bridge/OrvApp.ts";
import type { ShellWindow } from "../shell/Shell.ts";

/** A page that reloads meanwhile never answers. */
const TIMEOUT_MS = 60_000;

let lastStamp = 0;

/** Has the main window's page download an address that only its sync worker can answer. */
export async function fetchByRenderer(
  mainWindow: Pick<ShellWindow, "events" | "sendEvent"> | undefined,
  address: string,
): Promise<RendererFetchResult> {
  if (!mainWindow) throw new Error("no main window");
  lastStamp = Math.max(Date.now(), lastStamp + 1);
  const replyChannel = `fetchResult${lastStamp}`;
  const pending = new Owner();
  try {
    return await new Promise((resolve, reject) => {
      const timer = setTimeout(() => reject(new Error("the main window did not answer")), TIMEOUT_MS);
      pending.own(() => clearTimeout(timer));
      pending.own(
        mainWindow.events.on("message", (channel, [error, result]) => {
          if (channel !== replyChannel) return;
          if (error) reject(new Error(toErrorMessage(error)));
          else resolve(result as RendererFetchResult);
        }),
      );
      mainWindow.sendEvent("renderer.fetch", [address, replyChannel]);
    });
  } finally {
    pending.dispose();
  }
}
