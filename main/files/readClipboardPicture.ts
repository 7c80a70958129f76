import { realpath } from "node:fs/promises";
import { fileURLToPath } from "node:url";
import { imageSize } from "image-size";
import { assert } from "../ipc/assert.ts";
import { readOrdinaryFile } from "./readOrdinaryFile.ts";

/**
 * Where office programs leave the pictures of what they have copied, for whoever pastes it. LibreOffice's folder also
 * holds its open documents; the copied pictures in it are named by checksums, which no page can guess.
 */
const CLIPBOARD_PICTURE = /[/\\](?:[mk]sohtml\w*[/\\]|lu\w+\.tmp[/\\]lu\w+_tmp_[\da-f]+\.\w+$)/i;

/**
 * Reads a picture that copied text names by its "file:" address. A page may put any address on the clipboard, so only
 * pictures come out, only those that were left for the clipboard, and no other computer is asked.
 */
export async function readClipboardPicture(address: URL): Promise<Buffer> {
  assert(address.host === "", "the file is on another computer");
  // Everybody on this computer may put a folder of such a name into "/tmp", with links to other people's files.
  const path = await realpath(fileURLToPath(address));
  assert(CLIPBOARD_PICTURE.test(path), "the file was not left for the clipboard");
  const bytes = await readOrdinaryFile(path);
  // Fails for anything else.
  imageSize(bytes);
  return bytes;
}
