import mime from "mime";
import { z } from "zod";
import { withoutReferences } from "../../base/index.ts";
import { ApiError } from "../http/ApiError.ts";
import type { Call } from "../http/Call.ts";
import { isDrawablePage } from "../http/drawableUploads.ts";
import { Reply } from "../http/Reply.ts";
import type { Router } from "../http/Router.ts";
import { isCoEdited, isMarkdown, nameOf } from "../notes/noteFields.ts";
import type { Note } from "../notes/Notes.ts";
import type { Services } from "../Services.ts";
import { html, type Markup } from "./Markup.ts";
import type { Page } from "./Page.ts";

const VIEW_LIFE_MS = 3_600_000;
/** Other sites don't show in the frame, so links open in windows of their own. */
const SANDBOX = "allow-popups allow-popups-to-escape-sandbox";
/** Other values may hold a ">". More of them than this would take too much memory. */
const LINK_ELSEWHERE =
  /<(?:a|area)(?=\s(?:[^<>"']*(?:"[^"<]*"|'[^'<]*')){0,99}(?:[^<>"']*[\s:])?href\s*=\s*(?:["']\s*)?[^"'#\s])/gi;
/** Nobody can unfold an outline here. The last two rules are for Arabic and Hebrew. */
const NOTE_STYLE = `<style>
body { font: 15px/1.6 system-ui, sans-serif; }
img { max-width: 100%; }
html .orv-hide { display: revert !important; }
html .collapsed::before { box-shadow: none !important; }
html .collapsed::after { display: none; }
:is(body, p, div, li, h1, h2, h3, h4, h5, h6, td, th, blockquote):not([dir], [dir] *, [style*="direction:" i], [style*="direction:" i] *) { unicode-bidi: plaintext; }
:where(li:not([align]), .orv-editor-outline > :not([align])) { text-align: -webkit-match-parent; text-align: match-parent; }
</style>`;

/** A ticket names one revision: its holder must not see what is written after a link or a right is taken away. */
const viewClaims = z.object({ noteId: z.number(), version: z.number(), expires: z.number() });

/**
 * A window to which a link gives a name could reach back to ours. With its first letter written as a number, the word
 * stays the same in texts, but is no attribute any more.
 */
function openLinksApart(page: string): string {
  return page
    .replaceAll(/(?<=[\s"'/])t(?=arget\s*=)/gi, (letter) => `&#${letter.charCodeAt(0)};`)
    .replaceAll(LINK_ELSEWHERE, '$& target="_blank" rel="noopener"');
}

function viewPath({ revisions, signer }: Services, note: Note): string {
  const version = revisions.latestVersion(note.id);
  return `/view/${signer.sign("view", { noteId: note.id, version, expires: Date.now() + VIEW_LIFE_MS })}`;
}

/** A note for reading inside one of our pages. The caller has checked that the visitor may read it. */
export function noteView(services: Services, page: Page, note: Note): Markup {
  const heading = html`<h1 class="heading" dir="auto">${nameOf(note.fields)}</h1>`;
  if (note.fields.protected) return html`${heading}${page.notice(page.texts.encrypted)}`;
  if (isCoEdited(note.fields)) {
    const paragraphs = services.texts
      .bodyLines(note)
      .flatMap((line) => (line ? [html`<p dir="auto">${line}</p>`] : []));
    return html`${heading}
      <article>${paragraphs}</article>`;
  }
  return html`${heading}<iframe
      sandbox="${SANDBOX}"
      title="${nameOf(note.fields)}"
      src="${viewPath(services, note)}/index.html"
    ></iframe>
    ${page.focusFrame()}`;
}

/** A whole page for a shared note. Markdown is drawn by the editor. */
export function sharedNoteReply(services: Services, page: Page, note: Note): Reply {
  const { type, protected: isEncrypted } = note.fields;
  const title = nameOf(note.fields);
  const isLite = /^lite(?:\/|$)/.test(type);
  const stored = !isEncrypted && (isLite || isMarkdown(note.fields)) && services.revisions.latest(note.id)?.html;
  if (!stored) return page.reply(title, noteView(services, page, note));
  const bar = html`<header class="bar">${page.texts.sharedNote}</header>`;
  const filesPath = `${viewPath(services, note)}/index_files`;
  return page.editorReply(title, bar, {
    ...(isLite ? { litePage: stored } : { title, sourcePage: stored }),
    filesPath,
  });
}

/** What the frame of `noteView` loads. A page is sent as it was written, so the sandbox is what makes it harmless. */
export function mountNoteView({ signer, revisions, files }: Services, router: Router): void {
  function revisionOf(call: Call) {
    const { data: claims } = viewClaims.safeParse(signer.verify("view", call.param("ticket")));
    if (!claims || claims.expires < Date.now()) return undefined;
    const revision = revisions.get(claims.noteId, claims.version);
    return revision && { ...revision, id: `${claims.noteId} ${claims.version}` };
  }

  router.download("/view/:ticket/index.html", (call) => {
    const { id = "", html: page } = revisionOf(call) ?? {};
    if (typeof page !== "string") throw ApiError.missing("The page");
    const own = `${call.origin}/view/`;
    const isDrawable = isDrawablePage(id, page);
    const pictures = isDrawable ? `${own} data:` : own;
    const policy = `sandbox ${SANDBOX}; default-src 'none'; img-src ${pictures}; media-src ${own}; style-src ${own} 'unsafe-inline'`;
    const shown = openLinksApart(isDrawable ? page : withoutReferences(page));
    return Reply.text(shown + NOTE_STYLE, "text/html")
      .header("content-security-policy", policy)
      .header("referrer-policy", "no-referrer");
  });

  router.download("/view/:ticket/index_files/:name", (call) => {
    const resource = revisionOf(call)?.resources.find(({ name }) => name === call.param("name"));
    if (!resource) throw ApiError.missing("The file");
    const type = mime.getType(resource.name) ?? "";
    // Served as a script, a note's file would count as one of ours for the application's pages.
    const isHarmless = /^(?:image|audio|video)\/|^text\/css$/.test(type);
    return Reply.file(files.path(resource.hash), isHarmless ? type : "application/octet-stream");
  });
}
