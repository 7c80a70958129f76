import { sha256 } from "@noble/hashes/sha2.js";
import { LockManager } from "../../../base/index.ts";
import { toBase64URL } from "../../../commons/index.ts";

/** Few, since each is asked of another process. */
const SLICE_BYTES = 1024 * 1024;
/** A larger file takes seconds, and has none wait for it. */
const LARGE_BYTES = 16 * 1024 * 1024;

/** What follows the last dot; "" without one. */
export function getFileExt(name = ""): string {
  const dot = name.lastIndexOf(".");
  return dot < 0 ? "" : name.slice(dot + 1);
}

export function sha256String(text: string): string {
  return toBase64URL(sha256(new TextEncoder().encode(text)));
}

/** The file's identity at the service. Read in slices, so that a large file is never in memory whole. */
export function hashFile(file: Blob): Promise<string> {
  const read = async () => {
    const hash = sha256.create();
    for (let start = 0; start < file.size; start += SLICE_BYTES) {
      hash.update(new Uint8Array(await file.slice(start, start + SLICE_BYTES).arrayBuffer()));
    }
    return toBase64URL(hash.digest());
  };
  // In turn, since the page has time for other things only between two slices.
  return file.size > LARGE_BYTES ? read() : LockManager.run("hashFile", read);
}

/** Opens the system's file picker. The promise stays pending when it is closed without a choice. */
export function uploadResource(accept: string, { multiple = false }: { multiple?: boolean } = {}): Promise<File[]> {
  const input = Object.assign(document.createElement("input"), { type: "file", hidden: true, accept, multiple });
  return new Promise((resolve, reject) => {
    input.addEventListener("change", () => resolve([...(input.files ?? [])]));
    input.addEventListener("error", () => reject(new Error("failed to pick a file")));
    input.click();
  });
}
