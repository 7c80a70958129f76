import type { User, Users } from "../accounts/Users.ts";
import { ApiError } from "../http/ApiError.ts";
import type { Call } from "../http/Call.ts";
import { html, type Markup } from "./Markup.ts";
import type { Page } from "./Page.ts";

/** The account that a posted `signInFields` names, or the reason to show why it is refused. */
export async function signInVisitor(users: Users, call: Call, page: Page): Promise<User | string> {
  const { fields } = await call.form(0);
  page.typedUserId = fields.get("userId") ?? "";
  try {
    const user = await users.authenticate(page.typedUserId, fields.get("password") ?? "", call.ip);
    // Safe sign-in asks for a code on an unknown device, which only the application's own form can do.
    return user.secureLogin ? page.texts.needsApplication : user;
  } catch (error) {
    if (error instanceof ApiError) return page.explain(error);
    throw error;
  }
}

export function signInFields(page: Page, button: string, refusal?: string): Markup {
  const { texts } = page;
  return html`${page.field(texts.account, "userId", "username")}
    ${page.field(texts.password, "password", "current-password")}
    ${refusal !== undefined && html`<p class="error" role="alert">${refusal}</p>`}
    <button class="primary">${button}</button>
    <p class="faint"><a href="/" target="_blank">${texts.signUpFirst}</a></p>`;
}
