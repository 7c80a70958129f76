import { z } from "zod";
import { ApiError } from "../http/ApiError.ts";
import type { Router } from "../http/Router.ts";
import { Page, showingRefusals } from "../pages/Page.ts";
import type { Services } from "../Services.ts";
import { closeAccount } from "./closeAccount.ts";
import { VERIFY_EMAIL_PATH } from "./Contacts.ts";
import { userIdField } from "./Users.ts";

const withPassword = z.object({ password: z.string().max(1024) });
const withMobile = z.object({ mobile: z.string() });

/** How an account is reached and signed in to, and its end. */
export function mountContacts(services: Services, router: Router): void {
  const { users, sessions, contacts } = services;

  router.post("/as/users/change_account", async (call) => {
    const { userId } = sessions.user(call);
    const { password, newUserId } = await call.json(withPassword.extend({ newUserId: userIdField }));
    if (!newUserId.includes("@")) throw ApiError.invalid("This is no e-mail address");
    contacts.changeEmail(await users.authenticate(userId, password, call.ip), newUserId);
  });

  router.get("/as/users/resend_verify_email", (call) =>
    contacts.sendEmailLink(sessions.user(call), call, new Page(call).texts),
  );

  router.get(
    VERIFY_EMAIL_PATH,
    showingRefusals((call) => {
      contacts.verifyEmail(call.query("key"));
      const page = new Page(call);
      return page.reply("Orvella", page.notice(page.texts.emailVerified));
    }),
  );

  router.post("/as/users/verify_mobile/sms_captcha", async (call) => {
    const user = sessions.user(call);
    contacts.sendMobileCode(user, (await call.json(withMobile)).mobile);
  });

  router.post("/as/users/verify_mobile", async (call) => {
    const { mobile, captcha } = await call.json(withMobile.extend({ captcha: z.string() }));
    contacts.verifyMobile(sessions.user(call), mobile, captcha);
  });

  router.post("/as/users/delete", async (call) => {
    const { userId } = sessions.user(call);
    const { password } = await call.json(withPassword);
    closeAccount(services, await users.authenticate(userId, password, call.ip));
  });
}
