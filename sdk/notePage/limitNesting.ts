/** Browsers show hardly more elements in each other. */
const MOST_NESTED = 500;

const TAG = /<!--[^]*?-->|<(\/?)([a-z][^\s/<>]*)[^<>]*>/gi;
const EMPTY = /^(?:area|base|br|col|embed|hr|img|input|link|meta|param|source|track|wbr)$/;
/** A browser ends them itself: with what is around them, and before the next one… */
const SELF_ENDING = /^(?:d[dt]|li|option|p|t(?:body|foot|head|[dhr]))$/;
/** …unless that is within one of these. */
const HOLDER = /^(?:[dou]l|table|button|object|template|svg|math)$/;
/** Before these it ends a paragraph. */
const SECTION =
  /^(?:article|aside|blockquote|div|[dou]l|fieldset|figure|footer|form|h[1-6]|header|main|nav|pre|section|table)$/;

/**
 * For each tag a browser goes through all elements that are open, so a page of 300,000 nested ones would keep its window
 * busy for minutes. Where so many may be open, each gets its end, and the innermost tags are left out.
 */
export function limitNesting(html: string): string {
  const open: string[] = [];
  /** How many elements more than we know of a browser may hold open. */
  let unsure = 0;
  let isDeep = false;
  const endFrom = (at: number) => {
    const ended = open.splice(at);
    unsure += ended.length;
    return ended.map((name) => `</${name}>`).reverse();
  };
  const nested = html.replace(TAG, (tag, slash: string | undefined, written = "") => {
    const name = String(written).toLowerCase();
    if (!name || EMPTY.test(name)) return tag;
    if (!slash && open.at(-1) === "p" && SECTION.test(name)) open.pop();
    const parts: string[] = [];
    if (slash || SELF_ENDING.test(name)) {
      const at = open.findLastIndex((other) => other === name || (!slash && HOLDER.test(other)));
      if (open[at] === name) {
        parts.push(...endFrom(at + 1));
        open.pop();
      }
    }
    if (slash) return parts.join("") + tag;
    if (open.length < MOST_NESTED) {
      open.push(name);
      // In a drawing the end of a tag that ends itself would end the element around it.
      if (tag.endsWith("/>")) parts.push(tag.replace(/\s*\/>$/, ">"), ...endFrom(open.length - 1));
      else parts.push(tag);
    } else isDeep = true;
    isDeep ||= open.length + unsure > MOST_NESTED;
    return parts.join("");
  });
  return isDeep ? nested : html;
}
