import { unzipSync, zipSync } from "fflate";
import type { Bytes } from "./OrvTools.ts";

interface QmzEntry {
  /** The whole path; that of a folder ends with "/". */
  name: string;
  dir: boolean;
  bytes: Bytes;
}

type QmzEntries = ReadonlyMap<string, QmzEntry>;

/** A zip archive in memory: the inside of an encrypted note, or the package of an attachment. */
export class Qmz {
  private readonly entries = new Map<string, QmzEntry>();

  /** Adds the entries of an archive, stored or compressed. */
  load(archive: Uint8Array): QmzEntries {
    for (const [name, bytes] of Object.entries(unzipSync(archive))) this.addFile(name, bytes as Bytes);
    return this.entries;
  }

  addFile(path: string, bytes: Bytes): QmzEntries {
    return this.entries.set(path, { name: path, dir: path.endsWith("/"), bytes });
  }

  addFolder(path: string): QmzEntries {
    return this.addFile(path.endsWith("/") ? path : `${path}/`, new Uint8Array());
  }

  /** The archive, with every entry stored uncompressed. */
  zip(): Bytes {
    const files = Object.fromEntries(Array.from(this.entries, ([name, { bytes }]) => [name, bytes]));
    return zipSync(files, { level: 0 }) as Bytes;
  }
}
