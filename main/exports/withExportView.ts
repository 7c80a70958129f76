import { Owner } from "../../base/index.ts";
import type { ShellWindow } from "../shell/Shell.ts";
import type { MainContext } from "../start/MainContext.ts";
import { resolveHtmlPath } from "../start/paths.ts";
import { openPageWindow } from "../windows/openPageWindow.ts";

const WINDOW_HEIGHT_PX = 600;
/** A page that has crashed, or shows something else than the note, says nothing at all. */
const SHOW_TIMEOUT_MS = 60_000;
/** The page itself waits up to five minutes for its pictures. */
const LOAD_TIMEOUT_MS = 360_000;

interface ExportView {
  exportType: "pdf" | "photo";
  category: string;
  docGuid: string;
  kbGuid: string;
  colorTheme: string;
  systemTheme: string;
}

/**
 * Renders a note in a window that nobody sees, and hands that window to `work` with the note's height. Fails when the
 * page closes itself, as it does when it cannot show the note, when the requesting window is closed, or by the signal.
 */
export async function withExportView<Result>(
  context: MainContext,
  parent: ShellWindow,
  view: ExportView,
  width: number,
  signal: AbortSignal,
  work: (window: ShellWindow, heightPx: number) => Promise<Result>,
): Promise<Result> {
  const window = await openPageWindow(context, {
    bounds: { x: 0, y: 0, width, height: WINDOW_HEIGHT_PX },
    offscreen: true,
    fixedSize: true,
    frame: "own",
    bridge: { switches: [] },
  });
  const open = new Owner();
  open.own(() => window.close());
  open.own(parent.events.on("closed", () => window.close()));
  const aborted = new Promise<never>((_resolve, reject) => {
    const abort = () => reject(signal.reason as Error);
    signal.addEventListener("abort", abort);
    open.own(() => signal.removeEventListener("abort", abort));
    if (signal.aborted) abort();
  });
  const show = async () => {
    const heightPx = await new Promise<number>((resolve, reject) => {
      const giveUp = () => reject(new Error("the note did not load in time"));
      let timer = setTimeout(giveUp, SHOW_TIMEOUT_MS);
      open.own(() => clearTimeout(timer));
      window.events.on("closed", () => reject(new Error("the note could not be shown")));
      window.events.on("message", (channel, [height]) => {
        if (channel === "onNoteLoaded") resolve(Number(height));
        if (channel !== "onNoteShown") return;
        clearTimeout(timer);
        timer = setTimeout(giveUp, LOAD_TIMEOUT_MS);
      });
      const query = new URLSearchParams({ page: "view", ...view }).toString().replaceAll("+", "%20");
      window.load(resolveHtmlPath(`index.html?${query}`)).catch(reject);
    });
    return work(window, heightPx);
  };
  try {
    return await Promise.race([aborted, show()]);
  } finally {
    open.dispose();
  }
}
