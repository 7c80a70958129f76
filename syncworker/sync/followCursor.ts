import { OrvTools } from "../../sdk/index.ts";

const PAGE_LENGTH = 200;

/** One kind of object that the server lists by version. */
export interface VersionedKind {
  /** Downloads and stores at most `count` objects above the version, and gives them. */
  downloadPage(version: number, count: number): Promise<{ version: number }[]>;
  storeCursor(version: number): Promise<void>;
}

/** Downloads all above the local cursor. The cursor is stored after each page, so a cut-off sync resumes there. */
export async function followCursor(local: number, server: number, kind: VersionedKind): Promise<void> {
  let cursor = local;
  for (;;) {
    const page = await kind.downloadPage(cursor, PAGE_LENGTH);
    const reached = OrvTools.maxVersion(page);
    // An empty page, or one from a server that ignores the cursor and would keep us here for ever.
    if (reached <= cursor) break;
    cursor = reached;
    await kind.storeCursor(cursor);
    if (page.length !== PAGE_LENGTH) break;
  }
  // The newest versions may belong to objects that are gone by now.
  if (server > cursor) await kind.storeCursor(server);
}
