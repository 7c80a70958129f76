const OPENABLE_SCHEMES = new Set(["http:", "https:", "ftp:", "mailto:", "tel:", "orv:", "orvella:"]);
const LINK_PREFIXES = ["https:", "http:", "www."];
const LINK_ENDINGS = [".com", ".org", ".net", ".cn"];
/** By their closing one. */
const BRACKETS = new Map(
  ["()", "[]", "{}", "<>", "（）", "「」", "《》", "【】"].map((pair) => [pair.charAt(1), pair.charAt(0)]),
);
/** Full-width ones, dashes and quotation marks, but not the apostrophe of "wiki/L’Équipe". */
const SIGN = String.raw`[\u2014-\u2018\u201a-\u2026\u3000-\u303f\uff00-\uffef]`;
const UNSPACED = String.raw`[\p{scx=Han}\p{scx=Hira}\p{scx=Kana}]`;
/**
 * Where a sentence goes on behind an address without a blank: at such a sign, or a Chinese or Japanese letter. That is a
 * part of the address when another one is, behind a sign such as "/", and in front of more of the path or a file's ending.
 */
const NEXT_WORDS = new RegExp(
  String.raw`${SIGN}|(?<!${UNSPACED}.*?|[/=&#?.%_\-])${UNSPACED}(?![^\u3000-\u303f\uff00-\uffef]*[./][\p{L}\d])`,
  "u",
);
/** Behind such a sign, and between a Chinese or Japanese letter and the next address. */
const NEXT_LINK = new RegExp(String.raw`(?<=${SIGN}|${UNSPACED}(?=https?:|www\.))`, "u");
const ADDRESS_CHAR = /[a-z\d%_\-.~+?$/&:\\]/i;

/**
 * The editor's one address filter: whatever comes from a note must pass it before it becomes a live link or is opened.
 * The address is parsed as the browser would, so blanks and control characters cannot hide its scheme. A relative
 * address stays on the page's own server.
 */
export function isOpenableAddress(address: unknown): address is string {
  if (typeof address !== "string" || address.trim() === "") return false;
  const base = "http://localhost/";
  return URL.canParse(address, base) && OPENABLE_SCHEMES.has(new URL(address, base).protocol);
}

/** Opens an address in a new window, if the filter lets it pass. */
export function openAddress(address: string): void {
  if (isOpenableAddress(address)) window.open(address, "_blank", "noopener");
}

/** Makes an address of what somebody typed as one. Empty when there is nothing to link to. */
export function completeAddress(typed: string): string {
  const address = typed.trim();
  if (address.replace(/^https?:\/\//i, "") === "") return "";
  if (address.startsWith("/")) return location.origin + address;
  return URL.canParse(address) && isOpenableAddress(address) ? address : `http://${address}`;
}

export function isLinkLike(text: string): boolean {
  return LINK_PREFIXES.some((prefix) => text.startsWith(prefix)) || LINK_ENDINGS.some((end) => text.endsWith(end));
}

/** The address that a trimmed text ends with. */
export function findLinkInText(text: string): { start: number; link: string } | null {
  const start = findLinkStart(text);
  return start < 0 ? null : { start, link: text.slice(start) };
}

/** As `findLinkInText`, without the punctuation of the sentence around the address, and without its next words. */
export function findLinkInSentence(text: string): { start: number; link: string } | null {
  const whole = findLinkInText(text);
  const end = whole ? whole.link.search(NEXT_WORDS) : -1;
  if (whole && end > 0) return findLinkInSentence(text.slice(0, whole.start + end));
  const bare = text.replace(/[.,;:!?'"…。，；：！？、’”([{<（「《【]+$/, "");
  const found = findLinkInText(bare);
  const closing = bare.at(-1) ?? "";
  const opening = BRACKETS.get(closing);
  if (!opening || (found && found.link.split(opening).length >= found.link.split(closing).length)) return found;
  return findLinkInSentence(bare.slice(0, -1));
}

/** Cuts a text without blanks into parts that hold one address at most. */
export function splitBetweenLinks(text: string): string[] {
  return text.split(NEXT_LINK);
}

function findLinkStart(text: string): number {
  if (LINK_PREFIXES.some((prefix) => text.startsWith(prefix))) return 0;
  for (const prefix of LINK_PREFIXES) {
    const start = text.lastIndexOf(prefix);
    if (start >= 0 && !text.includes(" ", start)) return start;
  }
  const ending = LINK_ENDINGS.find((candidate) => text.endsWith(candidate));
  if (!ending) return -1;
  const dot = text.length - ending.length;
  let start = dot;
  while (ADDRESS_CHAR.test(text.charAt(start - 1))) start--;
  return dot - start >= 2 ? start : -1;
}
