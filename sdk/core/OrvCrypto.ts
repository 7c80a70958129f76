import { md5 as md5Digest } from "@noble/hashes/legacy.js";
import { bytesToHex } from "@noble/hashes/utils.js";
import { rsaDecrypt, rsaEncrypt, rsaGenerate, type RsaKey } from "../../base/index.ts";
import { OrvTools, type Bytes } from "./OrvTools.ts";

export type { RsaKey };

const { stringToArrayBuffer: toBytes, arrayBufferToString: toText } = OrvTools;

/** The fixed vector and the key made by MD5 are how existing notes and certificates are stored. */
const AES = { name: "AES-CBC", iv: toBytes("9e4b7d2a6c1f8e3d") };
const AES_BLOCK_BYTES = 16;
/** Of a file that is encrypted piece by piece. Short enough that nobody who types meanwhile has to wait. */
const PIECE_BYTES = 512 * 1024;

function md5(text: string): string {
  return bytesToHex(md5Digest(toBytes(text)));
}

function importAesKey(password: string, use: KeyUsage): Promise<CryptoKey> {
  return crypto.subtle.importKey("raw", toBytes(md5(password)), AES.name, false, [use]);
}

async function aes(direction: "encrypt" | "decrypt", data: BufferSource, password: string): Promise<Bytes> {
  const key = await importAesKey(password, direction);
  return new Uint8Array(await crypto.subtle[direction](AES, key, data));
}

async function aesEncryptFile(file: Blob, password: string): Promise<Blob> {
  const key = await importAesKey(password, "encrypt");
  const pieces: Blob[] = [];
  let { iv } = AES;
  // The last one, with the padding, may hold nothing else.
  for (let start = 0; start <= file.size; start += PIECE_BYTES) {
    const piece = await file.slice(start, start + PIECE_BYTES).arrayBuffer();
    const padded = new Uint8Array(await crypto.subtle.encrypt({ ...AES, iv }, key, piece));
    const sealed = piece.byteLength < PIECE_BYTES ? padded : padded.subarray(0, PIECE_BYTES);
    iv = sealed.slice(-AES_BLOCK_BYTES);
    pieces.push(new Blob([sealed]));
  }
  return new Blob(pieces);
}

function base64ToDecimal(base64: string): string {
  return BigInt(`0x${bytesToHex(toBytes(base64, "base64"))}`).toString();
}

/** The ciphers of certificates and encrypted notes. They work without the bridge, as the sync worker has none. */
export const OrvCrypto = {
  md5,
  aesEncrypt: (data: BufferSource, password: string): Promise<Bytes> => aes("encrypt", data, password),
  /** Gives the same bytes, which are never all in memory. */
  aesEncryptFile,
  /** A wrong password nearly always fails with the platform's error, but about one in 256 gives noise instead. */
  aesDecrypt: (data: BufferSource, password: string): Promise<Bytes> => aes("decrypt", data, password),

  /** Protects a private exponent with the certificate's password; gives Base64. */
  encryptD: async (text: string, password: string): Promise<string> =>
    toText(await aes("encrypt", toBytes(text), password), "base64"),
  decryptD: async (base64: string, password: string): Promise<string> =>
    toText(await aes("decrypt", toBytes(base64, "base64"), password)),

  rsaGenerate: async (): Promise<Required<RsaKey>> => {
    const { n, e, d } = await rsaGenerate();
    return { n: base64ToDecimal(n), e: base64ToDecimal(e), d: base64ToDecimal(d) };
  },
  rsaEncrypt: async ({ n, e }: RsaKey, data: Bytes): Promise<Bytes> => rsaEncrypt(data, { n, e }),
  rsaDecrypt: async (key: Required<RsaKey>, data: Bytes): Promise<Bytes> => rsaDecrypt(data, key),
  encryptRandomKey: async (text: string, key: RsaKey): Promise<Bytes> => rsaEncrypt(toBytes(text), key),
  decryptRandomKey: async (data: Bytes, key: Required<RsaKey>): Promise<string> => toText(rsaDecrypt(data, key)),
};
