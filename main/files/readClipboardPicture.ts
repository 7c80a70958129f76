import { fileURLToPath } from "node:url";
import { imageSize } from "image-size";
import { assert } from "../ipc/assert.ts";
import { readOrdinaryFile } from "./readOrdinaryFile.ts";

/** Where office programs leave the pictures of what they have copied, for whoever pastes it. */
const CLIPBOARD_FOLDER = /[/\\][mk]sohtml\w*[/\\]/i;

/**
 * Reads a picture that copied text names by its "file:" address. A page may put any address on the clipboard, so only
 * pictures come out, only from the clipboard's own folder, and no other computer is asked.
 */
export async function readClipboardPicture(address: URL): Promise<Buffer> {
  assert(address.host === "", "the file is on another computer");
  const path = fileURLToPath(address);
  assert(CLIPBOARD_FOLDER.test(path), "the file is not in the clipboard's folder");
  const bytes = await readOrdinaryFile(path);
  // Fails for anything else.
  imageSize(bytes);
  return bytes;
}
