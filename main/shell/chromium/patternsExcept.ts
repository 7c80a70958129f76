/** Whatever a normalized address can hold from the start of its host up to the first character after it. */
const HOST_CHARACTERS = "abcdefghijklmnopqrstuvwxyz0123456789-._[:/";

/**
 * Wildcard patterns for every web address but the plain-http ones of these hosts. The protocol's patterns cannot say
 * "not", so there is one for each character at which an address can part from all of the hosts.
 */
export function patternsExcept(hosts: string[]): string[] {
  const leftOut = hosts.flatMap((host) => [`${host}/`, `${host}:`]);
  const after = (start: string): string[] =>
    HOST_CHARACTERS.split("").flatMap((character) => {
      const longer = start + character;
      if (leftOut.includes(longer)) return [];
      return leftOut.some((each) => each.startsWith(longer)) ? after(longer) : [`http://${longer}*`];
    });
  return ["https://*", ...after("")];
}
