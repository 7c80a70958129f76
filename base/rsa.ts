// RSA with PKCS#1 v1.5 padding on plain numbers. Stored keys hold no primes, and neither Node nor WebCrypto
// decrypts with such a key or this padding, so the power is computed here.
import { base64ToBytes } from "./base64.ts";

/** Big integers as decimal text or as Base64 of their big-endian bytes. Only decryption needs `d`. */
export interface RsaKey {
  n: string;
  e: string;
  d?: string;
}

/** Two leading bytes, at least eight random ones and the zero that ends them. */
const MIN_PADDING_BYTES = 11;

function toNumber(bytes: Uint8Array): bigint {
  return bytes.reduce((number, byte) => (number << 8n) | BigInt(byte), 0n);
}

function toBytes(number: bigint, length: number): Uint8Array<ArrayBuffer> {
  return Uint8Array.from({ length }, (_, i) => Number((number >> BigInt(8 * (length - 1 - i))) & 0xffn));
}

function readNumber(text: string | undefined): bigint {
  if (!text) throw new Error("the RSA key is incomplete");
  return /^\d+$/.test(text) ? BigInt(text) : toNumber(base64ToBytes(text));
}

function power(base: bigint, exponent: bigint, modulus: bigint): bigint {
  let result = 1n;
  for (let square = base % modulus, rest = exponent; rest > 0n; square = (square * square) % modulus, rest >>= 1n) {
    if (rest & 1n) result = (result * square) % modulus;
  }
  return result;
}

function byteLengthOf(modulus: bigint): number {
  return Math.ceil(modulus.toString(16).length / 2);
}

function asBytes(data: Uint8Array | string): Uint8Array {
  return typeof data === "string" ? new TextEncoder().encode(data) : data;
}

export function rsaEncrypt(data: Uint8Array | string, key: RsaKey): Uint8Array<ArrayBuffer> {
  const message = asBytes(data);
  const modulus = readNumber(key.n);
  const length = byteLengthOf(modulus);
  if (message.length > length - MIN_PADDING_BYTES) throw new Error("data too large for key size");
  const random = crypto.getRandomValues(new Uint32Array(length - message.length - 3));
  const block = Uint8Array.of(0, 2, ...random.map((value) => 1 + (value % 255)), 0, ...message);
  return toBytes(power(toNumber(block), readNumber(key.e), modulus), length);
}

export function rsaDecrypt(data: Uint8Array | string, key: RsaKey): Uint8Array<ArrayBuffer> {
  const modulus = readNumber(key.n);
  const cipher = toNumber(asBytes(data));
  const block = toBytes(power(cipher, readNumber(key.d), modulus), byteLengthOf(modulus));
  const start = block.indexOf(0, 2) + 1;
  if (cipher >= modulus || block[0] !== 0 || block[1] !== 2 || start < MIN_PADDING_BYTES) {
    throw new Error("RSA decryption failed");
  }
  return block.slice(start);
}

/** A new key in URL-safe Base64. Its size is part of the stored form of encrypted notes. */
export async function rsaGenerate(): Promise<Required<RsaKey>> {
  const algorithm = { name: "RSA-OAEP", hash: "SHA-256", modulusLength: 1024, publicExponent: Uint8Array.of(1, 0, 1) };
  const { privateKey } = await crypto.subtle.generateKey(algorithm, true, ["decrypt"]);
  const { n, e, d } = await crypto.subtle.exportKey("jwk", privateKey);
  if (!n || !e || !d) throw new Error("RSA key generation failed");
  return { n, e, d };
}
