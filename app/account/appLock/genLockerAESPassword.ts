import { base64ToBytes, bytesToBase64 } from "../../../base/index.ts";
import { OrvCrypto } from "../../../sdk/index.ts";

/** Reads any text as Base64: both alphabets count, other characters are skipped, and it ends at the first "=". */
function decodeLeniently(text: string) {
  const digits = text
    .replace(/=.*/s, "")
    .replaceAll("-", "+")
    .replaceAll("_", "/")
    .replaceAll(/[^A-Za-z\d+/]/g, "");
  // A last digit on its own holds no whole byte.
  return base64ToBytes(digits.length % 4 === 1 ? digits.slice(0, -1) : digits);
}

/** What is stored in place of a lock password: the user's guid, encrypted with it. */
export async function genLockerAESPassword(userGuid: string, password: string): Promise<string> {
  return bytesToBase64(await OrvCrypto.aesEncrypt(new Uint8Array(decodeLeniently(userGuid)), password));
}
