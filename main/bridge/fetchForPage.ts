import { toErrorMessage } from "../../base/index.ts";
import type { CorsFetchRequest, CorsFetchResult } from "./OrvApp.ts";

function networkError(message: string, networkStatus?: number): Error {
  return Object.assign(new Error(message), { isNetworkError: true, networkStatus });
}

function parseIfJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

/** Runs a page's request record. No answer, or one outside 200 to 299, fails as a network error. */
export async function fetchForPage(request: CorsFetchRequest): Promise<CorsFetchResult> {
  const { method = "GET", params = {}, data, responseType, timeout } = request;
  const url = new URL(request.url);
  for (const [name, value] of Object.entries(params)) url.searchParams.append(name, String(value));
  const headers = new Headers(request.headers);
  const isRaw = data === undefined || typeof data === "string" || data instanceof Uint8Array;
  if (!isRaw && !headers.has("content-type")) headers.set("content-type", "application/json");
  const body = isRaw ? (data as BodyInit | undefined) : JSON.stringify(data);

  let response: Response;
  let bytes: Uint8Array;
  try {
    response = await fetch(url, { method, headers, body, signal: timeout ? AbortSignal.timeout(timeout) : null });
    bytes = new Uint8Array(await response.arrayBuffer());
  } catch (error) {
    // Some of these messages quote the address, which may hold a token and would reach the log.
    throw networkError(toErrorMessage(error).replaceAll(url.href, url.host));
  }
  const { status, statusText } = response;
  if (!response.ok) throw networkError(`Request failed with status code ${status}`, status);

  const result = { status, statusText, headers: Object.fromEntries(response.headers) };
  if (responseType === "arraybuffer" || responseType === "blob") return { ...result, data: bytes };
  const text = new TextDecoder().decode(bytes);
  return { ...result, data: responseType === "text" ? text : parseIfJson(text) };
}
