import type { IncomingMessage } from "node:http";
import busboy from "busboy";
import type { z } from "zod";
import { isNestedDeeply } from "../../commons/index.ts";
import { ApiError, CODE } from "./ApiError.ts";

const DEFAULT_JSON_BYTES = 8 * 1024 * 1024;
/** To keep and to read a long text is at everybody's cost, so only who is signed in may send one. */
const MOST_STRANGER_BYTES = 64 * 1024;
const FORM_FIELDS_BYTES = 64 * 1024;
const HOST = /^(?:[\w.-]+|\[[\da-f:.]+\])(?::\d+)?$/i;

interface Form {
  fields: Map<string, string>;
  file?: { name: string; type: string; bytes: Buffer };
}

/** One request, as a route sees it. Everything in it comes from outside. */
export class Call {
  readonly method: string;
  readonly path: string;
  /** The matched route's pattern, which unlike the path may be logged; set by the router, empty for none. */
  route = "";
  /** Values of the matched route's placeholders; set by the router. */
  params: ReadonlyMap<string, string> = new Map();
  private readonly search: URLSearchParams;
  private bodyRead: Promise<Buffer> | undefined;

  /** @param checkSession Throws when the caller isn't signed in. */
  constructor(
    readonly request: IncomingMessage,
    private readonly checkSession: (call: Call) => unknown,
  ) {
    const target = request.url ?? "/";
    const queryStart = target.includes("?") ? target.indexOf("?") : target.length;
    this.method = request.method ?? "GET";
    this.path = target.slice(0, queryStart).replace(/^\/+/, "/");
    this.search = new URLSearchParams(target.slice(queryStart));
  }

  /** The address under which this client reaches us. Every address that we hand out begins with it. */
  get origin(): string {
    // Many proxies hide that address. The page of ours that asks has it, and no page of another site can say this.
    const page = this.header("origin") || this.header("referer");
    if (this.header("sec-fetch-site") === "same-origin" && URL.canParse(page)) return new URL(page).origin;
    const host = this.header("host");
    if (!HOST.test(host)) throw ApiError.invalid("Invalid Host header");
    return `${this.header("x-forwarded-proto") === "https" ? "https" : "http"}://${host}`;
  }

  /** Of the client. A proxy on this machine says whom it asks for, as the last of those that it knows. */
  get ip(): string {
    const peer = this.request.socket.remoteAddress ?? "";
    const isProxy = /^(?:::ffff:)?127\.|^::1$/.test(peer);
    return (isProxy && this.header("x-forwarded-for").split(",").at(-1)?.trim()) || peer;
  }

  param(name: string): string {
    const value = this.params.get(name);
    if (value === undefined) throw new Error(`The route has no placeholder :${name}`);
    return value;
  }

  query(name: string): string {
    return this.search.get(name) ?? "";
  }

  queryNumber(name: string, fallback: number): number {
    if (this.query(name) === "") return fallback;
    const value = Number(this.query(name));
    if (!Number.isSafeInteger(value)) throw ApiError.invalid(`${name} must be a whole number`);
    return value;
  }

  header(name: string): string {
    return String(this.request.headers[name] ?? "");
  }

  cookie(name: string): string {
    const pairs = this.header("cookie").split(/;\s*/);
    return pairs.find((pair) => pair.startsWith(`${name}=`))?.slice(name.length + 1) ?? "";
  }

  /** The body, checked against `schema`. An empty body reads as an empty record. */
  async json<Schema extends z.ZodType>(schema: Schema, maxBytes = DEFAULT_JSON_BYTES): Promise<z.output<Schema>> {
    let refusal: unknown;
    try {
      this.checkSession(this);
    } catch (error) {
      refusal = error;
    }
    const body = await this.body(refusal ? MOST_STRANGER_BYTES : maxBytes).catch((error: unknown) => {
      // Somebody whose session has ended learns so, and sends the text again.
      throw refusal ?? error;
    });
    return parseJson(body.toString() || "{}", schema);
  }

  /** A multipart or URL-encoded form with at most one file, which is held in memory. */
  async form(maxFileBytes: number): Promise<Form> {
    const body = await this.body(maxFileBytes + FORM_FIELDS_BYTES);
    const form = await parseForm(this.request, body).catch(() => {
      throw new ApiError(CODE.damaged, "The form is damaged");
    });
    if (form.file && form.file.bytes.length > maxFileBytes) throw ApiError.tooLarge("The file");
    return form;
  }

  private body(maxBytes: number): Promise<Buffer> {
    return (this.bodyRead ??= readBody(this.request, maxBytes));
  }
}

export function parseJson<Schema extends z.ZodType>(text: string, schema: Schema): z.output<Schema> {
  if (isNestedDeeply(text)) throw ApiError.invalid("The data is nested too deeply");
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    throw ApiError.invalid("The data is not JSON");
  }
  return validate(value, schema);
}

/** @throws ApiError invalidParams, naming the first field at fault but never its value. */
export function validate<Schema extends z.ZodType>(value: unknown, schema: Schema): z.output<Schema> {
  const parsed = schema.safeParse(value);
  if (parsed.success) return parsed.data;
  const issue = parsed.error.issues[0];
  throw ApiError.invalid(`${issue?.path.join(".") || "Invalid data"}: ${issue?.message}`);
}

async function readBody(request: IncomingMessage, maxBytes: number): Promise<Buffer> {
  const chunks: Buffer[] = [];
  let size = 0;
  // An oversized body is read to its end and thrown away: browsers take no answer while they are still sending.
  for await (const chunk of request as AsyncIterable<Buffer>) {
    size += chunk.length;
    if (size <= maxBytes) chunks.push(chunk);
  }
  if (size > maxBytes) throw ApiError.tooLarge("The request");
  return Buffer.concat(chunks);
}

function parseForm(request: IncomingMessage, body: Buffer): Promise<Form> {
  return new Promise((resolve, reject) => {
    const form: Form = { fields: new Map() };
    busboy({ headers: request.headers, defParamCharset: "utf8", limits: { files: 1 } })
      .on("field", (name, value) => form.fields.set(name, value))
      .on("file", (_field, stream, { filename = "", mimeType }) => {
        const chunks: Buffer[] = [];
        stream.on("data", (chunk: Buffer) => chunks.push(chunk));
        stream.on("end", () => (form.file = { name: filename, type: mimeType, bytes: Buffer.concat(chunks) }));
        stream.on("error", reject);
      })
      .on("error", reject)
      .on("close", () => resolve(form))
      .end(body);
  });
}
