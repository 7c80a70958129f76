import { base64ToBytes, bytesToBase64 } from "../../base/index.ts";

export type Bytes = Uint8Array<ArrayBuffer>;
type Encoding = "utf-8" | "base64";

function stringToArrayBuffer(text: string, encoding: Encoding = "utf-8"): Bytes {
  return encoding === "utf-8" ? new TextEncoder().encode(text) : base64ToBytes(text);
}

function arrayBufferToString(data: ArrayBuffer | Uint8Array, encoding: Encoding = "utf-8"): string {
  const bytes = data instanceof Uint8Array ? data : new Uint8Array(data);
  return encoding === "utf-8" ? new TextDecoder().decode(bytes) : bytesToBase64(bytes);
}

/** Conversions between texts and bytes. Base64 is read in its standard and its URL-safe form. */
export const OrvTools = {
  stringToArrayBuffer,
  arrayBufferToString,

  convertEncoding: (text: string, from: Encoding, to: Encoding): string =>
    arrayBufferToString(stringToArrayBuffer(text, from), to),

  /** At least 0. */
  maxVersion: (records: readonly { version: number }[]): number =>
    records.reduce((max, { version }) => Math.max(max, version), 0),
};
