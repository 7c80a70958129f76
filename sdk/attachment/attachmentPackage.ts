import { unzipSync, ZipPassThrough, zipSync, type UnzipFileInfo } from "fflate";
import { OrvSdkError } from "../core/OrvSdkError.ts";

// An attachment package is a zip archive with one uncompressed entry. Files of 100 MB pass through here, so neither
// direction makes a second copy in memory.

const LOCAL_HEADER_SIGNATURE = 0x04034b50;
const LOCAL_HEADER_BYTES = 30;
/** Of the record at the archive's end. */
const END_BYTES = 22;
const STORED = 0;
const CHUNK_BYTES = 4 * 1024 * 1024;

async function checksum(file: Blob): Promise<number> {
  const entry = new ZipPassThrough("");
  entry.ondata = () => {};
  for (let start = 0; start < file.size; start += CHUNK_BYTES) {
    entry.push(new Uint8Array(await file.slice(start, start + CHUNK_BYTES).arrayBuffer()));
  }
  entry.push(new Uint8Array(), true);
  return entry.crc;
}

/** Size and checksum stand before the bytes, as programs need them that read an archive from its start. */
export async function packAttachment(name: string, file: Blob): Promise<Blob> {
  // The archive of an empty file of this name, into which the bytes go.
  const archive = zipSync({ [name]: new Uint8Array() }, { level: 0 });
  const fields = new DataView(archive.buffer, archive.byteOffset);
  const directory = LOCAL_HEADER_BYTES + fields.getUint16(26, true) + fields.getUint16(28, true);
  const crc = await checksum(file);
  for (const crcOffset of [14, directory + 16]) {
    fields.setUint32(crcOffset, crc, true);
    for (const sizeOffset of [4, 8]) fields.setUint32(crcOffset + sizeOffset, file.size, true);
  }
  fields.setUint32(archive.length - END_BYTES + 16, directory + file.size, true);
  return new Blob([archive.subarray(0, directory), file, archive.subarray(directory)]);
}

/** The file in a package, whatever its entry is named. The result may be a view into the package's bytes. */
export function unpackAttachment(bytes: Uint8Array<ArrayBuffer>): Uint8Array<ArrayBuffer> {
  const entries: UnzipFileInfo[] = [];
  unzipSync(bytes, {
    filter: (entry) => {
      entries.push(entry);
      return false;
    },
  });
  const [entry] = entries;
  OrvSdkError.assert(entry && entries.length === 1, `should have 1 file in att qmz file, but found: ${entries.length}`);

  const header = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  if (entry.compression === STORED && header.getUint32(0, true) === LOCAL_HEADER_SIGNATURE) {
    const start = LOCAL_HEADER_BYTES + header.getUint16(26, true) + header.getUint16(28, true);
    return bytes.subarray(start, start + entry.size);
  }
  return unzipSync(bytes)[entry.name] ?? new Uint8Array();
}
