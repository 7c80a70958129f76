import { bytesToHex, hexToBytes } from "@noble/hashes/utils.js";
import type { BridgeCrypto } from "../../main/bridge/index.ts";
import { findBridge } from "../core/findBridge.ts";
import { type Bytes, OrvTools } from "../core/OrvTools.ts";

const KEY_BYTES = 128;

/** Gives tests that run outside the desktop shell the one part of the bridge that the data layer uses. */
export function installTestBridge(): void {
  if (!findBridge()?.crypto) Object.assign(globalThis, { orvApp: { ...findBridge(), crypto: bridgeCrypto } });
}

const credentialKey = crypto.getRandomValues(new Uint8Array(32));

const bridgeCrypto: BridgeCrypto = {
  getCredentialKey: async () => credentialKey,

  async rsaGenerate() {
    const publicExponent = Uint8Array.of(1, 0, 1);
    const algorithm = { name: "RSA-OAEP", modulusLength: KEY_BYTES * 8, publicExponent, hash: "SHA-256" };
    const { privateKey } = await crypto.subtle.generateKey(algorithm, true, ["encrypt", "decrypt"]);
    const { n = "", e = "", d = "" } = await crypto.subtle.exportKey("jwk", privateKey);
    return { n, e, d };
  },

  async rsaEncrypt(data, { n, e }) {
    const message = toBytes(data);
    const padding = new Uint8Array(KEY_BYTES - message.length - 3).fill(0xa5);
    return power(Uint8Array.of(0, 2, ...padding, 0, ...message), BigInt(e), BigInt(n));
  },

  async rsaDecrypt(data, { n, d = "" }) {
    const padded = power(toBytes(data), BigInt(d), BigInt(n));
    if (padded[0] !== 0 || padded[1] !== 2) throw new Error("decryption failed");
    return padded.slice(padded.indexOf(0, 2) + 1);
  },
};

function toBytes(data: Uint8Array | string): Uint8Array {
  return typeof data === "string" ? OrvTools.stringToArrayBuffer(data) : data;
}

function power(bytes: Uint8Array, exponent: bigint, modulus: bigint): Bytes {
  let result = 1n;
  let square = BigInt(`0x${bytesToHex(bytes)}`);
  for (let rest = exponent; rest > 0n; rest >>= 1n) {
    if (rest & 1n) result = (result * square) % modulus;
    square = (square * square) % modulus;
  }
  return new Uint8Array(hexToBytes(result.toString(16).padStart(KEY_BYTES * 2, "0")));
}
