const UNSEEN_ELEMENTS = new Set(["title", "script", "style", "template", "noscript"]);
/** Tags that may stand in the middle of a word. */
const INLINE_ELEMENTS = new Set(
  "a abbr b big code del em font i ins kbd mark s small span strike strong sub sup u wbr".split(" "),
);
const ENTITIES = new Map(
  Object.entries({
    amp: "&",
    lt: "<",
    gt: ">",
    quot: '"',
    apos: "'",
    nbsp: " ",
    ensp: " ",
    emsp: " ",
    ndash: "–",
    mdash: "—",
    hellip: "…",
    middot: "·",
    bull: "•",
    lsquo: "‘",
    rsquo: "’",
    ldquo: "“",
    rdquo: "”",
    copy: "©",
    reg: "®",
    deg: "°",
    times: "×",
    euro: "€",
  }),
);

/** The text that a reader sees on a note's page. It takes linear time whatever the page, and is no HTML filter. */
export function pageText(html: string): string {
  const tag = /<!--|<(\/?)([a-z!?][^\s/<>]{0,40})[^<>]*>/gi;
  const pieces: string[] = [];
  let position = 0;
  for (let match = tag.exec(html); match; match = tag.exec(html)) {
    const [whole, slash, name = ""] = match;
    const element = name.toLowerCase();
    pieces.push(html.slice(position, match.index));
    position = tag.lastIndex;
    if (whole === "<!--") position = endOf(/-->/g, html, position);
    else if (!slash && UNSEEN_ELEMENTS.has(element))
      position = endOf(new RegExp(`</${element}\\s*>`, "gi"), html, position);
    else if (!INLINE_ELEMENTS.has(element)) pieces.push(" ");
    tag.lastIndex = position;
  }
  pieces.push(html.slice(position));
  return decodeEntities(pieces.join(""));
}

export function decodeEntities(text: string): string {
  return text.replaceAll(/&(#?\w{1,8});/g, (whole, name: string) => decodeEntity(name) ?? whole);
}

function endOf(closing: RegExp, html: string, from: number): number {
  closing.lastIndex = from;
  return closing.test(html) ? closing.lastIndex : html.length;
}

function decodeEntity(name: string): string | undefined {
  if (!name.startsWith("#")) return ENTITIES.get(name);
  const codePoint = Number(`0${name.slice(1)}`);
  return Number.isInteger(codePoint) && codePoint <= 0x10ffff ? String.fromCodePoint(codePoint) : undefined;
}
