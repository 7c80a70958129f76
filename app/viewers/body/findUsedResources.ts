/** These may name further resources, which the page itself does not. */
const REFERRING_FILE = /\.(css|html?)$/i;

function decodeEscapes(escapes: string): string {
  try {
    return decodeURIComponent(escapes);
  } catch {
    // Not every percent sign belongs to an address.
    return escapes;
  }
}

/** Those of a note's resources that its page may need. In doubt one counts: the others are deleted by the next save. */
export function findUsedResources(html: string, names: string[]): string[] {
  if (names.length === 0) return [];
  const decoded = html.replaceAll("&amp;", "&").replace(/(?:%[\da-f]{2})+/gi, decodeEscapes);
  const used = names.filter((name) => html.includes(name) || decoded.includes(name));
  return used.some((name) => REFERRING_FILE.test(name)) ? names : used;
}
