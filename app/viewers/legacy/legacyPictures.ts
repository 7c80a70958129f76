import { partition } from "es-toolkit";
import { isUndrawnPicture } from "../../../base/index.ts";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import { uploadResource } from "../../viewkit/uploadResource.ts";
import { downloadObjectToFile } from "../../uikit/imageViewer/download.ts";
import type { LegacyView } from "./LegacyView.ts";
import type { KeyedPicture } from "./page/protocol.ts";

/** The stored file's path; "" after a failure, of which the user has been told. */
function uploadNoteImageFile(view: LegacyView, file: File): Promise<string> {
  return view.body.saveResource(file).catch(() => "");
}

/** Those that the page can't show become attachments, which open in the system's program, with links to them. */
async function attachPictures(view: LegacyView, files: File[]): Promise<void> {
  const { store, props } = view;
  const { docGuid } = props.note;
  const { attachmentApi, docApi } = getNoteKbServices(store, props.note);
  const attachments = await Promise.all(files.map((file) => attachmentApi.saveAttachment({ docGuid }, file)));
  view.send("executeCommand", {
    command: "insertAttachments",
    params: { attachments: attachments.map(({ attGuid, name }) => ({ attGuid, name })) },
  });
  store.noteList.updateNote(await docApi.getDoc(docGuid, "local"));
}

export async function insertPictures(view: LegacyView, files: File[]): Promise<void> {
  // An encrypted note keeps them within its page: attachments aren't encrypted.
  const [undrawn, drawn] = partition(
    files,
    ({ name, type }) => !view.props.note.protected && isUndrawnPicture(name, type),
  );
  const images = (await Promise.all(drawn.map((file) => uploadNoteImageFile(view, file)))).filter(Boolean);
  if (images.length > 0) view.send("executeCommand", { command: "insertImage", params: { images } });
  if (undrawn.length > 0) toastOnError(attachPictures(view, undrawn), "error.addAttachment");
}

export async function pickPictures(view: LegacyView, multiple: boolean): Promise<void> {
  await insertPictures(view, await uploadResource("image/*", { multiple }));
}

/** Keeps the pictures of pasted markup with the note. */
export async function storePicturesBySrc(view: LegacyView, pictures: KeyedPicture[]): Promise<void> {
  const store = async ({ key, src }: KeyedPicture) => {
    const file = await downloadObjectToFile(src);
    // A login page in a picture's place must not become its file.
    const isFound = file && !file.type.startsWith("text/html");
    return { key, src: isFound ? await uploadNoteImageFile(view, file) : "" };
  };
  const images = await Promise.all(pictures.map(store));
  view.send("executeCommand", { command: "uploadImagesBySrcFinished", params: { images } });
}
