import { formatText } from "../../texts/intl.ts";
import {
  drawPreview,
  getPreviewUrl,
  isShownOutside,
  type PreviewContent,
  type PreviewMode,
} from "./previewAddresses.ts";

/** Shows a file here or in the online viewer, which can't get at a file that only this window has. */
export async function openPreview(
  url: string,
  fileName: string,
  mode: PreviewMode,
  isNeeded?: () => boolean,
): Promise<PreviewContent> {
  if (isShownOutside(fileName) && !url.startsWith("blob:")) return { iframeUrl: getPreviewUrl(url, fileName, mode) };
  return drawPreview(url, fileName, mode, formatText("filePreview.leftOut"), isNeeded);
}
