import { getParentBlock } from "../../../blocks/container/navigation.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { replaceSources } from "../../../editor/uploads/replaceSources.ts";
import { downloadImageToFile } from "../../../utils/downloader.ts";
import { TIP_CLASS } from "./createImages.ts";
import { getImages } from "./Picture.ts";

function findImages(editor: Editor, source: string): HTMLImageElement[] {
  return getImages(editor.rootContainer()).filter(({ dataset }) => dataset.src === source);
}

/**
 * Makes a resource of a picture from an outside address, without an undo step. On any failure it stays external. Only for
 * whoever has just brought the picture: fetching what somebody else names, and handing it to the note, would let them read
 * this machine's network.
 */
export async function uploadRemoteImage(editor: Editor, source: string): Promise<void> {
  try {
    if (findImages(editor, source).length === 0) return;
    const { onDownloadImage } = editor.callbacks;
    const file = await (onDownloadImage?.(editor, source, downloadImageToFile) ?? downloadImageToFile(source, false));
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
  } catch (error) {
    console.warn("failed to upload an external picture", error);
  }
}
