import { createReadStream } from "node:fs";
import { stat } from "node:fs/promises";
import type { IncomingMessage, ServerResponse } from "node:http";
import { extname, join } from "node:path";
import { pipeline } from "node:stream/promises";
import { contentTypeOf } from "../../base/index.ts";
import type { FileLog } from "../start/FileLog.ts";
import { PAGE_HOST, PAGE_ORIGIN } from "../bridge/addresses.ts";
import type { RendererFetchResult } from "../bridge/OrvApp.ts";

/** Notes are for our own pages only. The port is open to every program and user of the machine. */
export interface NotePages {
  fetchNotePage: (address: string) => Promise<RendererFetchResult>;
  pageCookie: string;
}

interface PageSource extends NotePages {
  buildDir: string;
  log: FileLog;
}

/** Any other name is a foreign site that has pointed itself at this machine. */
const OWN_HOSTS = new Set([PAGE_HOST, "localhost", "127.0.0.1"]);

/** A note's page stands on the origin of `orvApp`: only our own scripts may run in it. */
const NOTE_PAGE_POLICY = `script-src ${PAGE_ORIGIN}/orvDocument/; object-src 'none'; base-uri 'none'; form-action 'none'`;

function successHeaders(ext: string) {
  return {
    "cache-control": "no-cache",
    "Content-Type": contentTypeOf(ext.replace(/^\./, "")),
    "Last-Modified": new Date().toUTCString(),
    "X-Content-Type-Options": "nosniff",
  };
}

/** They are public, and the page among them shows nothing: notes draw in it. */
const isPackage = (path: string) => path.startsWith("packages/");
const OPEN_TO_ALL = { "Access-Control-Allow-Origin": "*" };

/** No note and no web page that it embeds may lead clicks to the application. */
const NOT_IN_FRAMES = { "Content-Security-Policy": "frame-ancestors 'none'" };

/** The file that a path names; nothing for a path that would leave its folder. */
function fileOf(buildDir: string, path: string): string | undefined {
  let name: string;
  try {
    name = decodeURIComponent(path);
  } catch {
    return undefined;
  }
  if (name.split(/[/\\]/).includes("..")) return undefined;
  return join(buildDir, name.includes("/") ? "orvres" : "pages", name);
}

/** Changes whenever the file does; nothing for what is no file. */
async function versionOf(path: string): Promise<string | undefined> {
  const status = await stat(path).catch(() => undefined);
  return status?.isFile() ? `"${status.size}-${status.mtimeMs}-${status.ctimeMs}"` : undefined;
}

/** The page server's one handler. It never fails. */
export async function answerPageRequest(request: IncomingMessage, response: ServerResponse, source: PageSource) {
  const url = request.url ?? "/";
  const path = url.replace(/\?.*/s, "").replace(/\/$/, "").replace(/^\/+/, "");
  if (!OWN_HOSTS.has(request.headers.host?.replace(/:\d+$/, "") ?? "")) return void response.writeHead(403).end();
  try {
    if (path.startsWith("ks/note/view/")) {
      if (!request.headers.cookie?.split("; ").includes(source.pageCookie)) return void response.writeHead(403).end();
      // With two leading slashes the page would take the first segment for a host.
      const { buffer, ext } = await source.fetchNotePage(url.replace(/^\/+/, "/"));
      const headers = { ...successHeaders(ext), "Content-Security-Policy": NOTE_PAGE_POLICY };
      return void response.writeHead(200, headers).end(new Uint8Array(buffer));
    }
    const file = fileOf(source.buildDir, path);
    const version = file && (await versionOf(file));
    if (!file || !version) {
      source.log.error(`request file 404: ${file ?? path}`);
      return void response.writeHead(404).end();
    }
    // The browser asks every time. Told that a script is the same, it keeps the code that it compiled from it.
    const ext = extname(file);
    const headers = {
      ...successHeaders(ext),
      ETag: version,
      ...(isPackage(path) ? OPEN_TO_ALL : ext === ".html" && NOT_IN_FRAMES),
    };
    if (request.headers["if-none-match"] === version) return void response.writeHead(304, headers).end();
    await pipeline(createReadStream(file), response.writeHead(200, headers));
  } catch {
    // The asking page learns of it by the status, or by the broken body.
    if (response.headersSent) response.destroy();
    else response.writeHead(500).end();
  }
}
