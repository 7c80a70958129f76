import type { Editor } from "../../../brindle/index.ts";
import { dataURLtoFile } from "../../editorext/dataURLtoFile.ts";
import { downloadObjectToFile } from "../../uikit/imageViewer/download.ts";
import { encodeLikeSource } from "./encodeLikeSource.ts";
import { findWritable, openWritable } from "./findWritable.ts";
import type { NoteKey } from "./noteUpdates.ts";
import { replacePicture } from "./replacePicture.ts";

/** Where the picture came from. Its elements may be gone by the time that it comes back. */
interface Origin extends NoteKey {
  blockId: string;
  source: string;
  /** Among the pictures of its block. */
  index: number;
  naturalWidth: number;
  /** The media type of its file. */
  type: string;
}

/** Opens the note if it has been closed. */
async function findBlock(origin: Origin): Promise<{ editor: Editor; element: HTMLElement }> {
  await openWritable(origin, origin.blockId);
  const found = findWritable(origin.docGuid, origin.blockId);
  if (!found) throw new Error("the picture has gone from its note, or the note can't be changed");
  return found;
}

/** The old picture stays until the new one is stored, and one undo brings it back. */
async function putBack(origin: Origin, edited: File): Promise<void> {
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
  const origin: Origin = {
    kbGuid: editor.auth.appId,
    docGuid: editor.auth.docId,
    blockId: block.id,
    source: image.dataset.src ?? "",
    index: [...block.querySelectorAll("img.editor-image")].indexOf(image),
    naturalWidth: image.naturalWidth,
    type: file.type,
  };
  const dataUrl = await window.Brindle.domUtils.fileToDataUrl(file);

  const callbackName = `callback_${Date.now()}`;
  // A failure keeps the editor's window open, and this function with it, for another try.
  const callback = async (edited: string | null) => {
    if (edited) await putBack(origin, dataURLtoFile(edited));
    Reflect.deleteProperty(window, callbackName);
  };
  Reflect.set(window, callbackName, callback);
  await window.orvApp.windowManager.editImage(dataUrl, "Image", callbackName);
}
