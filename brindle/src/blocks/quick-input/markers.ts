/** These two are only ever typed as markers. The others are also signs of ordinary text. */
const SPACED_MARKERS = new Set(["`", "$$"]);

/**
 * Where the pair of markers opens that the text ends with; -1 when there is none, or nothing between the two. White
 * space inside a marker shows that it is a sign of the text: "2 * 3 * 4", "$5 or $6".
 */
export function findOpeningMarker(text: string, marker: string): number {
  const latest = text.length - 2 * marker.length;
  if (latest <= 0 || !text.endsWith(marker)) return -1;
  const start = text.lastIndexOf(marker, latest);
  // "**a*" is on its way to bold, and "***a**" to bold italic.
  if (start < 0 || start === latest || text[start - 1] === marker[0]) return -1;
  const held = text.slice(start + marker.length, -marker.length);
  return (/^\s|\s$/.test(held) && !SPACED_MARKERS.has(marker)) || isSignOfText(text, start, marker) ? -1 : start;
}

/** Chinese and its neighbours write no spaces, so a marker may stand right behind their words. */
const WORD = String.raw`\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}\d`;

/** "2*x + 3*y", "(a+b)*c*d", "2**3**4", "my__long__name", "src/__init__.py", "geht`s": behind these a marker is none. */
const SIGN_BEHIND = new Map([
  ["*", new RegExp(`[${WORD})\\]/]$`, "u")],
  ["__", new RegExp(`[${WORD})\\]/]$`, "u")],
  ["`", new RegExp(`[${WORD}]$`, "u")],
  ["**", /\d$/],
]);

function isSignOfText(text: string, start: number, marker: string): boolean {
  const before = text.slice(0, start);
  if (marker === "$") return isMoneyOrVariable(before, text.slice(start + 1, -1));
  return SIGN_BEHIND.get(marker)?.test(before) ?? false;
}

/** "$5-$10", "$5或$10", "US$5 or US$10", "5$, not 10$", "10$-20$", "$HOME/bin:$PATH": no formula begins or ends so. */
function isMoneyOrVariable(before: string, held: string): boolean {
  if (/^[,.;:!?)/]/.test(held) || /[\w)\]}][,.;:=/*+-]$/.test(held)) return true;
  if (/\d$/.test(before)) return /^[-–]/.test(held);
  return /^\d/.test(held) && (/[a-z]$/i.test(before) || /[^\w)\]}|!'%]$/.test(held));
}
