import { isDrawable, withoutReferences } from "../../base/index.ts";
import { GuidTools } from "../core/GuidTools.ts";
import { limitNesting } from "./limitNesting.ts";
import { CLIPPED_NOTE_STYLES, ordinaryNoteStyles } from "./noteStyles.ts";
import { xssFilter } from "./xssFilter.ts";

/** For a page whose drawings would hold up the window: those in addresses aren't shown, and in the others no part names another. */
const NO_INNER_PICTURES = `<meta orv_style="unsave" http-equiv="Content-Security-Policy" content="img-src http: https: blob:">`;

const DEFAULT_SPACING_PX = 16;

/**
 * A comment that a browser ends before its "-->": by one of the irregular endings, or because it stands in an
 * element whose content is plain text up to the closing tag.
 */
const ENDS_EARLY = /^<!---?>|--!>|<\/(style|title|textarea|xmp|iframe|noembed|noframes|noscript)/i;

// The next two patterns also match up to the end of the text. Without that, every opening that is never closed
// would search the whole rest of the note again.
const COMMENT = /<!--[^]*?(-->|$)/g;
const SCRIPT = /<script\b(?:[^<>]*(\/>)|[^]*?(<\/script\s*>|$))/gi;

/** Takes the comments out of the filter's way; `restore` puts them back where their markers have survived. */
function setCommentsAside(html: string): { text: string; restore: (page: string) => string } {
  const marker = `marker_${GuidTools.gen()}_`;
  const comments: string[] = [];
  const text = html.replace(COMMENT, (comment, end: string) =>
    end && !ENDS_EARLY.test(comment) ? `<${marker}${comments.push(comment) - 1}>` : "",
  );
  const restore = (page: string) =>
    page.replace(new RegExp(`(<|&lt;)${marker}(\\d+)(?:>|&gt;)`, "g"), (_, opening: string, index: string) => {
      const comment = comments[Number(index)] ?? "";
      // An escaped marker stands in an attribute's value, where it was never a comment.
      return opening === "<" ? comment : comment.replace(/[<>"&]/g, (char) => `&#${char.charCodeAt(0)};`);
    });
  return { text, restore };
}

function removeScripts(html: string): string {
  return html.replace(SCRIPT, (script, selfClosing?: string, end?: string) => (selfClosing || end ? "" : script));
}

/** Anybody can link to a note page with a query of their own, so the prefix must be a plain path of this origin. */
function pageScripts(resourcesPath: string): string {
  const isPlainPath = /^(\/[\w-]+)*$/.test(resourcesPath) && !resourcesPath.includes("/ks/");
  return `<script orv_style="unsave" src="${isPlainPath ? resourcesPath : ""}/orvDocument/notePage.js"></script>`;
}

function assemblePage(html: string, styles: string, scripts: string): string {
  const headEnd = html.indexOf("</head>");
  if (headEnd < 0) return `<!doctype html><html><head>${styles}${scripts}</head><body>${html}</body></html>`;
  const opening = /<head( [^>]*)?>/.exec(html.slice(0, headEnd));
  const headStart = opening ? opening.index + opening[0].length : headEnd;
  return html.slice(0, headStart) + styles + html.slice(headStart, headEnd) + scripts + html.slice(headEnd);
}

/** Turns the stored HTML of a note into the page that a frame shows. */
export const HtmlTools = {
  /** @param params The query of the page's address: "isFromOrvClipper", "xssNoFrame", "pSpacing", "resourcesPath". */
  html2result(html: string, params: URLSearchParams): Promise<string> {
    const isClipped = Boolean(params.get("isFromOrvClipper"));
    const spacingPx = Number.parseInt(params.get("pSpacing") ?? "", 10);
    const styles = isClipped
      ? CLIPPED_NOTE_STYLES
      : ordinaryNoteStyles(spacingPx >= 0 ? spacingPx : DEFAULT_SPACING_PX);

    const { text, restore } = setCommentsAside(html);
    const withoutOldStyle = isClipped ? text : text.replace(/<style id="orv_custom_css">[^<]*<\/style>/g, "");
    const filtered = xssFilter(removeScripts(withoutOldStyle), Boolean(params.get("xssNoFrame")));
    const scripts = pageScripts(params.get("resourcesPath") ?? "");
    const assemble = (body: string, head: string) => limitNesting(restore(assemblePage(body, head, scripts)));
    const page = assemble(filtered, styles);
    if (isDrawable(page, true)) return Promise.resolve(page);
    return Promise.resolve(assemble(withoutReferences(filtered), NO_INNER_PICTURES + styles));
  },
};
