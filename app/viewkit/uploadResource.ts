import { base64ToBytes } from "../../base/index.ts";

/**
 * Opens the system's file chooser. Gives no file when the user cancels it.
 * @param accept Media types or file endings, as a file input takes them.
 */
export function uploadResource(accept: string, { multiple = false } = {}): Promise<File[]> {
  const input = Object.assign(document.createElement("input"), { type: "file", accept, multiple });
  return new Promise((resolve, reject) => {
    input.addEventListener("change", () => resolve([...(input.files ?? [])]));
    input.addEventListener("cancel", () => resolve([]));
    input.addEventListener("error", () => reject(new Error("the file chooser failed")));
    input.click();
  });
}

/** The bytes of a data address in Base64 form. */
export function dataUrlToArrayBuffer(dataUrl: string): Uint8Array {
  return base64ToBytes(dataUrl.slice(dataUrl.indexOf(",") + 1));
}
