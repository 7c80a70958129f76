import { createCipheriv, createDecipheriv } from "node:crypto";
import { rsaDecrypt, rsaEncrypt, rsaGenerate } from "../../base/index.ts";
import type { Secrets } from "../settings/Secrets.ts";
import type { Shell } from "../shell/Shell.ts";

/** Part of the stored form of encrypted notes. */
const AES_VECTOR = "9e4b7d2a6c1f8e3d";

export function aesEncrypt(data: Uint8Array | string, key: Uint8Array | string): Uint8Array {
  const cipher = createCipheriv("aes-256-cbc", key, AES_VECTOR);
  return Buffer.concat([cipher.update(Buffer.from(data)), cipher.final()]);
}

export function aesDecrypt(data: Uint8Array | string, key: Uint8Array | string): Uint8Array {
  const decipher = createDecipheriv("aes-256-cbc", key, AES_VECTOR);
  return Buffer.concat([decipher.update(Buffer.from(data)), decipher.final()]);
}

/** These channels carry key material, so their failures reject the call and stay out of the log. */
export function registerCryptoChannels(shell: Shell, secrets: Secrets): void {
  const operations: Record<string, (...args: never[]) => unknown> = {
    "orv-aes-encrypt": aesEncrypt,
    "orv-aes-decrypt": aesDecrypt,
    "orv-rsa-encrypt": rsaEncrypt,
    "orv-rsa-decrypt": rsaDecrypt,
    "orv-rsa-generate": rsaGenerate,
    "orv-credential-key": () => secrets.deriveKey("sign-in credentials"),
  };
  for (const [channel, operation] of Object.entries(operations)) {
    shell.handle(channel, (_sender, args) => operation(...(args as never[])));
  }
}
