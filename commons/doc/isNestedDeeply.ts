/** A note's own data needs about ten. Some hundreds more and functions that call themselves for each run out of stack. */
export const MAX_NESTING = 100;

/** Whether a JSON text has more levels than anybody needs. To be asked before anything walks what is in it. */
export function isNestedDeeply(json: string): boolean {
  let level = 0;
  for (let i = 0; i < json.length; i++) {
    const char = json.charCodeAt(i);
    if (char === QUOTE) i = endOfString(json, i);
    else if (char === BRACE || char === BRACKET) {
      if (++level > MAX_NESTING) return true;
    } else if (char === CLOSING_BRACE || char === CLOSING_BRACKET) level--;
  }
  return false;
}

const [QUOTE, BACKSLASH, BRACE, CLOSING_BRACE, BRACKET, CLOSING_BRACKET] = [34, 92, 123, 125, 91, 93];

function endOfString(json: string, start: number): number {
  for (let end = json.indexOf('"', start + 1); end >= 0; end = json.indexOf('"', end + 1)) {
    let slashes = 0;
    while (json.charCodeAt(end - 1 - slashes) === BACKSLASH) slashes++;
    if (slashes % 2 === 0) return end;
  }
  return json.length;
}
