/** An escape may spell any character of a name. */
const ESCAPE = /\\(?:([\da-f]{1,6})\s?|([^]))/gi;
const DATA_ADDRESS = String.raw`\(\s*(?:"data:(?:[^"\\\n]|\\[^])*"|'data:(?:[^'\\\n]|\\[^])*'|data:[^\s"'()\\]*)\s*\)`;
/** Comments and texts, which hold no rules, and names with the bracket that makes them a function. */
const TOKEN = new RegExp(
  String.raw`/\*[^]*?(?:\*/|$)|"(?:[^"\\\n]|\\[^])*"?|'(?:[^'\\\n]|\\[^])*'?|` +
    String.raw`url${DATA_ADDRESS}|(@?)((?:[-\w\u0080-\uffff]|\\(?:[\da-f]{1,6}\s?|[^\n]))+)(\(?)`,
  "gi",
);
/** Those that take an address, also as a plain text. */
const LOADING_FUNCTIONS = new Set(["url", "src", "image", "image-set", "-webkit-image-set"]);

function unescapeName(name: string): string {
  return name.replace(ESCAPE, (_, hex?: string, char = "") =>
    hex ? String.fromCodePoint(Math.min(Number.parseInt(hex, 16), 0x10ffff)) : char,
  );
}

/** Renames whatever makes a style sheet load something, so that the browser drops it. Only `data:` addresses stay. */
export function keepLocalCss(css: string): string {
  // Browsers read all line ends alike, and two characters may be one.
  return css.replace(/\r\n?|\f/g, "\n").replace(TOKEN, (token, at?: string, name?: string, bracket?: string) => {
    if (!name) return token;
    const plainName = unescapeName(name).toLowerCase();
    if (at) return plainName === "import" ? "@none" : token;
    return bracket && LOADING_FUNCTIONS.has(plainName) ? "none(" : token;
  });
}
