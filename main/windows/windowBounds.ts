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

/** The remembered size, which is known before there is a screen to ask for. */
export function recallSize(context: MainContext): Partial<Size> {
  const { width, height } = readJsonFile(fileOf(context), context.log);
  return typeof width === "number" && typeof height === "number" ? { width, height } : {};
}

/** Whether the window was maximized when it was left. Its bounds are those to which it is restored. */
export function wasMaximized(context: MainContext): boolean {
  return readJsonFile(fileOf(context), context.log)["maximized"] === true;
}

/** Remembers the window's place from now on. */
export function keepBounds(context: MainContext, window: ShellWindow): void {
  const place = readJsonFile(fileOf(context), context.log);
  let isSaved = true;
  const save = () => {
    try {
      if (!isSaved) writeJsonFile(fileOf(context), place);
    } catch (error) {
      context.log.error("failed to save the window's place: ", error);
    }
    isSaved = true;
  };
  const change = (changes: object) => {
    Object.assign(place, changes);
    if (isSaved) setTimeout(save, SAVE_DELAY_MS);
    isSaved = false;
  };
  window.events.on("boundsChanged", change);
  window.events.on("maximizedChanged", (maximized) => change({ maximized }));
  window.events.on("closed", save);
}
