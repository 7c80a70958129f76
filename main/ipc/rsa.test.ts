import { constants, createPublicKey, publicEncrypt } from "node:crypto";
import { expect, test } from "vitest";
import { rsaDecrypt, rsaEncrypt, rsaGenerate } from "../../base/index.ts";

const key = await rsaGenerate();
const decimal = (text: string) => BigInt(`0x${Buffer.from(text, "base64url").toString("hex")}`).toString();
const read = (bytes: Uint8Array) => new TextDecoder().decode(bytes);

test("it reads what another implementation has encrypted, with the key in either form", () => {
  const publicKey = createPublicKey({ key: { kty: "RSA", n: key.n, e: key.e }, format: "jwk" });
  const cipher = publicEncrypt({ key: publicKey, padding: constants.RSA_PKCS1_PADDING }, Buffer.from("\0密码"));
  expect(read(rsaDecrypt(cipher, key))).toBe("\0密码");
  expect(read(rsaDecrypt(cipher, { n: decimal(key.n), e: "65537", d: decimal(key.d) }))).toBe("\0密码");
});

test("117 bytes fit into a block of 128; more do not", () => {
  const cipher = rsaEncrypt("a".repeat(117), key);
  expect(cipher).toHaveLength(128);
  expect(read(rsaDecrypt(cipher, key))).toBe("a".repeat(117));
  expect(() => rsaEncrypt("a".repeat(118), key)).toThrow("too large");
});

test("a block without the padding is refused", () => {
  expect(() => rsaDecrypt(Uint8Array.of(1), key)).toThrow("decryption failed");
});
