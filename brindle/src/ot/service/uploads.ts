import { LARGE_BODY_MARK, toErrorMessage } from "../../../../base/index.ts";
import { assert } from "../../../../commons/index.ts";
import { hashFile } from "../../utils/file.ts";
import { baseUrlHeader, request, type RequestAuth, RequestError, type RequestOptions } from "./request.ts";

/** Stands for the rest of the form, and keeps the percentage below 100 until the service has answered. */
const FORM_BYTES = 500;
/** A larger file goes past the sync worker: straight from the disk instead of through memory, and with progress. */
const DIRECT_BYTES = 8 * 1024 * 1024;
/** What the service answers when it won't take a file. Any other failure is the network's, such as a login page's 404. */
const REFUSALS = new Set([400, 403, 413, 415]);

/** 0 to 100 while the file goes out. -1 without an error: the service already holds it. */
export type UploadProgress = (error: Error | undefined, percent: number) => void;

export interface UploadOptions {
  /** The file becomes the note's thumbnail. */
  thumbnail?: boolean;
}

/** The name of a file that the service already holds, else "". */
export async function getFileUrlByHash(
  url: string,
  auth: RequestAuth,
  hash: string,
  name: string,
  size: number,
  headers: Record<string, string> = {},
): Promise<string> {
  try {
    const { body } = await request(`${url}/${encodeURIComponent(hash)}`, auth, {
      method: "POST",
      body: { name, size },
      headers,
    });
    return Array.isArray(body) && body.length === 1 ? String(body[0]) : "";
  } catch {
    // The look-up only saves a transfer; the upload that follows reports what is wrong.
    return "";
  }
}

/** Of the answer to an upload. A hotel's login page or a filter's word comes as a success too, but doesn't name the file. */
function readName(answer: unknown, hash: string): string {
  const name: unknown = Array.isArray(answer) ? answer[0] : answer;
  assert(typeof name === "string" && name.startsWith(hash), "the service gave the upload no name");
  return name;
}

/** Returns the name under which the service holds the file. */
export async function uploadFile(
  url: string,
  auth: RequestAuth,
  file: File,
  headers: Record<string, string>,
  onProgress: UploadProgress,
  { thumbnail }: UploadOptions = {},
): Promise<string> {
  if (file.size === 0) throw new Error("file is empty");
  const hash = await hashFile(file);
  // Only the upload itself makes a file the thumbnail, so it happens even when the bytes are there already.
  const held = thumbnail ? "" : await getFileUrlByHash(url, auth, hash, file.name, file.size, headers);
  if (held) {
    onProgress(undefined, -1);
    return held;
  }

  const form = new FormData();
  form.append("file-size", String(file.size));
  form.append("file-hash", hash);
  form.append("file", file, file.name);
  const post = async (target: string, options: RequestOptions) =>
    readName((await request(target, auth, { method: "POST", headers, ...options })).body, hash);
  const send = (target: string) =>
    post(target, {
      body: form,
      withCredentials: true,
      onUploadProgress: (sentBytes) =>
        onProgress(undefined, Math.min(99, (100 * sentBytes) / (file.size + FORM_BYTES))),
    });
  const sendDirectly = () =>
    send(`${url}?online=1${LARGE_BODY_MARK}`).catch((error: unknown) => {
      const isRefused = error instanceof RequestError && REFUSALS.has(error.status);
      if (isRefused || !navigator.serviceWorker?.controller) throw error;
      // The worker keeps it for later. It gets the bare file, since it would have to read a form into memory.
      const query = new URLSearchParams({ "file-hash": hash, "file-name": file.name });
      return post(`${url}?${query}`, { body: file });
    });
  const name = await (thumbnail ? send(`${url}/thumbnail`) : file.size > DIRECT_BYTES ? sendDirectly() : send(url));
  onProgress(undefined, 100);
  return name;
}

/** `serverUrl` is the HTTP address of the document. */
export function uploadResource(
  serverUrl: string,
  auth: RequestAuth,
  file: File,
  onProgress: UploadProgress,
  options?: UploadOptions,
): Promise<string> {
  return uploadFile(`${serverUrl}/resources`, auth, file, baseUrlHeader(serverUrl), onProgress, options);
}

/** The error that hosts are told of, with the code "UploadResource" and the cause in `origin`. */
export function toUploadError(origin: unknown): Error & { code: string; origin: unknown } {
  const cause = { message: toErrorMessage(origin), ...(origin as object) };
  return Object.assign(new Error(`Failed to upload resource: ${JSON.stringify(cause)}`), {
    code: "UploadResource",
    origin,
  });
}

export async function uploadDocThumbnail(serverUrl: string, auth: RequestAuth, file: File): Promise<string> {
  try {
    return await uploadResource(serverUrl, auth, file, () => {}, { thumbnail: true });
  } catch (error) {
    throw toUploadError(error);
  }
}
