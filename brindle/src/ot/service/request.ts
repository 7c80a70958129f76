import { debounce } from "es-toolkit";
import { assert, toBase64URL } from "../../../../commons/index.ts";

export const TOKEN_HEADER_KEY = "x-brindle-token";
export const BASE_URL_HEADER_KEY = "x-brindle-base-url";

const MOST_ATTEMPTS = 2;
/** An upload that stands still for so long has lost its connection. Its last bytes may leave the system slowly. */
const STANDSTILL_MS = 300_000;

/** Who asks, and how to get a fresh token when the service refuses this one. */
export interface RequestAuth {
  token: string;
  reAuthFunc?: () => Promise<{ token?: string }>;
  afterReauth?: () => Promise<void>;
}

export interface RequestOptions {
  method?: "GET" | "POST";
  /** A form or a file is sent as it is, anything else as JSON. */
  body?: unknown;
  headers?: Record<string, string>;
  withCredentials?: boolean;
  onUploadProgress?: (sentBytes: number) => void;
  /** The body of a success is given as it came. */
  responseType?: "blob";
}

export interface RequestConfig extends RequestOptions {
  url: string;
}

export interface ServiceResponse<Body = unknown> {
  status: number;
  headers: Headers;
  /** Parsed when it is JSON, else the text. */
  body: Body;
}

/** An answer other than 2xx. It holds nothing of the request, so that no token reaches a log through it. */
export class RequestError extends Error {
  constructor(
    readonly status: number,
    readonly responseData: unknown,
  ) {
    super(`Request failed with status code ${status}`);
  }
}

/** The HTTP address that belongs to a document's websocket address. */
export function getBaseURL(socketUrl: string): string {
  const { protocol, host, pathname } = new URL(socketUrl);
  return `${protocol === "wss:" ? "https:" : "http:"}//${host}${pathname}`;
}

export function baseUrlHeader(httpBaseUrl: string): Record<string, string> {
  return { [BASE_URL_HEADER_KEY]: toBase64URL(httpBaseUrl) };
}

/** `fetch` cannot tell how much of a body has gone out. */
function sendWithProgress(
  config: RequestConfig,
  headers: Headers,
  body?: FormData | Blob | string,
): Promise<ServiceResponse<string>> {
  return new Promise((resolve, reject) => {
    const xhr = new XMLHttpRequest();
    xhr.open(config.method ?? "GET", config.url);
    xhr.withCredentials = config.withCredentials ?? false;
    for (const [name, value] of headers) xhr.setRequestHeader(name, value);
    // Firefox counts a request's own `timeout` by a clock that can be set.
    const giveUpLater = debounce(() => xhr.abort(), STANDSTILL_MS);
    giveUpLater();
    xhr.upload.onprogress = (event) => {
      giveUpLater();
      config.onUploadProgress?.(event.loaded);
    };
    xhr.onloadend = giveUpLater.cancel;
    xhr.onerror = xhr.onabort = () => reject(new Error("Network Error"));
    xhr.onload = () => {
      const received = new Headers();
      for (const [, name = "", value = ""] of xhr.getAllResponseHeaders().matchAll(/^([^:]+): (.*)$/gm))
        received.append(name.trim(), value);
      resolve({ status: xhr.status, headers: received, body: xhr.responseText });
    };
    xhr.send(body);
  });
}

async function send(config: RequestConfig, token: string): Promise<ServiceResponse<string | Blob>> {
  const headers = new Headers(config.headers);
  headers.set(TOKEN_HEADER_KEY, token);
  const given = config.body;
  const body =
    given instanceof FormData || given instanceof Blob ? given : (JSON.stringify(given) as string | undefined);
  if (typeof body === "string") headers.set("content-type", "application/json");
  if (config.onUploadProgress) return sendWithProgress(config, headers, body);
  const credentials = config.withCredentials ? "include" : "same-origin";
  const response = await fetch(config.url, { method: config.method, headers, body, credentials });
  const received = await (response.ok && config.responseType ? response.blob() : response.text());
  return { status: response.status, headers: response.headers, body: received };
}

function parseBody(text: string): unknown {
  try {
    return text ? JSON.parse(text) : undefined;
  } catch {
    return text;
  }
}

/**
 * Calls the editing service with the editor token. A 403 is repeated once with a fresh token; `auth` is not changed.
 * @throws RequestError when the service answers with a failure.
 */
export async function request<Body = unknown>(
  target: string | RequestConfig,
  auth: RequestAuth,
  options?: RequestOptions,
): Promise<ServiceResponse<Body>> {
  assert(typeof target === "string" || !options, "a request config takes no further options");
  const config = typeof target === "string" ? { ...options, url: target } : target;
  let token: string | undefined = auth.token;
  assert(token, "no token");
  for (let attempt = 1; ; attempt++) {
    const response = await send(config, token);
    const body = typeof response.body === "string" ? parseBody(response.body) : response.body;
    if (response.status >= 200 && response.status < 300) return { ...response, body: body as Body };
    const failure = new RequestError(response.status, body);
    if (response.status !== 403 || !auth.reAuthFunc) throw failure;
    ({ token } = await auth.reAuthFunc());
    await auth.afterReauth?.();
    if (!token || attempt === MOST_ATTEMPTS) throw failure;
  }
}
