import { readFile, stat } from "node:fs/promises";
import { tmpdir } from "node:os";
import { getDocFromHtml } from "../../commons/index.ts";
import type { DialogFilter, SaveFileItem } from "../bridge/OrvApp.ts";
import { assert } from "../ipc/assert.ts";
import { handleApi } from "../ipc/handleApi.ts";
import type { ShellWindow } from "../shell/Shell.ts";
import type { MainContext } from "../start/MainContext.ts";
import { askWhereToSave } from "./askWhereToSave.ts";
import { FileWatcher, statToJson } from "./FileWatcher.ts";
import { writeTemporaryCopy } from "./writeTemporaryCopy.ts";
import { writeWholeFile } from "./writeWholeFile.ts";

type Content = Uint8Array | string;

function watcherOf(key: string): FileWatcher {
  const watcher = FileWatcher.getByKey(key);
  assert(watcher);
  return watcher;
}

/** Pages have no file system: they read, write, open and watch files through these requests. */
export function registerFileChannels(context: MainContext, getMainWindow: () => ShellWindow | undefined): void {
  const { shell } = context;

  handleApi(context, "file.openFile", async (_sender, bytes: Content, ext: string, name?: string) => {
    const path = await writeTemporaryCopy(tmpdir(), bytes, ext, name);
    shell.openPath(path);
    return path;
  });
  handleApi(context, "file.editFile", async (_sender, bytes: Content, ext: string, name?: string) => {
    const fileName = await writeTemporaryCopy(tmpdir(), bytes, ext, name);
    const status = statToJson(await stat(fileName));
    shell.openPath(fileName);
    return { fileName, stat: status };
  });
  handleApi(context, "file.saveFile", async (sender, bytes: Content, _ext: string, name?: string) => {
    const path = await askWhereToSave(shell, sender, name ?? "");
    if (!path) return "";
    await writeWholeFile(path, bytes);
    shell.showItemInFolder(path);
    return path;
  });
  handleApi(context, "file.saveFiles", async (_sender, items: SaveFileItem[]) => {
    for (const { fileName, buffer } of items) await writeWholeFile(fileName, buffer);
    const shown = items.findLast((item) => item.showResult);
    if (shown) shell.showItemInFolder(shown.fileName);
  });
  handleApi(context, "file.writeFile", (_sender, path: string, bytes: Content) => writeWholeFile(path, bytes));
  handleApi(context, "file.readFile", (_sender, path: string) => readFile(path));

  handleApi(context, "dialog.showSaveDialog", (sender, defaultName: string, filters?: DialogFilter[]) =>
    askWhereToSave(shell, sender, defaultName, filters),
  );
  handleApi(context, "dialog.showOpenDialog", async (sender, filters?: DialogFilter[], properties?: string[]) => {
    assert(sender);
    const paths = await sender.showOpenDialog(filters ?? [], [...(properties ?? []), "openFile"]);
    return paths.length > 0 ? paths : "";
  });

  handleApi(context, "file.watchFile", (_sender, path: string) =>
    FileWatcher.watchFile(path, (...change) => getMainWindow()?.sendEvent("fileChanged", change)),
  );
  handleApi(context, "file.unwatchFile", (_sender, key: string) => watcherOf(key).unwatch());
  handleApi(context, "file.loadWatchedFile", (_sender, key: string) => readFile(watcherOf(key).fileName));

  handleApi(context, "clipboard.readDoc", async (sender) => {
    const doc = getDocFromHtml((await sender?.readClipboardHtml()) ?? "");
    return doc ? JSON.stringify(doc) : "";
  });
}
