import { stat } from "node:fs/promises";
import { join, resolve, sep } from "node:path";
import mime from "mime";
import type { Call } from "./Call.ts";
import { Reply } from "./Reply.ts";
import { decodePath } from "./Router.ts";

/** The browser deployment: flat names come from `pages`, every deeper path from `orvres`. */
export async function serveWebRoot(webRoot: string, call: Call): Promise<Reply> {
  if (call.method !== "GET" && call.method !== "HEAD") return Reply.status(404);
  const name = decodePath(call.path).slice(1) || "index.html";
  const folder = resolve(webRoot, name.includes("/") ? "orvres" : "pages");
  const path = join(folder, name);
  if (!path.startsWith(folder + sep)) return Reply.status(404);

  const stats = await stat(path).catch(() => undefined); // Whatever the cause, there is nothing to serve.
  if (!stats?.isFile()) return Reply.status(404);

  const tag = `"${stats.size}-${stats.mtimeMs}"`;
  const type = mime.getType(path) ?? "application/octet-stream";
  const reply =
    call.header("if-none-match") === tag
      ? Reply.status(304)
      : Reply.ownFile(path, type.startsWith("text/") ? `${type}; charset=utf-8` : type);
  if (name.startsWith("packages/")) {
    // The packages are public, and the page among them shows nothing: a note draws in it.
    reply.header("access-control-allow-origin", "*");
    // Browsers then ignore a proxy's X-Frame-Options. A note in a frame goes without, since "*" isn't everybody.
    if (!call.query("framed")) reply.header("content-security-policy", "frame-ancestors *");
  }
  // No note and no other site may lead clicks to the application, or sign somebody in there.
  else reply.header("content-security-policy", "frame-ancestors 'none'");
  return reply.header("cache-control", "no-cache").header("etag", tag);
}
