import { DESKTOP_ORIGIN } from "../http/allowDesktopPages.ts";
import { ApiError } from "../http/ApiError.ts";
import type { Call } from "../http/Call.ts";
import { Reply } from "../http/Reply.ts";
import type { Router } from "../http/Router.ts";
import type { Services } from "../Services.ts";
import { joinRequestPage, welcomePage } from "../teams/joinPages.ts";
import { recycledAttachmentsPage, recycledNotePage } from "../trash/trashPages.ts";
import { html } from "./Markup.ts";
import { Page, showingRefusals } from "./Page.ts";

/** The pages that the login form and the account's settings link to. */
const NOTICES = {
  "/terms": "terms",
  "/privacy": "privacy",
  "/private-server": "privateServer",
  "/as/thirdparty/go/bind": "noOutsideAccounts",
} as const;

/** The pages that the About dialog links to, by their name in "/pages/go". */
const NAMED_NOTICES = new Map<string, Notice>([
  ["orvnew", "releaseNotes"],
  ["share-termsofuse", "terms"],
  ["orv-privacy", "privacy"],
  ["orvella-opensource", "openSource"],
]);

type Notice = "notOffered" | "releaseNotes" | "openSource" | (typeof NOTICES)[keyof typeof NOTICES];

/** The server's own web pages, which the application shows in frames and windows. */
export function mountPages(services: Services, router: Router): void {
  function command(call: Call): Reply | Promise<Reply> {
    switch (call.query("c")) {
      case "endpoints":
        return Reply.json(endpoints(call.origin));
      case "help":
        return articlePage(call, "help");
      case "shortcuts":
        return articlePage(call, "shortcuts");
      case "feedback":
        return articlePage(call, "feedback");
      case "recycle_bin_note":
        return recycledNotePage(services, call);
      case "recycle_bin_attachment":
        return recycledAttachmentsPage(services, call);
      case "message_40":
        return joinRequestPage(services, call);
      case "message_50":
        return welcomePage(services, call);
      default:
        return noticePage(call, "notOffered");
    }
  }

  /** Hands the application an auto-login parameter, which it then uses in place of a password. */
  async function signInForApplication(call: Call): Promise<Reply> {
    const origin = call.query("post_origin");
    // The message is as good as a password, and anybody can link here with an origin of their own.
    if (origin !== call.origin && origin !== DESKTOP_ORIGIN) throw ApiError.noRight("sign in to that site");
    if (call.method === "GET") return signInForm(call);

    const { fields } = await call.form(0);
    try {
      const user = await services.users.authenticate(fields.get("userId") ?? "", fields.get("password") ?? "", call.ip);
      // Safe sign-in asks for a code on an unknown device, which only the application's own form can do.
      if (user.secureLogin) throw ApiError.noRight("sign in here");
      const parameter = services.sessions.autoLoginParameter(services.sessions.open(user, "", call));
      const page = new Page(call);
      const message = page.post({ userId: user.userId, accessToken: btoa(parameter) }, origin);
      return page.reply(page.texts.signIn, html`${page.notice(page.texts.signedIn)}${message}`);
    } catch (error) {
      if (error instanceof ApiError) return signInForm(call, error);
      throw error;
    }
  }

  router.get("/api/", showingRefusals(command));
  router.post("/api/", showingRefusals(command));
  router.get("/login/thirdparty", showingRefusals(signInForApplication));
  router.post("/login/thirdparty", showingRefusals(signInForApplication));

  router.get("/pages/go", (call) => noticePage(call, NAMED_NOTICES.get(call.query("blogName")) ?? "notOffered"));

  for (const [path, text] of Object.entries(NOTICES)) {
    router.get(path, (call) => noticePage(call, text));
  }
}

function endpoints(origin: string): Record<string, string> {
  const query = "kb_guid={kb_guid}&sender_id={sender_id}&token={token}&client_type={client_type}";
  return {
    www: origin,
    message_40: `${origin}/api/?c=message_40&${query}`,
    message_50: `${origin}/api/?c=message_50&${query}`,
  };
}

function articlePage(call: Call, name: "help" | "feedback" | "shortcuts"): Reply {
  const page = new Page(call);
  const title = page.texts[`${name}Title`];
  const paragraphs = page.texts[name].map((text) => html`<p>${text}</p>`);
  return page.reply(
    title,
    html`<main class="card wide">
      <h1>${title}</h1>
      ${paragraphs}
    </main>`,
  );
}

function noticePage(call: Call, text: Notice): Reply {
  const page = new Page(call);
  return page.reply("Orvella", page.notice(page.texts[text]));
}

function signInForm(call: Call, refusal?: ApiError): Reply {
  const page = new Page(call);
  const { texts } = page;
  const form = html`<form class="card" method="post">
    <h1>Orvella</h1>
    <p class="faint">${texts.signInHint}</p>
    ${page.field(texts.account, "userId", "username")} ${page.field(texts.password, "password", "current-password")}
    ${refusal && html`<p class="error" role="alert">${page.explain(refusal)}</p>`}
    <button class="primary">${texts.signIn}</button>
  </form>`;
  return page.reply(texts.signIn, form);
}
