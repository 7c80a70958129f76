import { LARGE_BODY_MARK } from "../../../base/index.ts";

/** Whatever a normalized address can hold from the start of its host up to the first character after it. */
const HOST_CHARACTERS = "abcdefghijklmnopqrstuvwxyz0123456789-._[]:/";
/** Whatever it can end in, but the mark's last character. */
const ENDINGS = Array.from({ length: 0x7f - 0x21 }, (_each, index) => String.fromCharCode(0x21 + index))
  .filter((character) => !LARGE_BODY_MARK.endsWith(character))
  .map((character) => character.replace(/[*?\\]/, "\\$&"));

/**
 * Wildcard patterns for every web address but the plain-http ones of these hosts, and those of `origins` that end in
 * the mark of a large body. The protocol's patterns cannot say "not", so there is one for each character at which an
 * address can part from all that is left out.
 */
export function patternsExcept(hosts: string[], origins: string[] = []): string[] {
  const roots = origins.map((origin) => `${origin}/`);
  const leftOut = [...hosts.flatMap((host) => [`http://${host}/`, `http://${host}:`]), ...roots];
  const from = (start: string): string[] => {
    if (leftOut.includes(start)) return [];
    if (!leftOut.some((each) => each.startsWith(start))) return [`${start}*`];
    return HOST_CHARACTERS.split("").flatMap((character) => from(start + character));
  };
  const unmarked = roots.flatMap((root) => [root, ...ENDINGS.map((ending) => `${root}*${ending}`)]);
  return [...from("https://"), ...from("http://"), ...unmarked];
}
