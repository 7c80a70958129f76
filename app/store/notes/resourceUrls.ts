/** An address already, or the placeholder of an upload. */
function needsNoAddress(name: string): boolean {
  return /^(?:(?:loading|progress)$|(?:https?|file|data|blob):)/.test(name);
}

/** Where the sync worker serves the files of a lite or legacy note; it ends with "/". */
export function getNoteViewUrl(kbGuid: string, docGuid: string): string {
  return `${location.origin}/ks/note/view/${kbGuid}/${docGuid}/`;
}

export function buildNormalNoteResourceUrl(kbGuid: string, docGuid: string, name: string): string {
  return needsNoAddress(name) ? name : `${getNoteViewUrl(kbGuid, docGuid)}index_files/${name}`;
}

/** @param names Of a list, the first. */
export function buildCoNoteResourceUrl(
  kbServer: string,
  kbGuid: string,
  docGuid: string,
  names: string | readonly string[],
): string {
  const name = typeof names === "string" ? names : (names[0] ?? "");
  return needsNoAddress(name) ? name : `${kbServer}/editor/${kbGuid}/${docGuid}/resources/${encodeURIComponent(name)}`;
}
