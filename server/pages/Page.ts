import { randomBytes } from "node:crypto";
import { DESKTOP_ORIGIN } from "../http/allowDesktopPages.ts";
import { ApiError, CODE } from "../http/ApiError.ts";
import type { Call } from "../http/Call.ts";
import { Reply } from "../http/Reply.ts";
import type { Handler } from "../http/Router.ts";
import { html, type Markup } from "./Markup.ts";
import { explainRefusal, type PageTexts, pageTexts } from "./pageTexts.ts";

/** The application names its own theme in the address's fragment. Elsewhere the system's holds. */
const STYLE = `
:root { color-scheme: light dark; --back: light-dark(#fff, #222428); --ink: light-dark(#1f2633, #e6e8ec);
  --faint: light-dark(#5f6b7c, #a3acb9); --line: light-dark(#dfe3ea, #3b3f46); --tint: light-dark(#f3f6fb, #2c2f35); }
:root#dark:target { color-scheme: dark; }
:root:has(#light:target) { color-scheme: light; }
* { box-sizing: border-box; }
body { margin: 0; height: 100vh; display: flex; flex-direction: column; background: var(--back); color: var(--ink);
  font: 14px/1.6 system-ui, sans-serif; }
h1 { margin: 0; font-size: 22px; line-height: 1.3; overflow-wrap: anywhere; }
button { padding: 6px 16px; border: 1px solid var(--line); border-radius: 6px; background: var(--back); color: inherit;
  font: inherit; white-space: nowrap; cursor: pointer; }
button:hover { filter: brightness(0.95); }
button.primary { border-color: transparent; background: #2f6fe4; color: #fff; }
button.danger { border-color: transparent; background: #cf3535; color: #fff; }
a { color: light-dark(#2f6fe4, #7fb0ff); }
label { display: grid; gap: 4px; color: var(--faint); }
input { padding: 8px 10px; border: 1px solid var(--line); border-radius: 6px; background: none; color: var(--ink);
  font: inherit; }
.card { margin: auto; width: min(340px, 100% - 32px); display: grid; grid-template-columns: 100%; gap: 14px;
  overflow-wrap: anywhere; }
.card.wide { width: min(560px, 100% - 32px); font-size: 15px; }
.card p { margin: 0; }
.notice { max-width: 560px; margin: auto; padding: 24px; color: var(--faint); text-align: center; }
.faint { color: var(--faint); }
.error { color: #e04848; }
.bar, .row { display: flex; flex-wrap: wrap; align-items: center; gap: 8px; padding: 10px 24px;
  border-bottom: 1px solid var(--line); }
.bar { background: var(--tint); }
.bar > span, .row > span { flex: 1; min-width: 160px; overflow-wrap: anywhere; }
.heading { padding: 24px 24px 12px; }
article { flex: 1; overflow: auto; padding: 0 24px 48px; font-size: 15px; }
article p { max-width: 760px; margin: 0 0 0.6em; white-space: pre-wrap; overflow-wrap: anywhere; }
iframe { flex: 1; width: 100%; padding: 0 16px; border: 0; background: #fff; color-scheme: light; }`;

/** Reads its message from an attribute, so that nothing from a request ever stands in a script. */
const POSTING_SCRIPT = `
const { message, origin } = document.currentScript.dataset;
(window.opener ?? window.parent).postMessage(JSON.parse(message), origin);`;

/** Sets no rule for bare elements, which would reach into the editor. */
const EDITOR_STYLE = `
:root { color-scheme: light dark; }
body { margin: 0; height: 100vh; display: flex; flex-direction: column; font: 14px/1.6 system-ui, sans-serif;
  background: light-dark(#fff, #333); color: light-dark(#1f2633, #e6e8ec); }
.bar { display: flex; gap: 8px; padding: 8px 24px; background: light-dark(#f3f6fb, #2c2f35); }
.bar > span { flex: 1; }
.bar > a { color: light-dark(#2f6fe4, #7fb0ff); }
.unsent { flex: none; border-bottom: 4px double light-dark(#dfe3ea, #555); }
.unsent > .bar { align-items: center; }
.unsent button { font: inherit; }
.unsent .editor-main { max-width: 960px; max-height: 30vh; margin: 0 auto; overflow: auto; background: none; }
.unsent .editor-main > * > .root-container { padding: 12px min(56px, 6%) 24px; }
#note { flex: 1; display: flex; outline: none; justify-content: center; align-items: start; overflow: hidden auto; }
#note > .editor-main { flex: 1; min-width: 0; max-width: 960px; min-height: 100%; margin: 0; background: none; }
/* With a padding in vw, browsers lose the reader's place when the window changes its width. */
#note > .editor-main > * > .root-container { padding: 32px min(56px, 6%) 96px; }
#note > [role=alert] { margin: auto; padding: 24px; }
/* On a phone the comments lie over the text: beside them it would have room for a letter a line. */
@media (max-width: 500px) { #note .comment-root:not(.comment-mini) { margin-left: -252px; } }
/* What scrolls would end with the first sheet of paper. */
@media print { body, #note { display: block; height: auto; overflow: visible; } }
/* With the room below it, a note's last line would leave its heading for a sheet of its own. */
@media print { #note > .editor-main > * > .root-container { padding-bottom: 0; } }
/* A wide table reaches into the window's margins. The sheet is narrower, and browsers would make all on it smaller. */
@media print { .table-scroll-frame, .sliding-tool-view-window { display: none; }
  .table-block > .block-content { margin-inline: 0 !important; padding-left: 0 !important; } }
/* A file's frame isn't parted: it would cover what follows it. */
@media print { [data-preview-type=preview] { break-inside: avoid; } }`;

/** As in the application: notes embed outside pictures and pages, and only our own scripts run. */
const EDITOR_POLICY = `default-src 'self'; script-src 'self' 'wasm-unsafe-eval'; style-src 'self' 'unsafe-inline'; font-src 'self' data:; \
img-src http: https: data: blob:; media-src http: https: data: blob:; connect-src 'self' data: blob:; \
frame-src http: https: blob:; object-src 'none'`;

/** A web page of the server itself, in its visitor's language. It runs no script but the one that posts, or the editor. */
export class Page {
  readonly texts: PageTexts;
  /** The account of a sign-in that was refused, for the next try. */
  typedUserId = "";
  private readonly nonce = randomBytes(16).toString("hex");

  /**
   * @param isEmbeddable Whether other sites may show it in a frame, as people do with notes that are open to all. There a
   * click can be led to what its visitor doesn't see, so not where they sign in, decide or write.
   */
  constructor(
    call: Call,
    private readonly isEmbeddable = false,
  ) {
    this.texts = pageTexts(call.query("l") || call.query("lang") || call.header("accept-language"));
  }

  /** @param autocomplete "one-time-code" for a password that isn't an account's: browsers then don't save it over that one. */
  field(label: string, name: string, autocomplete: "username" | "current-password" | "one-time-code"): Markup {
    const isAccount = autocomplete === "username";
    const typed = isAccount ? this.typedUserId : "";
    return html`<label
      >${label}<input
        name="${name}"
        type="${isAccount ? "text" : "password"}"
        value="${typed}"
        autocomplete="${autocomplete}"
        required
        ${typed === "" && "autofocus"}
    /></label>`;
  }

  notice(text: string): Markup {
    return html`<p class="notice">${text}</p>`;
  }

  /** Posts `message` to the window that shows this page, provided that its origin is `origin`. */
  post(message: object, origin: string): Markup {
    const attributes = html`nonce="${this.nonce}" data-message="${JSON.stringify(message)}" data-origin="${origin}"`;
    return { text: `<script ${attributes.text}>${POSTING_SCRIPT}</script>` };
  }

  /** For a frame that scrolls, and not the page: without the focus the keys for it would do nothing. */
  focusFrame(): Markup {
    const script = `document.querySelector("iframe").onload = ({ target }) => {
      if (self === top && document.activeElement === document.body) target.focus();
    };`;
    return { text: `<script nonce="${this.nonce}">${script}</script>` };
  }

  explain(refusal: ApiError): string {
    return explainRefusal(this.texts, refusal);
  }

  reply(title: string, body: Markup, status = 200): Reply {
    const own = `'nonce-${this.nonce}'`;
    const policy = `default-src 'none'; script-src ${own}; style-src ${own}; img-src 'self'; frame-src 'self'; form-action 'self'`;
    return this.document(title, body, STYLE, policy, status);
  }

  /** The page with the block editor under `bar`. Its script, a file of the build, reads `start`. */
  editorReply(title: string, bar: Markup, start: object): Reply {
    // The note scrolls, not the page: without the focus the keys for it would do nothing.
    const body = html`${bar}
      <main id="note" tabindex="0" autofocus data-start="${JSON.stringify(start)}"></main>
      <script src="/oldBrowser.js"></script>
      <script src="/brindle/brindle.js"></script>
      <script src="/sharedNote.js"></script>`;
    return this.document(title, body, EDITOR_STYLE, EDITOR_POLICY, 200);
  }

  private document(title: string, body: Markup, rules: string, policy: string, status: number): Reply {
    const style = { text: `<style nonce="${this.nonce}">${rules}</style>` };
    const page = html`<!doctype html>
      <html lang="${this.texts.language}" id="dark">
        <head>
          <meta charset="utf-8" />
          <meta name="viewport" content="width=device-width, initial-scale=1" />
          <title>${title}</title>
          <link rel="icon" href="/images/icon/icon.svg" />
          ${style}
        </head>
        <body id="light">
          ${body}
        </body>
      </html>`;
    const framing = this.isEmbeddable ? "" : `; frame-ancestors 'self' ${DESKTOP_ORIGIN}`;
    return Reply.text(page.text, "text/html", status)
      .header("content-security-policy", `${policy}; base-uri 'none'${framing}`)
      .header("referrer-policy", "same-origin"); // The address may hold a token. Our own forms have to say where they are.
  }
}

/** For routes that people visit: a refusal is a page in their language, not an envelope. */
export function showingRefusals(handler: (call: Call) => Reply | Promise<Reply>): Handler {
  return async (call) => {
    try {
      return await handler(call);
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
      const page = new Page(call);
      return page.reply("Orvella", page.notice(page.explain(error)), error.code === CODE.missing ? 404 : 403);
    }
  };
}
