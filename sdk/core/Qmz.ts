import { type Unzipped, unzipSync, ZipPassThrough, zipSync } from "fflate";
import { constants } from "./constants.ts";
import { OrvSdkError } from "./OrvSdkError.ts";
import type { Bytes } from "./OrvTools.ts";

interface QmzEntry {
  /** The whole path; that of a folder ends with "/". */
  name: string;
  dir: boolean;
  bytes: Bytes;
}

// Of the fields in a zip archive, by their place from the beginning of their record.
const LOCAL = { crc: 14, name: 26, extra: 28, end: 30 };
const CENTRAL = { crc: 16, name: 28, extra: 30, comment: 32, local: 42, end: 46 };
/** Of the record at the archive's end. */
const END_BYTES = 22;
const CENTRAL_START = 16;
/** Short enough that nobody who types meanwhile has to wait. */
const CHUNK_BYTES = 512 * 1024;

async function checksum(file: Blob): Promise<number> {
  const entry = new ZipPassThrough("");
  entry.ondata = () => {};
  for (let start = 0; start < file.size; start += CHUNK_BYTES) {
    entry.push(new Uint8Array(await file.slice(start, start + CHUNK_BYTES).arrayBuffer()));
  }
  entry.push(new Uint8Array(), true);
  return entry.crc;
}

/**
 * Whoever can write in a note can store an archive that unpacks to more than there is memory. Compressed or not, none of
 * ours has more in it than the largest note.
 * @throws OrvSdkError InvalidParams for such an archive, before it is unpacked.
 */
export function unzip(archive: Uint8Array): Unzipped {
  let bytesLeft = constants.SizeLimit + archive.length;
  return unzipSync(archive, {
    filter: ({ size, originalSize }) => {
      // Of a file that isn't compressed only the first size is kept to.
      bytesLeft -= Math.max(size, originalSize);
      if (bytesLeft < 0) throw OrvSdkError.tooLarge("the archive unpacks to too much", constants.SizeLimit);
      return true;
    },
  });
}

/** A zip archive: the inside of an encrypted note, or the package of an attachment. */
export class Qmz {
  private readonly files = new Map<string, Blob>();

  /** Reads the entries of an archive, stored or compressed. */
  load(archive: Uint8Array): QmzEntry[] {
    return Object.entries(unzip(archive)).map(([name, bytes]) => ({
      name,
      dir: name.endsWith("/"),
      bytes: bytes as Bytes,
    }));
  }

  addFile(path: string, content: Bytes | ArrayBuffer | Blob): void {
    this.files.set(path, content instanceof Blob ? content : new Blob([content]));
  }

  addFolder(path: string): void {
    this.addFile(path.endsWith("/") ? path : `${path}/`, new Blob());
  }

  /**
   * The archive, with every entry stored uncompressed. Sizes and checksums stand before the bytes, as programs need them
   * that read an archive from its start. The bytes are never all in memory, since files of 100 MB pass through here.
   */
  async zip(): Promise<Blob> {
    // The archive of empty files of these names, into which the bytes go.
    const empty = Object.fromEntries(Array.from(this.files.keys(), (name) => [name, new Uint8Array()]));
    const frame = zipSync(empty, { level: 0 });
    const fields = new DataView(frame.buffer, frame.byteOffset, frame.length);
    const lengths = (record: number, ...places: number[]) =>
      places.reduce((sum, place) => sum + fields.getUint16(record + place, true), 0);
    const centralStart = frame.length - END_BYTES + CENTRAL_START;

    const parts: BlobPart[] = [];
    let [record, framed, filled] = [fields.getUint32(centralStart, true), 0, 0];
    for (const name of Object.keys(empty)) {
      const file = this.files.get(name) ?? new Blob();
      const local = fields.getUint32(record + CENTRAL.local, true);
      const crc = await checksum(file);
      for (const place of [local + LOCAL.crc, record + CENTRAL.crc]) {
        fields.setUint32(place, crc, true);
        for (const sizePlace of [4, 8]) fields.setUint32(place + sizePlace, file.size, true);
      }
      fields.setUint32(record + CENTRAL.local, local + filled, true);
      const start = local + LOCAL.end + lengths(local, LOCAL.name, LOCAL.extra);
      parts.push(frame.subarray(framed, start), file);
      framed = start;
      filled += file.size;
      record += CENTRAL.end + lengths(record, CENTRAL.name, CENTRAL.extra, CENTRAL.comment);
    }
    fields.setUint32(centralStart, fields.getUint32(centralStart, true) + filled, true);
    return new Blob([...parts, frame.subarray(framed)]);
  }
}
