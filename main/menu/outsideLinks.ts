// Build settings. The defaults are pages of the local server, which needs no network.
import { LOCAL_SERVER_PORT } from "../bridge/addresses.ts";

export const WEB_SITE_URL = String(
  import.meta.env.VITE_WEB_SITE_URL ?? `http://localhost:${LOCAL_SERVER_PORT}/api/?c=help`,
);
export const FEEDBACK_URL = String(
  import.meta.env.VITE_FEEDBACK_URL ?? `http://localhost:${LOCAL_SERVER_PORT}/api/?c=feedback`,
);
