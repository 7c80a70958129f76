import { md5 } from "@noble/hashes/legacy.js";
import { bytesToHex, utf8ToBytes } from "@noble/hashes/utils.js";

export function md5Hex(text: string): string {
  return bytesToHex(md5(utf8ToBytes(text)));
}

/** The key under which an image embed stores a value of one of its pictures. */
export function imageKey(source: string, field: string): string {
  return `${md5Hex(source)}_${field}`;
}
