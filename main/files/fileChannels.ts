import { readFile, stat } from "node:fs/promises";
import { tmpdir } from "node:os";
import { isDocumentFile } from "../../base/index.ts";
import { getDocFromHtml } from "../../commons/index.ts";
import type { DialogFilter, SaveFileItem } from "../bridge/OrvApp.ts";
import { assert } from "../ipc/assert.ts";
import { handleApi } from "../ipc/handleApi.ts";
import type { Shell, ShellWindow } from "../shell/Shell.ts";
import type { MainContext } from "../start/MainContext.ts";
import { askWhereToSave } from "./askWhereToSave.ts";
import { FileWatcher, statToJson } from "./FileWatcher.ts";
import { readOrdinaryFile } from "./readOrdinaryFile.ts";
import { nameCopy, writeTemporaryCopy } from "./writeTemporaryCopy.ts";
import { writeWholeFile } from "./writeWholeFile.ts";

type Content = Uint8Array | string;

function watcherOf(key: string): FileWatcher {
  const watcher = FileWatcher.getByKey(key);
  assert(watcher);
  return watcher;
}

/** Asks where to put the file, and shows it there. Gives its path, or the empty text when the person has cancelled. */
async function saveCopy(shell: Shell, window: ShellWindow | undefined, bytes: Content, name: string): Promise<string> {
  const path = await askWhereToSave(shell, window, name);
  if (!path) return "";
  await writeWholeFile(path, bytes);
  shell.showItemInFolder(path);
  return path;
}

/**
 * Hands a copy to the system's program for its kind. The file's name may be anybody's choice, and opening a program
 * would run it, so all but documents are only offered for saving.
 */
async function openCopy(shell: Shell, window: ShellWindow | undefined, bytes: Content, name: string): Promise<string> {
  if (!isDocumentFile(name)) return saveCopy(shell, window, bytes, name);
  const path = await writeTemporaryCopy(tmpdir(), bytes, name);
  shell.openPath(path);
  return path;
}

/** Pages have no file system: they read, write, open and watch files through these requests. */
export function registerFileChannels(context: MainContext): void {
  const { shell } = context;

  handleApi(context, "file.openFile", (sender, bytes: Content, ext: string, name?: string) =>
    openCopy(shell, sender, bytes, nameCopy(ext, name)),
  );
  handleApi(context, "file.editFile", async (sender, bytes: Content, ext: string, name?: string) => {
    const fileName = await openCopy(shell, sender, bytes, nameCopy(ext, name));
    return fileName && { fileName, stat: statToJson(await stat(fileName)) };
  });
  handleApi(context, "file.saveFile", (sender, bytes: Content, _ext: string, name?: string) =>
    saveCopy(shell, sender, bytes, name ?? ""),
  );
  handleApi(context, "file.saveFiles", async (_sender, items: SaveFileItem[]) => {
    for (const { fileName, buffer } of items) await writeWholeFile(fileName, buffer);
    const shown = items.findLast((item) => item.showResult);
    if (shown) shell.showItemInFolder(shown.fileName);
  });
  handleApi(context, "file.writeFile", (_sender, path: string, bytes: Content) => writeWholeFile(path, bytes));
  handleApi(context, "file.readFile", (_sender, path: string) => readOrdinaryFile(path));

  handleApi(context, "dialog.showSaveDialog", (sender, defaultName: string, filters?: DialogFilter[]) =>
    askWhereToSave(shell, sender, defaultName, filters),
  );
  handleApi(context, "dialog.showOpenDialog", async (sender, filters?: DialogFilter[], properties?: string[]) => {
    assert(sender);
    const paths = await sender.showOpenDialog(filters ?? [], [...(properties ?? []), "openFile"]);
    return paths.length > 0 ? paths : "";
  });

  handleApi(context, "file.watchFile", (sender, path: string) =>
    FileWatcher.watchFile(path, (...change) => sender?.sendEvent("fileChanged", change)),
  );
  handleApi(context, "file.unwatchFile", (_sender, key: string) => watcherOf(key).unwatch());
  handleApi(context, "file.loadWatchedFile", (_sender, key: string) => readFile(watcherOf(key).fileName));

  handleApi(context, "clipboard.readDoc", async (sender) => {
    const doc = getDocFromHtml((await sender?.readClipboardHtml()) ?? "");
    return doc ? JSON.stringify(doc) : "";
  });
}
