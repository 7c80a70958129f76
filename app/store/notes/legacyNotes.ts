import type { UserServices } from "../../../sdk/index.ts";
import { downloadObjectToFile } from "../../uikit/imageViewer/download.ts";
import { createCanvasContext, loadPicture } from "../files/pictures.ts";

/** The page of a new note that is not collaborative. */
export function getNoteTemplate(): string {
  return (
    '<!DOCTYPE html><html><head><meta http-equiv="Content-Type" content="text/html; charset=utf-8">' +
    '<style id="orv_custom_css"></style></head><body><div><br></div></body></html>'
  );
}

/** The `lang` that the legacy note page takes. */
export function getOrvDocumentLang(lang: string): "en" | "zh-cn" | "zh-tw" {
  if (lang === "cn") return "zh-cn";
  return lang === "tw" ? "zh-tw" : "en";
}

/** The distinct names of the resources that the page's tags refer to, the first of each tag. */
export function parseIncludeResourcesForHtml(html: string): string[] {
  const references = html.matchAll(/<[^<>]*?(["'])\s*index_files\/(.*?)\1/gi);
  return [...new Set(Array.from(references, ([, , name = ""]) => name.trimEnd()))];
}

/** Reads one of the application's own links to a note or an attachment. */
export function parseOrvLink(text: string): { isDoc: boolean; isAttachment: boolean; guid: string } {
  const queryStart = text.indexOf("?");
  return {
    isDoc: /(orv|orvella):(\/\/)?open_document/i.test(text),
    isAttachment: /(orv|orvella):(\/\/)?open_attachment/i.test(text),
    guid: queryStart < 0 ? "" : (new URLSearchParams(text.slice(queryStart)).get("guid") ?? ""),
  };
}

const avatars = new Map<string, { address: string; dataUrl: string }>();

/** The user's avatar as a PNG data URL of that size, for the legacy editor. */
export async function getAvatarBase64(
  user: UserServices | null,
  width: number,
  height: number,
): Promise<string | undefined> {
  if (!user) return undefined;
  const { userGuid } = user.account;
  const address = user.userApi.getUserAvatar(userGuid);
  const key = `${userGuid}_${width}_${height}`;
  const cached = avatars.get(key);
  if (cached?.address === address) return cached.dataUrl;

  const file = await downloadObjectToFile(address);
  if (!file) throw new Error("no avatar file");
  const context = createCanvasContext(width, height);
  if (!context) return undefined;
  context.drawImage(await loadPicture(file), 0, 0, width, height);
  const dataUrl = context.canvas.toDataURL("image/png");
  avatars.set(key, { address, dataUrl });
  return dataUrl;
}
