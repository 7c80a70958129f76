// The text of a drawing, as a browser decodes it. Read in another way, a name could hide.

const DECLARED = /^[^>]{0,200}encoding\s*=\s*["']([^"']+)/;
const CHARSET = /;\s*charset\s*=\s*["']?([^"';,\s]+)/i;

/** @throws Error when it isn't clear. */
export function decodeDrawing(bytes: Uint8Array, charset?: string): string {
  const [first, second] = bytes;
  const wide = first === 0xfe && second === 0xff ? "utf-16be" : first === 0xff && second === 0xfe ? "utf-16le" : "";
  const [, declared = "utf-8"] = DECLARED.exec(new TextDecoder().decode(bytes.subarray(0, 300))) ?? [];
  const isWideByName = /^utf-?16/i.test(declared);
  // Who can read that it says so sees that it isn't.
  const markup = new TextDecoder(wide || charset || (isWideByName ? "utf-8" : declared)).decode(bytes);
  if (markup.includes("\0")) throw new Error("an unclear encoding");
  return markup;
}

/** @param head A data address up to its comma. */
export function readDrawing(head: string, content: string): string {
  const text = content.replace(/[^\0-\x7f]+/g, encodeURIComponent);
  const bytes = text.replace(/%([\da-f]{2})/gi, (_, hex: string) => String.fromCharCode(Number.parseInt(hex, 16)));
  const isBase64 = /;\s*base64\s*,$/i.test(head);
  const plain = isBase64 ? atob(bytes.replace(/[^\w+/]/g, "")) : bytes;
  const [, charset] = CHARSET.exec(head) ?? [];
  return decodeDrawing(
    Uint8Array.from(plain, (char) => char.charCodeAt(0)),
    charset,
  );
}
