// The stored form of an encrypted text. Every client of a note has to agree on it, byte for byte.
import { cbc } from "@noble/ciphers/aes.js";
import { hmac } from "@noble/hashes/hmac.js";
import { md5 } from "@noble/hashes/legacy.js";
import { sha256 } from "@noble/hashes/sha2.js";
import { bytesToHex, concatBytes, randomBytes, utf8ToBytes } from "@noble/hashes/utils.js";
import { base64ToBytes, bytesToBase64 } from "../../../base/index.ts";

/** Is encrypted in place of an empty text. */
const EMPTY_TEXT_MARKER = "orvella:encrypt-text:empty:7c1f5e0b9d3a48e2b6c04f8a1d97";
const SALT_HEADER = utf8ToBytes("Salted__");
const SALT_BYTES = 8;
const CHECK_DIGITS = 64;

/** Of the owner's id, not the reader's: whoever knows the password gets the same key. */
export function genKey(ownerId: string, password: string): string {
  return bytesToHex(md5(utf8ToBytes(`${ownerId}|${password}`)));
}

/** AES-256 with key and vector derived as OpenSSL does for a passphrase. */
function createCipher(key: string, salt: Uint8Array) {
  const seed = concatBytes(utf8ToBytes(key), salt);
  const first = md5(seed);
  const second = md5(concatBytes(first, seed));
  return cbc(concatBytes(first, second), md5(concatBytes(second, seed)));
}

function checkOf(encrypted: string, key: string): string {
  return bytesToHex(hmac(sha256, sha256(utf8ToBytes(key)), utf8ToBytes(encrypted)));
}

/** A check value, then the cipher text with a fresh salt. Without a key it is the text itself. */
export function encryptText(text: string, key: string | undefined): string {
  if (!key) return text;
  const salt = randomBytes(SALT_BYTES);
  const bytes = createCipher(key, salt).encrypt(utf8ToBytes(text || EMPTY_TEXT_MARKER));
  const encrypted = bytesToBase64(concatBytes(SALT_HEADER, salt, bytes));
  return checkOf(encrypted, key) + encrypted;
}

/** Undefined when the key does not fit. Without a key it is the stored text itself. */
export function decryptText(stored: string, key: string | undefined): string | undefined {
  if (!key) return stored;
  const encrypted = stored.slice(CHECK_DIGITS);
  if (stored.slice(0, CHECK_DIGITS) !== checkOf(encrypted, key)) return undefined;
  const bytes = base64ToBytes(encrypted).subarray(SALT_HEADER.length);
  const plain = createCipher(key, bytes.subarray(0, SALT_BYTES)).decrypt(bytes.subarray(SALT_BYTES));
  const text = new TextDecoder("utf-8", { ignoreBOM: true }).decode(plain);
  return text === EMPTY_TEXT_MARKER ? "" : text;
}
