import type { Editor } from "../../../brindle/index.ts";
import { dataURLtoFile } from "../../editorext/dataURLtoFile.ts";
import { downloadObjectToFile } from "../../uikit/imageViewer/download.ts";
import { awaitPicture, type PictureOrigin } from "./awaitedPictures.ts";
import { encodeLikeSource } from "./encodeLikeSource.ts";
import { findWritable, openWritable } from "./findWritable.ts";
import { replacePicture } from "./replacePicture.ts";

/** Opens the note if it has been closed. */
async function findBlock(origin: PictureOrigin): Promise<{ editor: Editor; element: HTMLElement }> {
  await openWritable(origin, origin.blockId);
  const found = findWritable(origin.docGuid, origin.blockId);
  if (!found) throw new Error("the picture has gone from its note, or the note can't be changed");
  return found;
}

/** The old picture stays until the new one is stored, and one undo brings it back. */
export async function putBack(origin: PictureOrigin, dataUrl: string): Promise<void> {
  const edited = dataURLtoFile(dataUrl);
  const bitmap = await createImageBitmap(edited);
  const file = await encodeLikeSource(edited, bitmap, origin.type);
  const size = { width: bitmap.width, height: bitmap.height };
  bitmap.close();
  const source = await (await findBlock(origin)).editor.uploadResource(file);
  const { editor, element: block } = await findBlock(origin);
  editor.updateEmbedData(
    block,
    replacePicture(editor.getEmbedBlockEmbedData(block), origin, { source, file, ...size }),
  );
}

/** Opens a picture of a block in the image editor's window, and puts what comes back in its place. */
export async function editImage(editor: Editor, block: HTMLElement, image: HTMLImageElement): Promise<void> {
  const file = await downloadObjectToFile(image.src);
  if (!file) return;
  const callbackName = awaitPicture({
    kbGuid: editor.auth.appId,
    docGuid: editor.auth.docId,
    blockId: block.id,
    source: image.dataset.src ?? "",
    index: [...block.querySelectorAll("img.editor-image")].indexOf(image),
    naturalWidth: image.naturalWidth,
    type: file.type,
  });
  const dataUrl = await window.Brindle.domUtils.fileToDataUrl(file);
  await window.orvApp.windowManager.editImage(dataUrl, "Image", callbackName);
}
