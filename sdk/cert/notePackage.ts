/*
 * Seals a note's page and resources into one encrypted blob and opens it again. Sealing zips the
 * files, encrypts the archive with a fresh note key, and puts that key, encrypted by RSA, into a
 * fixed header. Opening goes the other way: check the header, decrypt the key, decrypt the
 * archive, sort its files into page and resources. The offsets below serve both directions, so
 * changing one makes stored packages unreadable.
 */
import { constants } from "../core/constants.ts";
import { GuidTools } from "../core/GuidTools.ts";
import { OrvCrypto, type RsaKey } from "../core/OrvCrypto.ts";
import { Extern, OrvSdkError } from "../core/OrvSdkError.ts";
import { OrvTools, type Bytes } from "../core/OrvTools.ts";
import { Qmz } from "../core/Qmz.ts";
import type { SdkLogger } from "../core/SdkLogger.ts";

// The encrypted package of a note. Numbers are 32-bit little-endian integers.
//   0 "QMZR" | 4 version | 8 key length | 12 note key, by RSA | 140 reserved | 156 zip archive, by AES with the note key

const SIGNATURE = "QMZR";
const VERSION = 1;
const VERSION_OFFSET = 4;
const KEY_LENGTH_OFFSET = 8;
const KEY_OFFSET = 12;
const KEY_BYTES = 128;
/**
 * The key ends at 12 + 128 = 140, and 16 reserved bytes follow.
 */
const BODY_OFFSET = 156;
const RESOURCE_FOLDER = "index_files/";
const UTF8_MARK = [0xef, 0xbb, 0xbf];
const UTF16_MARK = [0xff, 0xfe];

/** The readable body of a note. */
export interface NoteContent {
  /**
   * A UTF-16 page has been converted by now; any other keeps its bytes, including a UTF-8 mark.
   */
  page: Bytes;
  /**
   * Keyed by bare file name, without the folder.
   */
  resources: Map<string, Bytes>;
}

/** Told of each step; never of a key. */
export type PackageLog = Pick<SdkLogger, "debug" | "error">;

/**
 * Bytes shorter than the mark give undefined at the missing places, so the answer is false.
 */
const beginsWith = (bytes: Bytes, mark: number[]) => mark.every((byte, index) => bytes[index] === byte);
const damaged = (message: string) => OrvSdkError.internal(message, Extern.Encrypt);

/**
 * Returns the same array when the mark is there, else a copy that is three bytes longer.
 */
function withUtf8Mark(page: Bytes): Bytes {
  if (beginsWith(page, UTF8_MARK)) return page;
  const marked = new Uint8Array(UTF8_MARK.length + page.length);
  marked.set(UTF8_MARK);
  marked.set(page, UTF8_MARK.length);
  return marked;
}

/** Encrypts a note's body with a new note key, and that key with the certificate's public one. */
export async function sealNote(
  page: Bytes,
  resources: ReadonlyMap<string, Bytes | ArrayBuffer | Blob>,
  publicKey: RsaKey,
  log: PackageLog,
): Promise<Blob> {
  const archive = new Qmz();
  archive.addFile(constants.IndexHtml, withUtf8Mark(page));
  // Added even when there are no resources, so the folder entry is always in the archive.
  archive.addFolder(RESOURCE_FOLDER);
  for (const [name, content] of resources) archive.addFile(RESOURCE_FOLDER + name, content);
  const plain = await archive.zip();
  log.debug("qmz pass");

  const noteKey = GuidTools.gen() + GuidTools.gen();
  const encryptedKey = await OrvCrypto.encryptRandomKey(noteKey, publicKey);
  // The header has room for exactly 128 bytes; a longer key would run into the reserved bytes and
  // the body.
  if (encryptedKey.length !== KEY_BYTES) throw damaged("error key length");
  log.debug("aes key pass");
  const body = await OrvCrypto.aesEncryptFile(plain, noteKey);
  log.debug("encrypt data pass");

  // A new array is all zeros, so the reserved bytes need no writing.
  const header = new Uint8Array(BODY_OFFSET);
  const numbers = new DataView(header.buffer);
  header.set(OrvTools.stringToArrayBuffer(SIGNATURE));
  numbers.setInt32(VERSION_OFFSET, VERSION, true);
  numbers.setInt32(KEY_LENGTH_OFFSET, KEY_BYTES, true);
  header.set(encryptedKey, KEY_OFFSET);
  log.debug("concat data pass");
  return new Blob([header, body]);
}

/**
 * Checks size, signature and version in this order, so foreign bytes get a clear message before
 * any decryption is tried.
 */
function readEncryptedKey(sealed: Bytes, log: PackageLog): Bytes {
  if (sealed.length < KEY_BYTES) throw damaged("encrypted data too small");
  if (OrvTools.arrayBufferToString(sealed.subarray(0, VERSION_OFFSET)) !== SIGNATURE) {
    throw damaged("not a valid encrypted note, wrong signature");
  }
  log.debug("signature pass");
  // The offset matters when `sealed` is a view into a larger buffer; without it the numbers would
  // come from that buffer's start.
  const numbers = new DataView(sealed.buffer, sealed.byteOffset);
  const version = numbers.getInt32(VERSION_OFFSET, true);
  if (version !== VERSION) throw damaged(`unsupported encrypted note version: ${version}`);
  log.debug("version pass");
  const keyLength = numbers.getInt32(KEY_LENGTH_OFFSET, true);
  if (keyLength !== KEY_BYTES) log.error(`invalid encrypted note key length: ${keyLength}`);
  log.debug("key length pass");
  return sealed.slice(KEY_OFFSET, KEY_OFFSET + keyLength);
}

/** @throws OrvSdkError Internal when the bytes are no package; the cipher's own error when the key doesn't fit. */
export async function openNote(sealed: Bytes, privateKey: Required<RsaKey>, log: PackageLog): Promise<NoteContent> {
  const noteKey = await OrvCrypto.decryptRandomKey(readEncryptedKey(sealed, log), privateKey);
  log.debug("key pass");
  // Only a view of the body is passed, which spares a copy of the encrypted data.
  const plain = await OrvCrypto.aesDecrypt(sealed.subarray(BODY_OFFSET), noteKey);
  log.debug(`note data length: ${plain.length}`);

  let page: Bytes | undefined;
  const resources = new Map<string, Bytes>();
  for (const { name: path, dir, bytes } of new Qmz().load(plain)) {
    if (dir) continue;
    // Only the last part of the path counts: "index_files/a.png" becomes "a.png". If two files
    // share that name, the later one wins.
    const name = path.slice(path.lastIndexOf("/") + 1);
    log.debug(`note file: ${name}, length: ${bytes.length}`);
    // Of several pages the first is kept, because `??=` assigns only once. Decoding UTF-16 also
    // drops its byte-order mark.
    if (name !== constants.IndexHtml) resources.set(name, bytes);
    else if (!beginsWith(bytes, UTF16_MARK)) page ??= bytes;
    else page ??= OrvTools.stringToArrayBuffer(new TextDecoder("utf-16le").decode(bytes));
  }
  // An empty page is still an array and passes; only an archive without a page entry fails.
  if (!page) throw damaged("no page in encrypted note");
  return { page, resources };
}
