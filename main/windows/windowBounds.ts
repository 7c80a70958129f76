import { join } from "node:path";
import type { MainContext } from "../start/MainContext.ts";
import { readJsonFile, writeJsonFile } from "../settings/jsonFile.ts";
import type { Bounds, ShellWindow, Size } from "../shell/Shell.ts";

const MIN_SIDE = 300;
const SAVE_DELAY_MS = 300;

function fileOf({ shell }: MainContext): string {
  return join(shell.userDataDir, "window-state.json");
}

/** The remembered bounds; without any, a share of the work area that is no smaller than `least`. */
export function chooseBounds(remembered: Record<string, unknown>, workArea: Size, least: Size): Bounds {
  const read = (name: string) => (typeof remembered[name] === "number" ? remembered[name] : undefined);
  return {
    x: read("x"),
    y: read("y"),
    width: Math.max(MIN_SIDE, read("width") ?? Math.floor(Math.max((2 * workArea.width) / 3, least.width))),
    height: Math.max(MIN_SIDE, read("height") ?? Math.floor(Math.max((3 * workArea.height) / 4, least.height))),
  };
}

export async function recallBounds(context: MainContext, least: Size): Promise<Bounds> {
  return chooseBounds(readJsonFile(fileOf(context), context.log), await context.shell.getWorkArea(), least);
}

/** Remembers the window's place from now on. */
export function keepBounds(context: MainContext, window: ShellWindow): void {
  let unsaved: Bounds | undefined;
  const save = () => {
    try {
      if (unsaved) writeJsonFile(fileOf(context), unsaved);
    } catch (error) {
      context.log.error("failed to save the window's place: ", error);
    }
    unsaved = undefined;
  };
  window.events.on("boundsChanged", (bounds) => {
    if (!unsaved) setTimeout(save, SAVE_DELAY_MS);
    unsaved = bounds;
  });
  window.events.on("closed", save);
}
