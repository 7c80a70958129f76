import type { ServerResponse } from "node:http";

export const DESKTOP_ORIGIN = "http://orvella.localhost";

const HEADER_NAMES =
  "accept, content-type, x-orv-token, x-orv-code, x-brindle-token, x-brindle-base-url, orv-auto-login-param";

const HEADERS = new Map([
  ["access-control-allow-origin", DESKTOP_ORIGIN],
  ["access-control-allow-credentials", "true"],
  ["access-control-allow-methods", "GET, POST, PUT, DELETE, OPTIONS"],
  ["access-control-allow-headers", HEADER_NAMES],
  // A player needs to know which part of a film it has got.
  ["access-control-expose-headers", `${HEADER_NAMES}, content-range`],
]);

/**
 * Lets the desktop application's pages, and no other site, read the answer. Said whoever asks: a picture that was
 * cached for an element, which names no origin, must also serve a later fetch.
 */
export function allowDesktopPages(response: ServerResponse): void {
  response.setHeaders(HEADERS);
}
