import { bytesToHex } from "@noble/hashes/utils.js";

/** SHA-256 in hexadecimal. By it client and server notice a resource that was replaced under its name. */
export async function contentHash(data: Blob): Promise<string> {
  return bytesToHex(new Uint8Array(await crypto.subtle.digest("SHA-256", await data.arrayBuffer())));
}
