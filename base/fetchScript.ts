import { delay } from "./delay.ts";

/** The first try may go out over a connection that is dead since the device slept, or while the server starts anew. */
const FIRST_TRY_MS = 30_000;
const RETRY_DELAY_MS = 2000;

const scripts = new Map<string, Promise<Blob>>();

async function load(url: string, signal?: AbortSignal): Promise<Blob> {
  const response = await fetch(url, { signal });
  // A network that wants a login first answers with its own page.
  if (!response.ok || response.headers.get("content-type")?.startsWith("text/html"))
    throw new Error(`status ${response.status}`);
  return response.blob();
}

/**
 * A script's code, for a frame that can't load it (`openSealedPage`). The page keeps it.
 * @throws URIError, after a second try. The next call tries again.
 */
export function fetchScript(url: string): Promise<Blob> {
  const known = scripts.get(url);
  if (known) return known;
  const code = load(url, AbortSignal.timeout(FIRST_TRY_MS))
    .catch(() => delay(RETRY_DELAY_MS).then(() => load(url)))
    .catch((cause: unknown) => {
      scripts.delete(url);
      throw new URIError(`The script ${url} didn't load correctly.`, { cause });
    });
  scripts.set(url, code);
  return code;
}
