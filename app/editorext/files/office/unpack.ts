import { unzipSync, type Unzipped } from "fflate";

/** A small package can unpack to more than the machine's memory. */
const MOST_UNPACKED_BYTES = 100_000_000;

/** Of the file that this frame draws, with the packages in it. */
let unpackedBytes = 0;

/** For whatever a few letters of the file stand for. */
export function countUnpacked(bytes: number): void {
  unpackedBytes += bytes;
  if (unpackedBytes > MOST_UNPACKED_BYTES) throw new Error("the file is too large");
}

/** No more comes out here than the package says of its files, whatever is in it. */
export const unpack = (bytes: Uint8Array, isNeeded: (name: string) => boolean): Unzipped =>
  unzipSync(bytes, {
    filter({ name, size, originalSize }) {
      if (!isNeeded(name)) return false;
      // Of a file that isn't compressed only the first size is kept to.
      countUnpacked(Math.max(size, originalSize));
      return true;
    },
  });
