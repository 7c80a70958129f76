import xssModule from "xss";
import type * as Xss from "xss";

// The package is CommonJS and hangs its members on the default export, which its types don't say.
const xss = xssModule as typeof xssModule & typeof Xss;

/** Each pass undoes one layer of disguise. Honest markup is stable after two. */
const MAX_PASSES = 8;

/** In one tag, outside quotes. */
const MAX_BLANKS = 500;

const TAG_NAME = /^[a-z][\w:.-]*$/;
/** Declarations that every browser ends at the first ">": the document type and the conditions of office programs. */
const DECLARATION = /^<!(doctype|\[if |\[endif\])[^<>]*>$/i;
/** "base" would point the page's own scripts and pictures at another host. */
const REMOVED_TAGS = new Set(["frame", "iframe", "base"]);
const FREE_ATTRIBUTE = /^(id|class|name|style|data|width|height)/;
/** Numbers of list items, alignment and direction of writing. */
const LAYOUT_ATTRIBUTE = /^(start|value|type|align|valign|dir|lang|cellpadding|cellspacing|bgcolor)$/;
const ADDRESS_ATTRIBUTE = /^(href|src|action|formaction|.+:href)$/;
const KEPT_ADDRESS = /^((?!(javascript|vbscript|data):)[\w-]+:\/\/|index_files|data:image\/(?!svg)|#)/i;
/** No scheme, and no character reference that could spell one. */
const RELATIVE_ADDRESS = /^[^:&/?#\\]+([/?#]|$)/;

const whiteList = { ...xss.getDefaultWhiteList(), button: ["title", "type", "value"], object: [], noscript: [] };
const frameWhiteList = { frame: ["src", "scrolling", "name"], iframe: ["src", "scrolling"] };

function pageProtocol(): string {
  return typeof location !== "undefined" && location.protocol === "https:" ? "https:" : "http:";
}

function holdsScriptAddress(value: string): boolean {
  return /(java|vb)script:/i.test(xss.friendlyAttrValue(value).replace(/\s|&tab;/gi, ""));
}

const checkValue: Xss.SafeAttrValueHandler = (tag, name, value, cssFilter) => {
  // The frame of a frameset takes no sandbox, so it shows the note's own files only.
  if (tag === "frame" && name === "src" && !RELATIVE_ADDRESS.test(value)) return "";
  if (tag === "meta" && name === "http-equiv" && /refresh/i.test(xss.friendlyAttrValue(value))) return "";
  if (!ADDRESS_ATTRIBUTE.test(name)) return xss.safeAttrValue(tag, name, value, cssFilter);

  let address = value.replace(/^(javascript:\/\/)+/i, "");
  if (address.startsWith("//")) address = pageProtocol() + address;
  if (KEPT_ADDRESS.test(address) || RELATIVE_ADDRESS.test(address)) return xss.escapeAttrValue(address);
  return xss.safeAttrValue(tag, "href", address, cssFilter);
};

function keepFreeAttribute(tag: string, name: string, value: string): string {
  if (tag === "object" || !value || !(FREE_ATTRIBUTE.test(name) || LAYOUT_ATTRIBUTE.test(name))) return "";
  return `${name}="${xss.escapeAttrValue(value)}"`;
}

/** Writes a tag that the whitelist doesn't know anew, so that nothing of its original spelling reaches the browser. */
function rebuildTag(tag: string, html: string, { isClosing }: { isClosing?: boolean }): string {
  if (REMOVED_TAGS.has(tag)) return "";
  if (tag.includes("script") || !html.endsWith(">")) return xss.escapeHtml(html);
  if (/^<[!?]/.test(html)) return DECLARATION.test(html) ? html : "";
  if (!TAG_NAME.test(tag)) return xss.escapeHtml(html);
  if (isClosing) return `</${tag}>`;

  const selfClosing = html.endsWith("/>");
  const start = html.search(/\s/);
  const source = start < 0 ? "" : html.slice(start + 1, selfClosing ? -2 : -1).trim();
  const attributes = xss.parseAttr(source, (name, value) => {
    if (name.startsWith("on") || name === "srcdoc") return "";
    const checked = checkValue(tag, name, value, filterWithFrames.cssFilter);
    // Vector graphics can animate any attribute into a link's address.
    if (holdsScriptAddress(checked)) return "";
    return value ? `${name}="${checked}"` : name;
  });
  return `<${tag}${attributes && " "}${attributes}${selfClosing ? " /" : ""}>`;
}

type Filter = Xss.FilterXSS & { cssFilter: Xss.ICSSFilter };

function createFilter(tags: Xss.IWhiteList): Filter {
  return new xss.FilterXSS({
    whiteList: tags,
    safeAttrValue: checkValue,
    onIgnoreTagAttr: keepFreeAttribute,
    onIgnoreTag: rebuildTag,
  }) as Filter;
}

const filterWithFrames = createFilter({ ...whiteList, ...frameWhiteList });
const filterWithoutFrames = createFilter(whiteList);

/** Where the tag ends whose attributes begin at `start`. */
function findTagEnd(html: string, start: number): number {
  const part = /=\s*(?:"[^"]*(?:"|$)|'[^']*(?:'|$))|[^<>=]+|=/y;
  let end = start;
  for (part.lastIndex = start; part.test(html);) end = part.lastIndex;
  return end;
}

/**
 * Shortens tags with more blanks than any honest one has. The package's reader of attributes goes through the whole tag
 * once more for each blank outside quotes, which a page of one long tag would turn into minutes.
 */
function shortenTags(html: string): string {
  const tagStart = /<[^\s<>]+/g;
  let shortened = "";
  let copiedTo = 0;
  while (tagStart.test(html)) {
    const start = tagStart.lastIndex;
    const attributes = html.slice(start, (tagStart.lastIndex = findTagEnd(html, start)));
    if (attributes.length <= MAX_BLANKS) continue;
    const parts = attributes.match(/= *(?:"[^"]*(?:"|$)|'[^']*(?:'|$)|(?!["'])\S*)|\s+|[^\s=]+/g) ?? [];
    const tight = parts.map((part) => part.replace(/^\s+/, " ").replace(/^= +/, "="));
    const blanks = parts.reduce(
      (count, part, index) => count + part.length - (tight[index]?.length ?? 0),
      parts.length,
    );
    if (blanks <= MAX_BLANKS) continue;
    shortened += html.slice(copiedTo, start) + tight.slice(0, MAX_BLANKS).join("");
    copiedTo = tagStart.lastIndex;
  }
  return shortened + html.slice(copiedTo);
}

/** Its pages keep their own origin, but cannot take the window elsewhere, download, or put up dialogs. */
const FRAME_SANDBOX = "allow-scripts allow-same-origin allow-forms allow-popups allow-presentation";

/** No "<" of the text survives the filter, and no sandbox that the note has written. */
function sandboxFrames(html: string): string {
  return html.replace(/<iframe(?=[\s>])/g, `<iframe sandbox="${FRAME_SANDBOX}"`);
}

/** Honest tables have a few large cells. Thousands that overlap would keep the browser laying out for minutes. */
const MOST_SPANNED_PLACES = 1_000_000;

function limitSpans(html: string): string {
  let left = MOST_SPANNED_PLACES;
  return html.replace(/<t[dh]\s[^<>]*>/g, (tag) => {
    const spans = Array.from(tag.matchAll(/\s(?:col|row)span="(\d+)"/g), ([, span]) => Math.max(1, Number(span)));
    if (spans.length === 0) return tag;
    left -= spans.reduce((places, span) => places * span, 1);
    return left < 0 ? tag.replace(/\s(?:col|row)span="\d+"/g, "") : tag;
  });
}

/** Child selectors need their ">". It is harmless there, since no "<" of the text survives the filter. */
function restoreStyleSelectors(html: string): string {
  return html.replace(/<style[\s>][^]*?(?:<\/style>|$)/g, (style) => style.replace(/&gt;/gi, ">"));
}

/**
 * Removes from a note's markup all that could run, and keeps its formatting, unknown tags included.
 * The result is a text that the filter no longer changes; markup that never settles comes back as escaped text.
 */
export function xssFilter(html: string, noFrames = false): string {
  const filter = noFrames ? filterWithoutFrames : filterWithFrames;
  let current = html;
  for (let pass = 0; pass < MAX_PASSES; pass++) {
    const filtered = restoreStyleSelectors(filter.process(shortenTags(current)));
    if (filtered === current) return limitSpans(sandboxFrames(filtered));
    current = filtered;
  }
  return xss.escapeHtml(current);
}
