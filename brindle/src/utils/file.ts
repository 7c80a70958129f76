import { sha256 } from "@noble/hashes/sha2.js";
import { LockManager } from "../../../base/index.ts";
import { toBase64URL } from "../../../commons/index.ts";

const SLICE_BYTES = 102_400;
/** The browser's own hash leaves the page free, but takes only what is in memory. */
const LARGEST_WHOLE_BYTES = 16 * 1024 * 1024;

/** What follows the last dot; "" without one. */
export function getFileExt(name = ""): string {
  const dot = name.lastIndexOf(".");
  return dot < 0 ? "" : name.slice(dot + 1);
}

export function sha256String(text: string): string {
  return toBase64URL(sha256(new TextEncoder().encode(text)));
}

/** The file's identity at the service. A large one is read in slices, so that it is never in memory whole. */
export async function hashFile(file: Blob): Promise<string> {
  // Pages that come over plain HTTP have no such hash. In turn, or a hundred photos would all be in memory.
  if (globalThis.isSecureContext && file.size <= LARGEST_WHOLE_BYTES)
    return LockManager.run("hashFile", async () =>
      toBase64URL(new Uint8Array(await crypto.subtle.digest("SHA-256", await file.arrayBuffer()))),
    );
  const hash = sha256.create();
  for (let start = 0; start < file.size; start += SLICE_BYTES) {
    hash.update(new Uint8Array(await file.slice(start, start + SLICE_BYTES).arrayBuffer()));
  }
  return toBase64URL(hash.digest());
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
