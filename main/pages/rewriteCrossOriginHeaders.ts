import { PAGE_ORIGIN } from "../bridge/addresses.ts";
import type { ResponseHeaders } from "../shell/Shell.ts";

const HEADER_NAMES = [
  "accept",
  "content-type",
  "x-orv-token",
  "x-orv-code",
  "x-brindle-token",
  "x-brindle-base-url",
  "orv-auto-login-param",
];

const CROSS_ORIGIN_HEADERS: ResponseHeaders = {
  "Access-Control-Allow-Origin": [PAGE_ORIGIN],
  "Access-Control-Allow-Headers": HEADER_NAMES,
  "Access-Control-Allow-Methods": ["GET", "POST", "PUT", "DELETE", "OPTIONS"],
  "Access-Control-Expose-Headers": HEADER_NAMES,
  "Access-Control-Allow-Credentials": ["true"],
};

const REPLACED = new Set(Object.keys(CROSS_ORIGIN_HEADERS).map((name) => name.toLowerCase()));

/** Lets our pages read, with credentials, the answers of servers that name no origin of their own. */
export function rewriteCrossOriginHeaders(headers: ResponseHeaders, referrer: string): ResponseHeaders | undefined {
  if (referrer !== PAGE_ORIGIN && !referrer.startsWith(`${PAGE_ORIGIN}/`)) return undefined;
  const entries = Object.entries(headers);
  const allowed = entries.flatMap(([name, values]) =>
    name.toLowerCase() === "access-control-allow-origin" ? values : [],
  );
  if (allowed.length > 0 && !allowed.includes("*")) return undefined;
  return {
    ...Object.fromEntries(entries.filter(([name]) => !REPLACED.has(name.toLowerCase()))),
    ...CROSS_ORIGIN_HEADERS,
  };
}
