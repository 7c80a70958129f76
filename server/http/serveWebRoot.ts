import { readFile, realpath, stat } from "node:fs/promises";
import { join, resolve, sep } from "node:path";
import { promisify } from "node:util";
import { brotliCompress, constants, gzip } from "node:zlib";
import mime from "mime";
import type { Call } from "./Call.ts";
import { Reply } from "./Reply.ts";
import { decodePath } from "./Router.ts";

/** The best first. With what it takes for the best quality, the first visitor would wait for seconds. */
const COMPRESSORS = {
  br: (bytes: Buffer) => promisify(brotliCompress)(bytes, { params: { [constants.BROTLI_PARAM_QUALITY]: 9 } }),
  gzip: promisify<Buffer, Buffer>(gzip),
};
type Encoding = keyof typeof COMPRESSORS;
/** The files that browsers have asked for, by encoding and real path. Those of a whole build have 7 MB. */
const compressed = new Map<string, { tag: string; bytes: Promise<Buffer> }>();

/** The browser deployment: flat names come from `pages`, every deeper path from `orvres`. */
export async function serveWebRoot(webRoot: string, call: Call): Promise<Reply> {
  if (call.method !== "GET" && call.method !== "HEAD") return Reply.status(404);
  const name = decodePath(call.path).slice(1) || "index.html";
  const folder = resolve(webRoot, name.includes("/") ? "orvres" : "pages");
  const path = join(folder, name);
  if (!path.startsWith(folder + sep)) return Reply.status(404);

  const stats = await stat(path).catch(() => undefined); // Whatever the cause, there is nothing to serve.
  if (!stats?.isFile()) return Reply.status(404);

  // Weak, since it also stands for the compressed file.
  const tag = `W/"${stats.size}-${stats.mtimeMs}"`;
  const type = mime.getType(path) ?? "application/octet-stream";
  const isText = type.startsWith("text/");
  // What fits into one packet would come no sooner.
  const encoding =
    isText && stats.size > 1400 && !call.header("range") ? findEncoding(call.header("accept-encoding")) : undefined;
  const reply =
    call.header("if-none-match") === tag
      ? Reply.status(304)
      : Reply.ownFile(
          path,
          isText ? `${type}; charset=utf-8` : type,
          encoding && { encoding, bytes: await compressedFile(path, tag, encoding) },
        );
  if (name.startsWith("packages/")) {
    // The packages are public, and the page among them shows nothing: a note draws in it.
    reply.header("access-control-allow-origin", "*");
    // Browsers then ignore a proxy's X-Frame-Options. A note in a frame goes without, since "*" isn't everybody.
    if (!call.query("framed")) reply.header("content-security-policy", "frame-ancestors *");
  }
  // No note and no other site may lead clicks to the application, or sign somebody in there.
  else reply.header("content-security-policy", "frame-ancestors 'none'");
  return reply.header("cache-control", "no-cache").header("etag", tag).header("vary", "accept-encoding");
}

function findEncoding(accepted: string): Encoding | undefined {
  return (["br", "gzip"] as const).find((name) => new RegExp(`\\b${name}\\b(?! *; *q=0)`).test(accepted));
}

async function compressedFile(path: string, tag: string, encoding: Encoding): Promise<Buffer> {
  // On some systems a stranger could spell a name in thousands of ways.
  const key = `${encoding} ${await realpath(path)}`;
  let file = compressed.get(key);
  if (file?.tag !== tag) {
    // After an update everybody asks at once, and a long script takes some tenths of a second.
    compressed.set(key, (file = { tag, bytes: readFile(path).then(COMPRESSORS[encoding]) }));
    file.bytes.catch(() => compressed.delete(key)); // The next request tries again.
  }
  return file.bytes;
}
