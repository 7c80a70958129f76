import { uploadResource } from "../../viewkit/uploadResource.ts";
import { downloadObjectToFile } from "../../uikit/imageViewer/download.ts";
import type { LegacyView } from "./LegacyView.ts";
import type { KeyedPicture } from "./page/protocol.ts";

/** The stored file's path; "" after a failure, of which the user has been told. */
function uploadNoteImageFile(view: LegacyView, file: File): Promise<string> {
  return view.body.saveResource(file).catch(() => "");
}

export async function insertPictures(view: LegacyView, files: File[]): Promise<void> {
  const images = (await Promise.all(files.map((file) => uploadNoteImageFile(view, file)))).filter(Boolean);
  if (images.length > 0) view.send("executeCommand", { command: "insertImage", params: { images } });
}

export async function pickPictures(view: LegacyView, multiple: boolean): Promise<void> {
  await insertPictures(view, await uploadResource("image/*", { multiple }));
}

/** Keeps the pictures of pasted markup with the note. */
export async function storePicturesBySrc(view: LegacyView, pictures: KeyedPicture[]): Promise<void> {
  const store = async ({ key, src }: KeyedPicture) => {
    const file = await downloadObjectToFile(src);
    return { key, src: file ? await uploadNoteImageFile(view, file) : "" };
  };
  const images = await Promise.all(pictures.map(store));
  view.send("executeCommand", { command: "uploadImagesBySrcFinished", params: { images } });
}
