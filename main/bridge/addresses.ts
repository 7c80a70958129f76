/** Every page is loaded from this host, which the shell maps to the page server's port of this run. */
export const PAGE_HOST = "orvella.localhost";
export const PAGE_ORIGIN = `http://${PAGE_HOST}`;

/**
 * The local server shares the pages' site, so that its cookies travel. Accounts store this address; when its port
 * is taken, the shell maps the host to another one and the address stays the same.
 */
export const LOCAL_SERVER_HOST = `as.${PAGE_HOST}`;
export const LOCAL_SERVER_PORT = 31578;
export const LOCAL_SERVER_URL = `http://${LOCAL_SERVER_HOST}:${LOCAL_SERVER_PORT}`;

/** The query of a window that shows one note. */
export function noteWindowQuery(category: string, kbGuid: string, docGuid: string): string {
  return `?page=note&category=${encodeURIComponent(category)}&docGuid=${docGuid}&kbGuid=${kbGuid}&activeNoteGuid=${docGuid}`;
}
