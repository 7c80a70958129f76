import { ApiError } from "../http/ApiError.ts";
import type { Call } from "../http/Call.ts";
import type { Reply } from "../http/Reply.ts";
import type { Router } from "../http/Router.ts";
import { html } from "../pages/Markup.ts";
import { Page, showingRefusals } from "../pages/Page.ts";
import type { Services } from "../Services.ts";
import { NEW_PASSWORD_PATH } from "./PasswordLinks.ts";
import { newPasswordField, type User, userIdField } from "./Users.ts";

/** "Forget password?" in the login form leads there. */
const LOST_PASSWORD_PATH = "/login";

/** The way back in for those who have forgotten their password. */
export function mountPasswordPages({ users, outbox, passwordLinks }: Services, router: Router): void {
  async function sendLink(call: Call): Promise<Reply> {
    const page = new Page(call);
    const typed = (await call.form(0)).fields.get("userId");
    const { data: userId } = userIdField.safeParse(typed);
    if (!userId) return lostPasswordForm(page, typed, page.texts.invalidUserId);
    try {
      await passwordLinks.send(userId, call.ip, page.texts);
    } catch (error) {
      if (error instanceof ApiError) return lostPasswordForm(page, userId, page.explain(error));
      throw error;
    }
    const body = html`<main class="card wide">
      <h1>${userId}</h1>
      <p>${page.texts.linkSent[outbox.placeFor(userId)]}</p>
    </main>`;
    return page.reply(page.texts.lostPassword, body);
  }

  async function setPassword(call: Call): Promise<Reply> {
    const page = new Page(call);
    const user = passwordLinks.open(call.query("key"));
    if (!user) return endedLinkPage(page);
    if (call.method !== "POST") return newPasswordForm(page, user);

    const { fields } = await call.form(0);
    const { data: password } = newPasswordField.safeParse(fields.get("password"));
    if (!password) return newPasswordForm(page, user, page.texts.passwordTooShort);
    if (password !== fields.get("repeated")) return newPasswordForm(page, user, page.texts.passwordsDiffer);
    try {
      await users.setPassword(user, password);
    } catch (error) {
      if (error instanceof ApiError) return endedLinkPage(page);
      throw error;
    }
    const { newPassword, passwordSet, signIn } = page.texts;
    return page.reply(newPassword, html`<p class="notice">${passwordSet}<br /><a href="/">${signIn}</a></p>`);
  }

  router.get(LOST_PASSWORD_PATH, (call) => lostPasswordForm(new Page(call)));
  router.post(LOST_PASSWORD_PATH, showingRefusals(sendLink));
  router.get(NEW_PASSWORD_PATH, setPassword);
  router.post(NEW_PASSWORD_PATH, showingRefusals(setPassword));
}

function lostPasswordForm(page: Page, userId?: string, refusal?: string): Reply {
  const { texts } = page;
  const form = html`<form class="card" method="post">
    <h1>${texts.lostPassword}</h1>
    <p class="faint">${texts.lostPasswordHint}</p>
    <label>${texts.account}<input name="userId" value="${userId}" autocomplete="username" required autofocus /></label>
    ${refusal !== undefined && html`<p class="error" role="alert">${refusal}</p>`}
    <button class="primary">${texts.getLink}</button>
  </form>`;
  return page.reply(texts.lostPassword, form);
}

/** Names the account, also for the browser's store of passwords. */
function newPasswordForm(page: Page, { userId }: User, refusal?: string): Reply {
  const { texts } = page;
  const field = (label: string, name: string) =>
    html`<label
      >${label}<input name="${name}" type="password" autocomplete="new-password" required autofocus
    /></label>`;
  const form = html`<form class="card" method="post">
    <h1>${texts.newPassword}</h1>
    <label>${texts.account}<input value="${userId}" autocomplete="username" readonly /></label>
    ${field(texts.newPassword, "password")} ${field(texts.repeatedPassword, "repeated")}
    ${refusal !== undefined && html`<p class="error" role="alert">${refusal}</p>`}
    <button class="primary">${texts.setPassword}</button>
  </form>`;
  return page.reply(texts.newPassword, form);
}

/** Also what a second click on the button brings. */
function endedLinkPage(page: Page): Reply {
  const { linkEnded, signIn, getLink, newPassword } = page.texts;
  const body = html`<p class="notice">
    ${linkEnded}<br /><a href="/">${signIn}</a> · <a href="${LOST_PASSWORD_PATH}">${getLink}</a>
  </p>`;
  return page.reply(newPassword, body, 403);
}
