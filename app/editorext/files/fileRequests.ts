// What the window's two file dialogs show. Anybody may ask; `FileDialogs` draws.
import { makeAutoObservable, observable, observableRef, runInAction } from "mobx";
import type { FileStat } from "../../../main/bridge/index.ts";
import { addMainProcessEventListener } from "../../store/eventBus.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";

export interface PreviewRequest {
  resourceUrl: string;
  fileName: string;
  fileSize?: number;
}

interface FileToEdit {
  bytes: Uint8Array;
  ext: string;
  fileName: string;
}

/** A date may have crossed the bridge as text. */
const modifiedMs = ({ mtime }: FileStat) => new Date(mtime).getTime();

/** A file of a note that is out with another program. It knows its place by ids, so it outlives the view. */
class OutsideEdit {
  /** As the other program last saved the file. */
  latest: FileStat;

  constructor(
    /** What is being edited: the id of a block, box or attachment. */
    readonly id: string,
    readonly fileName: string,
    readonly watchKey: string,
    /** Right after the file was written. */
    private readonly first: FileStat,
    private readonly takeBack: (file: File) => Promise<unknown>,
  ) {
    this.latest = first;
    makeAutoObservable(this, { latest: observableRef }, { autoBind: true });
  }

  get isChanged(): boolean {
    return this.latest.size !== this.first.size || this.changedMs !== modifiedMs(this.first);
  }

  get changedMs(): number {
    return modifiedMs(this.latest);
  }

  follow(stat: FileStat): void {
    this.latest = stat;
  }

  /** Rejects when the file could not be taken back; the edit then goes on. */
  async finish(): Promise<void> {
    const bytes = await window.orvApp.utils.watchFile.loadWatchedFile(this.watchKey);
    await this.takeBack(new File([bytes], this.fileName));
    this.cancel();
  }

  cancel(): void {
    outsideEdits.remove(this);
    if (outsideEdits.length === 0) window.removeEventListener("beforeunload", holdPage);
    logFailure(window.orvApp.utils.watchFile.unwatchFile(this.watchKey), "unwatchFile");
  }
}

export type { OutsideEdit };

export const shownPreview = observable.box<PreviewRequest | undefined>(undefined, { deep: false });
/** The newest shows. */
export const outsideEdits = observable.array<OutsideEdit>([], { deep: false });
const starting = new Set<string>();

addMainProcessEventListener("fileChanged", (_path, key, stat) =>
  outsideEdits.find(({ watchKey }) => watchKey === key)?.follow(stat),
);

/** Whether another program has saved a file that only this page can take back. Its dialog asks the user about it. */
export function holdsChangedFile(): boolean {
  return outsideEdits.some(({ isChanged }) => isChanged);
}

function holdPage(event: BeforeUnloadEvent): void {
  if (holdsChangedFile()) event.preventDefault();
}

/** The address of a file that only this window has goes with the preview. */
export function previewFile(resourceUrl: string, fileName: string, fileSize?: number): void {
  runInAction(() => shownPreview.set({ resourceUrl, fileName, fileSize }));
}

export function closeFilePreview(): void {
  const { resourceUrl = "" } = shownPreview.get() ?? {};
  if (resourceUrl.startsWith("blob:")) URL.revokeObjectURL(resourceUrl);
  runInAction(() => shownPreview.set(undefined));
}

/**
 * Opens a copy of the file in the system's program for it, with a dialog over the window until the user takes the changed
 * file or discards it. A copy that may be a program isn't opened: the user chooses where it is saved, and may then also
 * save none. Resolves when the dialog is open. A file that is being edited already shows its dialog again.
 * @param takeBack Puts the changed file in its place. If it rejects, the user is told and may try again.
 */
export async function editFileOutside(
  id: string,
  read: () => Promise<FileToEdit>,
  takeBack: (file: File) => Promise<unknown>,
): Promise<void> {
  const running = outsideEdits.find((edit) => edit.id === id);
  if (running) {
    runInAction(() => outsideEdits.replace([...outsideEdits.filter((edit) => edit !== running), running]));
    return;
  }
  if (starting.has(id)) return;
  starting.add(id);
  try {
    const { bytes, ext, fileName } = await read();
    const { shell, watchFile } = window.orvApp.utils;
    const copy = await shell.editFile(bytes, ext, fileName);
    if (!copy) return;
    const edit = new OutsideEdit(id, fileName, await watchFile.watchFile(copy.fileName), copy.stat, takeBack);
    runInAction(() => outsideEdits.push(edit));
    window.addEventListener("beforeunload", holdPage);
  } finally {
    starting.delete(id);
  }
}
