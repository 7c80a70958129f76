import { LOCAL_SERVER_URL } from "../bridge/addresses.ts";
import type { MainContext } from "../start/MainContext.ts";
import { toOutsideUrl } from "../start/toOutsideUrl.ts";

// Build settings. The defaults are pages of the local server, which needs no network.
const WEB_SITE_URL = String(import.meta.env.VITE_WEB_SITE_URL || `${LOCAL_SERVER_URL}/api/?c=help`);
const FEEDBACK_URL = String(import.meta.env.VITE_FEEDBACK_URL || `${LOCAL_SERVER_URL}/api/?c=feedback`);

export function openWebSite(context: MainContext): void {
  context.shell.openExternal(toOutsideUrl(context, WEB_SITE_URL));
}

export function openFeedbackPage(context: MainContext): void {
  context.shell.openExternal(toOutsideUrl(context, FEEDBACK_URL));
}
