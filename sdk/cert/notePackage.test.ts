import { unzipSync, zipSync } from "fflate";
import { beforeAll, expect, test } from "vitest";
import { OrvCrypto, type RsaKey } from "../core/OrvCrypto.ts";
import { bytesOf, textOf } from "../testing/notes.ts";
import { openNote, sealNote } from "./notePackage.ts";

const log = { debug: () => {}, error: () => {} };
const HEAD = [0x51, 0x4d, 0x5a, 0x52, 1, 0, 0, 0, 128, 0, 0, 0];
let key: Required<RsaKey>;

beforeAll(async () => {
  key = await OrvCrypto.rsaGenerate();
});

test.each(["page", "\ufeffpage"])("the package of %j has the stored layout and one byte-order mark", async (page) => {
  const files = new Map([
    ["a.png", new Blob(["picture"])],
    ["b.png", new Blob()],
    ["c.png", new Blob(["another"])],
  ]);
  const sealed = new Uint8Array(await (await sealNote(bytesOf(page), files, key, log)).arrayBuffer());
  expect([...sealed.subarray(0, 12), ...sealed.subarray(140, 156)]).toEqual([...HEAD, ...new Uint8Array(16)]);
  const noteKey = await OrvCrypto.decryptRandomKey(sealed.slice(12, 140), key);
  expect(noteKey).toHaveLength(72);
  expect(unzipSync(await OrvCrypto.aesDecrypt(sealed.subarray(156), noteKey))).toEqual({
    "index.html": bytesOf("\ufeffpage"),
    "index_files/": new Uint8Array(),
    "index_files/a.png": bytesOf("picture"),
    "index_files/b.png": new Uint8Array(),
    "index_files/c.png": bytesOf("another"),
  });
});

test("a compressed package with a UTF-16 page, as other clients write it, opens", async () => {
  const archive = zipSync({
    "index.html": Uint8Array.of(0xff, 0xfe, 0xb0, 0x8b),
    "index_files/a.png": bytesOf("picture"),
  });
  const encryptedKey = await OrvCrypto.encryptRandomKey("key", key);
  const sealed = Uint8Array.of(
    ...HEAD,
    ...encryptedKey,
    ...new Uint8Array(16),
    ...(await OrvCrypto.aesEncrypt(archive, "key")),
  );
  const { page, resources } = await openNote(sealed, key, log);
  expect([textOf(page), [...resources.keys()]]).toEqual(["记", ["a.png"]]);
});

test.each([
  [HEAD, 127, "encrypted data too small"],
  [HEAD.with(3, 0), 200, "wrong signature"],
  [HEAD.with(4, 2), 200, "unsupported encrypted note version: 2"],
])("bytes that are no package are refused: %#", async (head, length, message) => {
  const sealed = new Uint8Array(length);
  sealed.set(head);
  await expect(openNote(sealed, key, log)).rejects.toMatchObject({
    extern: "encrypt",
    msg: expect.stringContaining(message),
  });
});
