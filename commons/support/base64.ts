/** URL-safe Base64 without padding. A text is encoded as UTF-8 first. */
export function toBase64URL(input: string | Uint8Array): string {
  const bytes = typeof input === "string" ? new TextEncoder().encode(input) : input;
  let binary = "";
  for (const byte of bytes) binary += String.fromCharCode(byte);
  return btoa(binary).replaceAll("+", "-").replaceAll("/", "_").replaceAll("=", "");
}

/** Accepts both alphabets and skips every other character. */
export function fromBase64ToUint8Array(base64: string): Uint8Array<ArrayBuffer> {
  const digits = base64
    .replaceAll("-", "+")
    .replaceAll("_", "/")
    .replace(/[^A-Za-z0-9+/]/g, "");
  // A last digit on its own holds less than a byte.
  const binary = atob(digits.length % 4 === 1 ? digits.slice(0, -1) : digits);
  return Uint8Array.from(binary, (char) => char.charCodeAt(0));
}

export function fromBase64(base64: string): string {
  return new TextDecoder().decode(fromBase64ToUint8Array(base64));
}
