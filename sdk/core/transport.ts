import { Code, OrvSdkError } from "./OrvSdkError.ts";
import type { Platform } from "./Platform.ts";

/** A request is given up after this long without a sign of life, or one lost answer would block the sync for good. */
const IDLE_TIMEOUT_MS = 60_000;
/** Browsers don't report how far an upload is, so its size buys time at the rate of a very slow link. */
const SLOWEST_UPLOAD_BYTES_PER_MS = 4;

/** An answer whose body has been read to its end. */
export interface HttpAnswer {
  status: number;
  statusText: string;
  headers: Headers;
  body: Blob;
}

/**
 * Sends one request and reads its answer, whatever the status.
 * @param patienceMs How long the server may take to begin its answer, where the usual time is too short.
 * @throws OrvSdkError Network when no complete answer arrives.
 */
export async function transport(
  platform: Platform,
  url: string,
  init: RequestInit,
  patienceMs = 0,
): Promise<HttpAnswer> {
  const abort = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const allow = (waitMs: number) => {
    clearTimeout(timer);
    timer = setTimeout(() => abort.abort(new Error(`no answer for ${waitMs} ms`)), waitMs);
  };

  try {
    allow(Math.max(IDLE_TIMEOUT_MS, patienceMs) + Math.floor(sizeOf(init.body) / SLOWEST_UPLOAD_BYTES_PER_MS));
    const { status, statusText, headers, body } = await platform.fetch(url, { ...init, signal: abort.signal });
    allow(IDLE_TIMEOUT_MS);
    const watched = body?.pipeThrough(
      new TransformStream<Uint8Array, Uint8Array>({
        transform(chunk, controller) {
          allow(IDLE_TIMEOUT_MS);
          controller.enqueue(chunk);
        },
      }),
    );
    return { status, statusText, headers, body: await new Response(watched).blob() };
  } catch (failure) {
    throw OrvSdkError.error(Code.Network, OrvSdkError.from(failure).message);
  } finally {
    clearTimeout(timer);
  }
}

function sizeOf(body: unknown): number {
  if (typeof body === "string") return body.length;
  if (body instanceof Blob) return body.size;
  if (body instanceof ArrayBuffer || ArrayBuffer.isView(body)) return body.byteLength;
  let total = 0;
  if (body instanceof FormData) body.forEach((value) => (total += sizeOf(value)));
  return total;
}
