// What the window's two file dialogs show. Anybody may ask; `FileDialogs` draws.
import { observable, runInAction } from "mobx";
import type { FileStat } from "../../../main/bridge/index.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";

export interface PreviewRequest {
  resourceUrl: string;
  fileName: string;
  fileSize?: number;
}

export interface OutsideEdit {
  watchKey: string;
  fileName: string;
  /** Right after the file was written. */
  stat: FileStat;
  /** Rejects when the file could not be taken back; the edit then goes on. */
  finish(): Promise<void>;
  cancel(): void;
}

export const shownPreview = observable.box<PreviewRequest | undefined>(undefined, { deep: false });
/** The newest shows. */
export const outsideEdits = observable.array<OutsideEdit>([], { deep: false });

export function previewFile(resourceUrl: string, fileName: string, fileSize?: number): void {
  runInAction(() => shownPreview.set({ resourceUrl, fileName, fileSize }));
}

export function closeFilePreview(): void {
  runInAction(() => shownPreview.set(undefined));
}

/**
 * Opens a copy of the file in the system's program for it, with a dialog over the window until the user takes the changed
 * file or discards it. A copy that may be a program isn't opened: the user chooses where it is saved, and may then also
 * save none. Resolves when the dialog is open.
 * @param takeBack Puts the changed file in its place. If it rejects, the user is told and may try again.
 */
export async function editFileOutside(
  bytes: Uint8Array,
  ext: string,
  fileName: string,
  takeBack: (file: File) => Promise<unknown>,
): Promise<void> {
  const { shell, watchFile } = window.orvApp.utils;
  const copy = await shell.editFile(bytes, ext, fileName);
  if (!copy) return;
  const { fileName: path, stat } = copy;
  const watchKey = await watchFile.watchFile(path);
  const cancel = () => {
    runInAction(() => outsideEdits.remove(edit));
    logFailure(watchFile.unwatchFile(watchKey), "unwatchFile");
  };
  const finish = async () => {
    await takeBack(new File([await watchFile.loadWatchedFile(watchKey)], fileName));
    cancel();
  };
  const edit: OutsideEdit = { watchKey, fileName, stat, finish, cancel };
  runInAction(() => outsideEdits.push(edit));
}
