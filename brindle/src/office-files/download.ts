import { isOpenableAddress } from "../blocks/link/linkAddress.ts";
import type { Editor } from "../editor/Editor.ts";

/** The browser needs the address until the download has begun, and does not say when that is. */
const DOWNLOAD_START_MS = 10_000;

export function offerDownload(blob: Blob, fileName: string): void {
  const href = URL.createObjectURL(blob);
  Object.assign(document.createElement("a"), { href, download: fileName }).click();
  window.setTimeout(() => URL.revokeObjectURL(href), DOWNLOAD_START_MS);
}

/** Saves a resource, or what an address holds, under the name. A failure is only logged. */
export async function download(editor: Editor, src: string, fileName = ""): Promise<void> {
  if (!isOpenableAddress(src)) return;
  try {
    const response = await fetch(editor.buildResourceUrl(src, fileName));
    // An error page must not be saved under the file's name.
    if (!response.ok) throw new Error(`status ${response.status}`);
    offerDownload(await response.blob(), fileName);
  } catch (error) {
    console.warn(`failed to download a file: ${String(error)}`);
  }
}
