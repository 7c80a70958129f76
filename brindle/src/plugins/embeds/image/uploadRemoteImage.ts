import type { Editor } from "../../../editor/Editor.ts";
import { findEmbedBlock } from "../../../editor/uploads/insertMedia.ts";
import { downloadImageToFile } from "../../../utils/downloader.ts";
import { TIP_CLASS } from "./createImages.ts";
import { getImages, readPictures, toImageData } from "./Picture.ts";

/** Makes a resource of a picture from an outside address, without an undo step. On any failure it stays external. */
export async function uploadRemoteImage(editor: Editor, blockId: string, source: string): Promise<void> {
  try {
    const { onDownloadImage } = editor.callbacks;
    const file = await (onDownloadImage?.(editor, source, downloadImageToFile) ?? downloadImageToFile(source, false));
    // A login page in a picture's place must not become its file.
    if (!file?.type.startsWith("image/") || !editor.isValid()) return;
    const name = await editor.uploadResource(file);

    const block = findEmbedBlock(editor, blockId);
    const image = block && getImages(block).find(({ dataset }) => dataset.src === source);
    if (!block || !image || !editor.isBlockWritable(block)) return;
    image.dataset.src = name;
    image.src = editor.buildResourceUrl(name);
    image.parentElement?.querySelector(`.${TIP_CLASS}`)?.remove();
    editor.updateEmbedData(block, toImageData(readPictures(block)), { fromUndo: true, updateBlock: false });
  } catch (error) {
    console.warn("failed to upload an external picture", error);
  }
}
