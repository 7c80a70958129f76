// Where a file is shown. The browser shows a PDF itself; office documents need an online viewer, a build setting.
import { getFileExt } from "../../../base/index.ts";

const OFFICE_EXTENSIONS = ["doc", "docx", "xls", "xlsx", "ppt", "pptx"];

type PreviewMode = "embed" | "fullscreen";

/** The viewer's page, which takes the document's address in `src`. "" when the build names no viewer. */
function getViewerPage(mode: PreviewMode): string {
  const { VITE_OFFICE_VIEWER_EMBED_URL: embed, VITE_OFFICE_VIEWER_VIEW_URL: view } = import.meta.env;
  return embed && view ? String(mode === "embed" ? embed : view) : "";
}

export function isPdf(fileName: string): boolean {
  return getFileExt(fileName).toLowerCase() === "pdf";
}

export function getAvailablePreviewFiles(): string[] {
  return getViewerPage("embed") ? ["pdf", ...OFFICE_EXTENSIONS] : ["pdf"];
}

/** "" for a file that can't be previewed. */
export function getPreviewUrl(url: string, fileName: string, mode: PreviewMode): string {
  if (isPdf(fileName)) return url;
  const page = OFFICE_EXTENSIONS.includes(getFileExt(fileName).toLowerCase()) && getViewerPage(mode);
  return page ? `${page}${page.includes("?") ? "&" : "?"}src=${encodeURIComponent(url)}` : "";
}

/**
 * The address for a frame. A PDF is fetched by the page: a frame of another origin would go past the sync worker, and
 * show nothing without a network.
 */
export async function openPreview(
  url: string,
  fileName: string,
  mode: PreviewMode,
): Promise<{ iframeUrl: string; release?: () => void }> {
  if (!isPdf(fileName)) return { iframeUrl: getPreviewUrl(url, fileName, mode) };
  const response = await fetch(url);
  if (!response.ok) throw new Error(`status ${response.status}`);
  const bytes = await response.blob();
  // The address has this page's origin, so the type is never the one that came with the file.
  const address = URL.createObjectURL(bytes.slice(0, bytes.size, "application/pdf"));
  // Inside a note the viewer's list of pages would take half of the room.
  const iframeUrl = mode === "embed" ? `${address}#navpanes=0&view=FitH` : address;
  return { iframeUrl, release: () => URL.revokeObjectURL(address) };
}
