import { isDrawable } from "./drawable.ts";
import { decodeDrawing, readDrawing } from "./readDrawing.ts";

/** A data address whose type a browser takes for a drawing's. */
const DRAWING_ADDRESS = /^[\0-\x20]*data:[^,]*svg[^,]*,/i;
const NO_PICTURE = "data:,";

export function isDrawableFile(bytes: Uint8Array): boolean {
  try {
    return isDrawable(decodeDrawing(bytes));
  } catch {
    // The browser can't read it either.
    return false;
  }
}

/** For a picture that isn't served to the page, such as one that is about to be uploaded. */
export async function isDrawableBlob(picture: Blob): Promise<boolean> {
  return !picture.type.includes("svg") || isDrawableFile(new Uint8Array(await picture.arrayBuffer()));
}

/** The address itself, or for a drawing that would hold up the window one that shows as a picture that can't be shown. */
export function toDrawableAddress(address: string): string {
  // A browser leaves them out.
  const plain = /[\t\n\r]/.test(address) ? address.replace(/[\t\n\r]/g, "") : address;
  const [head] = DRAWING_ADDRESS.exec(plain) ?? [];
  if (!head) return address;
  try {
    return isDrawable(readDrawing(head, plain.slice(head.length))) ? address : NO_PICTURE;
  } catch {
    // The browser can't read it either.
    return NO_PICTURE;
  }
}
