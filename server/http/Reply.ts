import { open } from "node:fs/promises";
import type { IncomingMessage, ServerResponse } from "node:http";
import { pipeline } from "node:stream/promises";
import { servedType } from "../../base/index.ts";
import { type ApiError, CODE } from "./ApiError.ts";
import { isDrawableUpload } from "./drawableUploads.ts";

/** Whatever users uploaded is shown without scripts and outside our origin, should somebody open its address. */
const UPLOAD_POLICY = "sandbox; default-src 'none'; img-src data:; media-src 'self'; style-src 'unsafe-inline'";

type Body = { bytes: Uint8Array } | { path: string; isUpload?: boolean };

/** An HTTP answer that has not been sent yet. */
export class Reply {
  private readonly headers = new Map([
    ["cache-control", "no-store"],
    ["x-content-type-options", "nosniff"],
  ]);

  private constructor(
    private readonly statusCode: number,
    private readonly body: Body,
  ) {}

  static status(status: number): Reply {
    return new Reply(status, { bytes: new Uint8Array() });
  }

  static text(text: string, type: string, status = 200): Reply {
    return new Reply(status, { bytes: Buffer.from(text) }).header("content-type", `${type}; charset=utf-8`);
  }

  static json(value: unknown, status = 200): Reply {
    return Reply.text(JSON.stringify(value), "application/json", status);
  }

  /** The envelope of a success with `fields` at its top level. */
  static envelope(fields: object): Reply {
    return Reply.json({ returnCode: CODE.ok, returnMessage: "OK", externCode: "", ...fields });
  }

  static failure({ code, message, extern, result }: ApiError, status = 200): Reply {
    return Reply.json({ returnCode: code, returnMessage: message, externCode: extern, result }, status);
  }

  static bytes(bytes: Uint8Array, type: string): Reply {
    return new Reply(200, { bytes }).header("content-type", type).header("content-security-policy", UPLOAD_POLICY);
  }

  /** A file that a user uploaded. It is streamed, and in ranges when asked. */
  static file(path: string, type: string): Reply {
    const reply = new Reply(200, { path, isUpload: true }).header("content-type", type);
    return reply.header("accept-ranges", "bytes").header("content-security-policy", UPLOAD_POLICY);
  }

  /** A file of the application itself, whose scripts may run. `compressed` is that file, too. */
  static ownFile(path: string, type: string, compressed?: { encoding: string; bytes: Uint8Array }): Reply {
    const reply = new Reply(200, compressed ?? { path }).header("content-type", type);
    return compressed ? reply.header("content-encoding", compressed.encoding) : reply.header("accept-ranges", "bytes");
  }

  header(name: string, value: string): this {
    this.headers.set(name.toLowerCase(), value);
    return this;
  }

  /** Gives a file its name for whoever saves it. One that is "inline" still shows at its address. */
  named(fileName: string, disposition: "attachment" | "inline"): this {
    if (!fileName) return this;
    const encoded = encodeURIComponent(fileName).replaceAll(/['()*]/g, (char) => `%${char.charCodeAt(0).toString(16)}`);
    return this.header("content-disposition", `${disposition}; filename*=UTF-8''${encoded}`);
  }

  async send(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const headers = Object.fromEntries(this.headers);
    if ("bytes" in this.body) {
      response.writeHead(this.statusCode, { ...headers, "content-length": this.body.bytes.length });
      response.end(this.body.bytes);
      return;
    }
    const file = await open(this.body.path).catch((error: NodeJS.ErrnoException) => {
      if (error.code !== "ENOENT") throw error;
    });
    if (!file) return void response.writeHead(404, { "cache-control": "no-store" }).end();
    try {
      const { size } = await file.stat();
      const { path, isUpload } = this.body;
      if (isUpload)
        headers["content-type"] = await servedType(headers["content-type"] ?? "", () => isDrawableUpload(path, size));
      const range = parseRange(request.headers.range, size);
      if (range && range.start > range.end) {
        response.writeHead(416, { "content-range": `bytes */${size}` }).end();
        return;
      }
      if (range) headers["content-range"] = `bytes ${range.start}-${range.end}/${size}`;
      const length = range ? range.end - range.start + 1 : size;
      response.writeHead(range ? 206 : 200, { ...headers, "content-length": length });
      if (request.method === "HEAD") response.end();
      else await pipeline(file.createReadStream({ ...range, autoClose: false }), response);
    } finally {
      await file.close();
    }
  }
}

/** The one range of a Range header, both ends included. Lists of ranges are ignored, which HTTP allows. */
function parseRange(header: string | undefined, size: number): { start: number; end: number } | undefined {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(header ?? "") ?? [];
  if (from) return { start: Number(from), end: Math.min(to ? Number(to) : size, size - 1) };
  if (to) return { start: Math.max(0, size - Number(to)), end: size - 1 };
  return undefined;
}
