import { isDrawable } from "./drawable.ts";

/** In this one a sign can hide behind others. Browsers read all others, or what claims to be in them, as we do. */
const UNCLEAR_ENCODING = /^[^>]{0,200}encoding\s*=\s*["'][^"']*iso-?2022/i;
/** A data address whose type a browser takes for a drawing's. */
const DRAWING_ADDRESS = /^[\0-\x20]*data:[^,]*svg[^,]*,/i;
const NO_PICTURE = "data:,";

/** As a browser reads it: a mark at its start says more than the text's own declaration. */
export function isDrawableFile(bytes: Uint8Array): boolean {
  const [first, second] = bytes;
  const wide = first === 0xfe && second === 0xff ? "utf-16be" : first === 0xff && second === 0xfe ? "utf-16le" : "";
  const markup = new TextDecoder(wide || "utf-8").decode(bytes);
  return !markup.includes("\0") && (wide !== "" || !UNCLEAR_ENCODING.test(markup)) && isDrawable(markup);
}

/** For a picture that isn't served to the page, such as one that is about to be uploaded. */
export async function isDrawableBlob(picture: Blob): Promise<boolean> {
  return !picture.type.includes("svg") || isDrawableFile(new Uint8Array(await picture.arrayBuffer()));
}

/** Of a data address. Others are checked where they are served. */
function readDrawing(address: string, head: string): Uint8Array {
  const text = address.slice(head.length).replace(/[^\0-\x7f]+/g, encodeURIComponent);
  const bytes = text.replace(/%([\da-f]{2})/gi, (_, hex: string) => String.fromCharCode(Number.parseInt(hex, 16)));
  const isBase64 = /;\s*base64\s*,$/i.test(head);
  return Uint8Array.from(isBase64 ? atob(bytes.replace(/[^\w+/]/g, "")) : bytes, (char) => char.charCodeAt(0));
}

/** The address itself, or for a drawing that would hold up the window one that shows as a picture that can't be shown. */
export function toDrawableAddress(address: string): string {
  // A browser leaves them out.
  const plain = /[\t\n\r]/.test(address) ? address.replace(/[\t\n\r]/g, "") : address;
  const [head] = DRAWING_ADDRESS.exec(plain) ?? [];
  if (!head) return address;
  try {
    return isDrawableFile(readDrawing(plain, head)) ? address : NO_PICTURE;
  } catch {
    // The browser can't read it either.
    return NO_PICTURE;
  }
}
