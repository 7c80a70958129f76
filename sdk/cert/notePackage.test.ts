/*
 * Pins the byte layout that sealNote writes and checks what openNote accepts and refuses. One RSA
 * key pair is made before the tests and shared by them. Archives that sealNote wouldn't write are
 * wrapped by openArchive, so openNote also meets compressed, UTF-16 and oversized content.
 */
import { unzipSync, zipSync } from "fflate";
import { beforeAll, expect, test } from "vitest";
import { OrvCrypto, type RsaKey } from "../core/OrvCrypto.ts";
import { bytesOf, textOf } from "../testing/notes.ts";
import { openNote, sealNote } from "./notePackage.ts";

const log = { debug: () => {}, error: () => {} };
/**
 * The first twelve bytes of a package: signature, version 1 and key length 128, both numbers with
 * the low byte first.
 */
const HEAD = [0x51, 0x4d, 0x5a, 0x52, 1, 0, 0, 0, 128, 0, 0, 0];
let key: Required<RsaKey>;

beforeAll(async () => {
  key = await OrvCrypto.rsaGenerate();
});

// The second page already begins with the mark; both must end up with exactly one.
test.each(["page", "\ufeffpage"])("the package of %j has the stored layout and one byte-order mark", async (page) => {
  const files = new Map([
    ["a.png", new Blob(["picture"])],
    ["b.png", new Blob()],
    ["c.png", new Blob(["another"])],
  ]);
  const sealed = new Uint8Array(await (await sealNote(bytesOf(page), files, key, log)).arrayBuffer());
  // Bytes 12 to 139 differ on each run because the note key is new, so only the parts around them
  // are compared: the head and the 16 reserved zeros.
  expect([...sealed.subarray(0, 12), ...sealed.subarray(140, 156)]).toEqual([...HEAD, ...new Uint8Array(16)]);
  const noteKey = await OrvCrypto.decryptRandomKey(sealed.slice(12, 140), key);
  // Two generated guids of 36 characters each.
  expect(noteKey).toHaveLength(72);
  expect(unzipSync(await OrvCrypto.aesDecrypt(sealed.subarray(156), noteKey))).toEqual({
    "index.html": bytesOf("\ufeffpage"),
    "index_files/": new Uint8Array(),
    "index_files/a.png": bytesOf("picture"),
    "index_files/b.png": new Uint8Array(),
    "index_files/c.png": bytesOf("another"),
  });
});

/**
 * Builds a package by hand around any archive, with "key" as the note key.
 */
async function openArchive(archive: Uint8Array<ArrayBuffer>) {
  const encryptedKey = await OrvCrypto.encryptRandomKey("key", key);
  const body = await OrvCrypto.aesEncrypt(archive, "key");
  const parts = [Uint8Array.from(HEAD), encryptedKey, new Uint8Array(16), body];
  return openNote(new Uint8Array(await new Blob(parts).arrayBuffer()), key, log);
}

test("a compressed package with a UTF-16 page, as other clients write it, opens", async () => {
  const archive = zipSync({
    "index.html": Uint8Array.of(0xff, 0xfe, 0xb0, 0x8b),
    "index_files/a.png": bytesOf("picture"),
  });
  const { page, resources } = await openArchive(archive);
  expect([textOf(page), [...resources.keys()]]).toEqual(["记", ["a.png"]]);
});

test("a package whose thousand files are the same million bytes is refused", async () => {
  const archive = zipSync({ "index.html": new Uint8Array(1_000_000) }, { level: 0 });
  // A zip without a comment ends in a record of 22 bytes. Its offset 16 tells where the directory
  // starts, its offset 8 how many entries there are.
  const [end, fields] = [archive.length - 22, new DataView(archive.buffer)];
  const start = fields.getUint32(end + 16, true);
  fields.setUint16(end + 8, 1000, true);
  // Every copy of the directory entry points to the same stored bytes, so an archive of little
  // over 1 MB claims 1000 × 1,000,000 bytes. The limit has to count the sum, as no single file is
  // too large. The directory still starts at the same place, so that offset needs no change.
  const entries = Array<Uint8Array<ArrayBuffer>>(1000).fill(archive.subarray(start, end));
  const repeated = new Blob([archive.subarray(0, start), ...entries, archive.subarray(end)]);
  await expect(openArchive(new Uint8Array(await repeated.arrayBuffer()))).rejects.toMatchObject({ extern: "TooLarge" });
});

test.each([
  [HEAD, 127, "encrypted data too small"],
  [HEAD.with(3, 0), 200, "wrong signature"],
  [HEAD.with(4, 2), 200, "unsupported encrypted note version: 2"],
])("bytes that are no package are refused: %#", async (head, length, message) => {
  // The rest stays zero, which is enough: these checks fail before the RSA key is used.
  const sealed = new Uint8Array(length);
  sealed.set(head);
  await expect(openNote(sealed, key, log)).rejects.toMatchObject({
    extern: "encrypt",
    msg: expect.stringContaining(message),
  });
});
