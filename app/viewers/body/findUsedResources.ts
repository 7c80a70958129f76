import { decodeEscapes } from "../../../base/index.ts";

/** These may name further resources, which the page itself does not. */
const REFERRING_FILE = /\.(css|html?)$/i;

/** Those of a note's resources that its page may need. In doubt one counts: the others are deleted by the next save. */
export function findUsedResources(html: string, names: string[]): string[] {
  if (names.length === 0) return [];
  const decoded = decodeEscapes(html.replaceAll("&amp;", "&"));
  const used = names.filter((name) => html.includes(name) || decoded.includes(name));
  return used.some((name) => REFERRING_FILE.test(name)) ? names : used;
}
