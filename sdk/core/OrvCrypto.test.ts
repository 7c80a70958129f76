import { expect, test } from "vitest";
import { GuidTools } from "./GuidTools.ts";
import { OrvCrypto } from "./OrvCrypto.ts";
import { orvPinyin } from "./orvPinyin.ts";
import { Qmz } from "./Qmz.ts";

test("the cipher of stored certificates is the one that OpenSSL computes from the same key and vector", async () => {
  expect(await OrvCrypto.encryptD("12345", "pässword")).toBe("2bRhDo51p3d586OBU4tfaA==");
  expect(await OrvCrypto.decryptD("2bRhDo51p3d586OBU4tfaA==", "pässword")).toBe("12345");
  await expect(OrvCrypto.decryptD("2bRhDo51p3d586OBU4tfaA==", "another")).rejects.toThrow();
});

test.each([0, 15, 512 * 1024, 600_000])(
  "a file of %i bytes is encrypted piece by piece to the same bytes",
  async (size) => {
    const file = new Uint8Array(size).fill(7);
    const inPieces = await (await OrvCrypto.aesEncryptFile(new Blob([file]), "key")).arrayBuffer();
    const inOneGo = await OrvCrypto.aesEncrypt(file, "key");
    expect(inPieces.byteLength).toBe(inOneGo.length);
    // Each block depends on all before it.
    expect(new Uint8Array(inPieces).slice(-64)).toEqual(inOneGo.slice(-64));
  },
);

test("a new RSA key is decimal and opens what it has sealed", async () => {
  const key = await OrvCrypto.rsaGenerate();
  expect(key).toEqual({ n: expect.stringMatching(/^\d{308,309}$/), e: "65537", d: expect.stringMatching(/^\d+$/) });
  expect(await OrvCrypto.decryptRandomKey(await OrvCrypto.encryptRandomKey("钥匙", key), key)).toBe("钥匙");
});

test.each([
  ["00000000-0000-0000-0000-000000000000", "0".repeat(24)],
  ["ffffffff-ffff-ffff-ffff-ffffffffffff", "3_____".repeat(4)],
  ["12345678-9abc-def0-1234-56789abcdef0", "0id5pU2qLdXM0id5pU2qLdXM"],
])("the guid %s has the short id %s", (guid, sid) => {
  expect([GuidTools.guid2sid(guid.toUpperCase()), GuidTools.sid2guid(sid)]).toEqual([sid, guid]);
});

test("guids are of version 4, and what is no short id gives none", () => {
  expect(GuidTools.gen()).toMatch(/^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/);
  expect(["0".repeat(23), `+${"0".repeat(23)}`].map(GuidTools.sid2guid)).toEqual([null, null]);
});

test("a package gives back its files and folders", async () => {
  const qmz = new Qmz();
  qmz.addFolder("index_files");
  qmz.addFile("index_files/图 1.png", Uint8Array.of(1, 2));
  expect(new Qmz().load(new Uint8Array(await (await qmz.zip()).arrayBuffer()))).toEqual([
    { name: "index_files/", dir: true, bytes: new Uint8Array() },
    { name: "index_files/图 1.png", dir: false, bytes: Uint8Array.of(1, 2) },
  ]);
});

test("pinyin has no tones and leaves other letters alone", async () => {
  expect(await orvPinyin("张三 Li")).toBe("zhangsan Li");
});
