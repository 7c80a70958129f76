// How a file is shown. The browser shows a PDF itself. Office files are drawn here, or by an online viewer, a build setting.
import { getFileExt } from "../../../base/index.ts";
import { drawOfficeFile, UnreadableFileError } from "./office/drawOfficeFile.ts";
import { OFFICE_KINDS } from "./office/officeRequests.ts";

const OFFICE_EXTENSIONS = ["doc", "docx", "xls", "xlsx", "ppt", "pptx"];

export type PreviewMode = "embed" | "fullscreen";

/** What a frame shows: an address, or a whole page that needs neither scripts nor an origin. */
export type PreviewContent = { iframeUrl: string; release?: () => void } | { html: string };

/** The viewer's page, which takes the document's address in `src`. "" when the build names no viewer. */
function getViewerPage(mode: PreviewMode): string {
  const { VITE_OFFICE_VIEWER_EMBED_URL: embed, VITE_OFFICE_VIEWER_VIEW_URL: view } = import.meta.env;
  return embed && view ? String(mode === "embed" ? embed : view) : "";
}

function isPdf(fileName: string): boolean {
  return getFileExt(fileName).toLowerCase() === "pdf";
}

/** Whether the file is shown by somebody else, who has to get at it. */
export function isShownOutside(fileName: string): boolean {
  return !isPdf(fileName) && !!getViewerPage("embed");
}

/** The old formats of documents and slides need the viewer. */
export function getAvailablePreviewFiles(): string[] {
  return ["pdf", ...(getViewerPage("embed") ? OFFICE_EXTENSIONS : OFFICE_KINDS)];
}

/** "" for a file that no address shows. */
export function getPreviewUrl(url: string, fileName: string, mode: PreviewMode): string {
  if (isPdf(fileName)) return url;
  const page = OFFICE_EXTENSIONS.includes(getFileExt(fileName).toLowerCase()) && getViewerPage(mode);
  return page ? `${page}${page.includes("?") ? "&" : "?"}src=${encodeURIComponent(url)}` : "";
}

/**
 * Shows a file by what this page has. The page fetches it: a frame of another origin would go past the sync worker, and
 * show nothing without a network.
 * @param leftOut Stands in the place of what isn't drawn.
 * @throws For a file that can't be shown.
 */
export async function drawPreview(
  url: string,
  fileName: string,
  mode: PreviewMode,
  leftOut = "\u22ef",
  isNeeded?: () => boolean,
): Promise<PreviewContent> {
  const officeKind = OFFICE_KINDS.find((kind) => kind === getFileExt(fileName).toLowerCase());
  if (!officeKind && !isPdf(fileName)) throw new UnreadableFileError("no known format");
  const response = await fetch(url);
  if (!response.ok) throw new Error(`status ${response.status}`);
  const bytes = await response.blob();
  if (officeKind) return { html: await drawOfficeFile(bytes, officeKind, leftOut, isNeeded) };
  // The address has this page's origin, so the type is never the one that came with the file.
  const address = URL.createObjectURL(bytes.slice(0, bytes.size, "application/pdf"));
  // Inside a note the viewer's list of pages would take half of the room.
  const iframeUrl = mode === "embed" ? `${address}#navpanes=0&view=FitH` : address;
  return { iframeUrl, release: () => URL.revokeObjectURL(address) };
}
