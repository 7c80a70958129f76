import { unzipSync, type UnzipFileInfo } from "fflate";
import { OrvSdkError } from "../core/OrvSdkError.ts";
import { Qmz, unzip } from "../core/Qmz.ts";

// An attachment package is a zip archive with one uncompressed entry. Files of 100 MB pass through here, so neither
// direction makes a second copy in memory.

const LOCAL_HEADER_SIGNATURE = 0x04034b50;
const LOCAL_HEADER_BYTES = 30;
const STORED = 0;

export function packAttachment(name: string, file: Blob): Promise<Blob> {
  const archive = new Qmz();
  archive.addFile(name, file);
  return archive.zip();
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
  return unzip(bytes)[entry.name] ?? new Uint8Array();
}
