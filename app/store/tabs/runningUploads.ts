// A file on its way into a note is only in this page. Whatever ends the page, or the editing, asks here first.
import { delay, type Disposer } from "../../../base/index.ts";
import type { Editor } from "../../../brindle/index.ts";
import { toast } from "../../uikit/notices/toast.ts";
import { formatText } from "../../texts/intl.ts";

const PATIENCE_MS = 1500;
/** Leaves the ending page time for its last words. */
const KEEPING_MS = 5000;

/** A view. An import poses as one, since only this page knows which files are still to come. */
interface Uploader {
  readonly editor: Pick<Editor, "isUploading" | "keepUploads"> | undefined;
}

const views = new Set<Uploader>();

export function isUploadingFiles(): boolean {
  return [...views].some(({ editor }) => editor?.isUploading());
}

/** For a page that ends in any case: the next start goes on with the uploads whose files this device has. */
export async function keepUploads(): Promise<void> {
  const editors = [...views].flatMap(({ editor }) => editor ?? []);
  const keeping = Promise.all(editors.map((editor) => editor.keepUploads()));
  await Promise.race([keeping, delay(KEEPING_MS)]);
}

export function tellOfUpload(): void {
  void toast.warn(formatText("editor.stillUploading"));
}

/** Waits a moment. False when a file is still on its way then, which the user is told. */
export async function finishUploads(editor: Editor | undefined): Promise<boolean> {
  if (editor?.isUploading()) await Promise.race([editor.waitForUploads(), delay(PATIENCE_MS)]);
  if (!editor?.isUploading()) return true;
  tellOfUpload();
  return false;
}

function holdPage(event: BeforeUnloadEvent): void {
  if (!isUploadingFiles()) return;
  event.preventDefault();
  // Not every shell asks the user.
  tellOfUpload();
}

/** While the view's editor uploads, the page objects to being closed or reloaded. All views share one listener. */
export function guardUploads(view: Uploader): Disposer {
  views.add(view);
  window.addEventListener("beforeunload", holdPage);
  return () => {
    views.delete(view);
    if (views.size === 0) window.removeEventListener("beforeunload", holdPage);
  };
}
