import type { Editor } from "../editor/Editor.ts";
import { downloadImageToFile } from "./downloader.ts";

/** Through the host, when it has its own way to download. */
export async function downloadObjectToFile(editor: Editor, url: string): Promise<File | null> {
  const { onDownloadImage } = editor.callbacks;
  return onDownloadImage ? onDownloadImage(editor, url, downloadImageToFile) : downloadImageToFile(url);
}

export async function downloadSvgToString(editor: Editor, url: string): Promise<string | null> {
  const file = await downloadObjectToFile(editor, url);
  return file ? file.text() : null;
}
