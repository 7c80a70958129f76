import { ExportProgressCode, mediaTypeOf } from "../../../base/index.ts";

/** No event tells when the browser has taken the bytes. */
const KEEP_ADDRESS_MS = 60_000;

/** Saving, as far as a page can do it alone. Gives the name in place of a path. */
export function download(bytes: Uint8Array<ArrayBuffer>, ext: string, name?: string): string {
  const fileName = name || `${Date.now()}.${ext}`;
  const href = URL.createObjectURL(new Blob([bytes], { type: mediaTypeOf(fileName) || "application/octet-stream" }));
  Object.assign(document.createElement("a"), { href, download: fileName }).click();
  setTimeout(() => URL.revokeObjectURL(href), KEEP_ADDRESS_MS);
  return fileName;
}

export function downloadAndReport(
  name: string,
  bytes: Uint8Array<ArrayBuffer>,
  id1: string,
  id2: string,
  callback: string,
) {
  download(bytes, "", name);
  const report = Reflect.get(window, callback) as ((id1: string, id2: string, code: number) => void) | undefined;
  report?.(id1, id2, ExportProgressCode.Done);
}
