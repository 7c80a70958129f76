import { isDrawableFile, servedType } from "../../base/index.ts";
import { NOTE_RESOURCE_POLICY } from "../../sdk/index.ts";

/** A file may come from anybody, and the service may share the application's origin. */
export function fileHeaders(contentType: string): Headers {
  const headers = new Headers({ "Content-Type": contentType, "X-Content-Type-Options": "nosniff" });
  // A sandbox would keep the browser's own viewer from starting.
  if (contentType !== "application/pdf") headers.set("Content-Security-Policy", NOTE_RESOURCE_POLICY);
  return headers;
}

/** The whole file, or the one range that a player asks for: without ranges it cannot seek. */
export async function fileResponse(bytes: Blob, contentType: string, range?: string): Promise<Response> {
  const isDrawable = async () => isDrawableFile(new Uint8Array(await bytes.arrayBuffer()));
  const headers = fileHeaders(await servedType(contentType, isDrawable));
  headers.set("Accept-Ranges", "bytes");
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(range ?? "") ?? [];
  if (!from && !to) return new Response(bytes, { headers });

  const start = from ? Number(from) : Math.max(0, bytes.size - Number(to));
  const end = from && to ? Math.min(Number(to) + 1, bytes.size) : bytes.size;
  if (start >= end) return new Response(null, { status: 416, headers: { "Content-Range": `bytes */${bytes.size}` } });
  headers.set("Content-Range", `bytes ${start}-${end - 1}/${bytes.size}`);
  headers.set("Content-Length", String(end - start));
  return new Response(bytes.slice(start, end), { status: 206, headers });
}
