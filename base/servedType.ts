const DOWNLOAD = "application/octet-stream";
/** Pages may load scripts from their own origin. */
const SCRIPT = /(?:java|ecma|live|j)script|wasm/i;

/**
 * The media type under which a file that came from anybody may be served. A script is only a download, since it would
 * count as one of the application's own, and so is a drawing that would hold up the window.
 */
export async function servedType(type: string, isDrawable: () => Promise<boolean>): Promise<string> {
  if (SCRIPT.test(type)) return DOWNLOAD;
  return !/svg/i.test(type) || (await isDrawable()) ? type : DOWNLOAD;
}
