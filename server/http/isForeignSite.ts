import { DESKTOP_ORIGIN } from "./allowDesktopPages.ts";
import type { Call } from "./Call.ts";

const LOCAL_HOST = /^(?:(?:[\w-]+\.)*localhost|127(?:\.\d{1,3}){3}|\[::1\])(?::\d+)?$/i;

/**
 * Whether a page of another site has made the browser ask. Browsers say so with all that may change something. A site
 * may also have its own name lead to this machine; a server that serves only this machine knows that by the name.
 */
export function isForeignSite(call: Call, servesOnlyHere: boolean): boolean {
  if (servesOnlyHere && !LOCAL_HOST.test(call.header("host"))) return true;
  // Many proxies don't pass on the name that was asked, but no page of another site can have a browser say this.
  if (call.header("sec-fetch-site") === "same-origin") return false;
  const origin = call.header("origin");
  // An editor's socket counts too: it takes nothing before a token has come over it.
  const isReading = ["GET", "HEAD", "OPTIONS"].includes(call.method);
  return (
    !isReading && origin !== "" && origin !== DESKTOP_ORIGIN && nameIn(origin) !== nameIn(`x://${call.header("host")}`)
  );
}

/** Without the port: the server may be asked through another one. */
function nameIn(address: string): string {
  return /^[\w+-]+:\/\/(\[[^\]]*\]|[^:/]*)/.exec(address)?.[1]?.toLowerCase() ?? "";
}
