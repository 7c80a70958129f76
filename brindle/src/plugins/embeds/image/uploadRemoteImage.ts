import { delay } from "../../../../../base/index.ts";
import { getParentBlock } from "../../../blocks/container/navigation.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { replaceSources } from "../../../editor/uploads/replaceSources.ts";
import { downloadImageToFile } from "../../../utils/downloader.ts";
import { TIP_CLASS } from "./createImages.ts";
import { getImages } from "./Picture.ts";

function findImages(editor: Editor, source: string): HTMLImageElement[] {
  return getImages(editor.rootContainer()).filter(({ dataset }) => dataset.src === source);
}

/** For so long the note waits for an outside site when it is left. */
const PATIENCE_MS = 3000;

/**
 * Makes a resource of a picture from an outside address, without an undo step. On any failure it stays external. Only for
 * whoever has just brought the picture: fetching what somebody else names, and handing it to the note, would let them read
 * this machine's network.
 */
export async function uploadRemoteImage(editor: Editor, source: string): Promise<void> {
  if (findImages(editor, source).length === 0) return;
  const download = downloadPicture(editor, source);
  const upload = storePicture(editor, source, download).catch((error: unknown) => {
    console.warn("failed to upload an external picture", error);
  });
  await editor.runUpload(async () => {
    const file = await Promise.race([download.catch(() => null), delay(PATIENCE_MS)]);
    if (file) await upload;
  });
}

async function downloadPicture(editor: Editor, source: string): Promise<File | null> {
  const { onDownloadImage } = editor.callbacks;
  return onDownloadImage?.(editor, source, downloadImageToFile) ?? downloadImageToFile(source, false);
}

async function storePicture(editor: Editor, source: string, download: Promise<File | null>): Promise<void> {
  const file = await download;
  // A login page in a picture's place must not become its file.
  if (!file?.type.startsWith("image/") || !editor.isValid()) return;
  const name = await editor.uploadResource(file);
  if (!editor.isValid()) return;
  // Known by its new name, the element stays, and shows the old picture until the new one has loaded.
  for (const image of findImages(editor, source)) {
    const block = getParentBlock(image);
    if (!block || !editor.isBlockWritable(block)) continue;
    image.dataset.src = name;
    image.src = editor.buildResourceUrl(name);
    image.parentElement?.querySelector(`.${TIP_CLASS}`)?.remove();
  }
  replaceSources(editor, new Map([[source, name]]));
}
