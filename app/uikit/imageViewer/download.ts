import { extensionOf, getFileNameFromUrl, Logger } from "../../../base/index.ts";
import { toastOnError } from "../notices/toast.ts";

/** Hosts that refuse a page's request, so that only the main process can fetch from them. A build setting. */
const mainProcessHosts = String(import.meta.env.VITE_MAIN_PROCESS_FETCH_HOSTS ?? "")
  .split(",")
  .filter(Boolean);

interface DownloadResult {
  buffer: ArrayBuffer;
  /** Without the dot; "" when the content type has no known ending. */
  ext: string;
  /** In lower case; "" when the answer names none. */
  contentType: string;
}

function toResult(buffer: ArrayBuffer, headers: Headers): DownloadResult {
  const contentType = (headers.get("content-type") ?? "").toLowerCase();
  return { buffer, ext: extensionOf(contentType), contentType };
}

async function fetchInPage(url: string): Promise<DownloadResult> {
  const response = await fetch(url);
  if (!response.ok) throw new Error(`status ${response.status}`);
  return toResult(await response.arrayBuffer(), response.headers);
}

async function fetchInMainProcess(url: string): Promise<DownloadResult> {
  const { data, headers } = await window.orvApp.utils.corsFetch({ url, responseType: "blob" });
  return toResult(await new Blob([data as BlobPart]).arrayBuffer(), new Headers(headers));
}

/** Tries from the page, then through the main process, which no origin rule binds. Null when both fail. */
export async function downloadObjectToArrayBuffer(url: string): Promise<DownloadResult | null> {
  const skipPage = mainProcessHosts.some((host) => url.includes(host));
  for (const attempt of skipPage ? [fetchInMainProcess] : [fetchInPage, fetchInMainProcess]) {
    try {
      return await attempt(url);
    } catch (err) {
      Logger.error("downloadObjectToArrayBuffer", { err });
    }
  }
  return null;
}

export async function downloadObjectToFile(url: string): Promise<File | null> {
  const result = await downloadObjectToArrayBuffer(url);
  return result && new File([result.buffer], `${Date.now()}.${result.ext}`, { type: result.contentType });
}

/** Downloads a picture and lets the user save it. A failure to save shows a toast. */
export async function saveImageToFile(url: string, fileName = getFileNameFromUrl(url)): Promise<void> {
  const result = await downloadObjectToArrayBuffer(url);
  if (!result) return;
  const saved = window.orvApp.utils.shell.saveFile(new Uint8Array(result.buffer), "png", fileName);
  toastOnError(saved, "error.failedToSaveImage");
}
