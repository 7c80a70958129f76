import { z } from "zod";
import { ApiError, CODE, EXTERN } from "../http/ApiError.ts";
import { type Call, parseJson } from "../http/Call.ts";
import { textField } from "../http/fields.ts";
import { Reply } from "../http/Reply.ts";
import type { Router } from "../http/Router.ts";
import type { Outbox } from "../mail/Outbox.ts";
import { explainRefusal, pageTexts } from "../pages/pageTexts.ts";
import type { Services } from "../Services.ts";
import { contactsOf } from "./Contacts.ts";
import { deviceFields, profileOf } from "./profileRoutes.ts";
import { type Session, tokenOf } from "./Sessions.ts";
import { newPasswordField, type User, userIdField } from "./Users.ts";

const COOKIE = "orv_auto_login";
const COOKIE_LIFE_SECONDS = 365 * 86_400;
const AUTO_LOGIN_PATH = "/as/user/login/auto";

const registration = z.object({ userId: z.string(), password: newPasswordField, frontLang: textField });
const credentials = z.object({
  userId: z.string().max(254),
  password: z.string().max(1024),
  deviceId: textField,
  frontLang: textField,
});
const verification = z.object({ userGuid: z.string(), captcha: z.string(), ...deviceFields });

/** Every way into an account, and the way out. */
export function mountSignIn({ users, sessions, devices, outbox }: Services, router: Router): void {
  function signedIn(call: Call, session: Session, token: string, more = {}): Reply {
    const key = sessions.autoLoginKey(session);
    const orvAutoLoginParams = sessions.autoLoginParameter(session);
    const result = { ...profileOf(session.user, call.origin), token, orvAutoLoginParams, ...more };
    return Reply.envelope({ result }).header("set-cookie", cookie(call, key, COOKIE_LIFE_SECONDS));
  }

  function withNewToken(call: Call, session: Session, more = {}): Reply {
    return signedIn(call, session, sessions.issueToken(session, "access"), more);
  }

  router.post("/as/user/register", async (call) => {
    const form = await call.json(registration);
    const { data: userId } = userIdField.safeParse(form.userId);
    if (!userId) throw ApiError.invalid(pageTexts(form.frontLang).invalidUserId);
    const user = await refusingIn(form.frontLang, users.register(userId, form.password));
    return withNewToken(call, sessions.open(user, "", call));
  });

  router.post("/as/user/login", async (call) => {
    const { userId, password, deviceId, frontLang } = await call.json(credentials);
    const user = await refusingIn(frontLang, users.authenticate(userId, password, call.ip));
    if (!devices.noteSignIn(user, deviceId, call.ip) && user.secureLogin) {
      devices.challenge(user, frontLang);
      const contact = maskedContact(user, outbox);
      throw new ApiError(CODE.deviceNotVerified, "Verify this device", EXTERN.deviceNotVerified, contact);
    }
    return withNewToken(call, sessions.open(user, deviceId, call));
  });

  router.get(AUTO_LOGIN_PATH, (call) => {
    const session = sessions.findByAutoLoginKey(autoLoginKeyOf(call));
    if (!session) throw new ApiError(CODE.wrongPassword, "Please sign in again");
    devices.noteSignIn(session.user, session.deviceId, call.ip);
    return withNewToken(call, session);
  });

  router.post("/as/user/login/token", (call) => signedIn(call, sessions.of(call), tokenOf(call)));

  router.post("/as/user/device/captcha", async (call) => {
    const { userGuid } = await call.json(z.object({ userGuid: z.string() }));
    await devices.sendCode(users.ensure(userGuid), call.ip);
  });

  router.post("/as/user/device", async (call) => {
    const { userGuid, captcha, ...device } = await call.json(verification);
    const user = users.ensure(userGuid);
    devices.checkCode(user, captcha);
    const deviceId = devices.trust(user, device, call.ip);
    return withNewToken(call, sessions.open(user, deviceId, call), { deviceId });
  });

  router.get("/as/token/token2temp", (call) => sessions.issueToken(sessions.of(call), "temporary"));

  router.get("/as/token/temp2token", (call) => {
    // A session of its own: signing out in the browser must not sign the desktop out.
    return { token: sessions.issueToken(sessions.exchange(call.query("tempToken"), call), "access") };
  });

  router.get("/as/user/logout", (call) => {
    const session = sessions.findByOldToken(tokenOf(call));
    if (session) sessions.end(session);
    return Reply.envelope({ result: null }).header("set-cookie", cookie(call, "", 0));
  });
}

export function autoLoginKeyOf(call: Call): string {
  const parameter = call.header("orv-auto-login-param");
  return parameter ? parseJson(parameter, z.object({ key: z.string() })).key : call.cookie(COOKIE);
}

/** The login form shows our refusal as it is, so it has to be in the form's language. */
async function refusingIn(language: string, attempt: Promise<User>): Promise<User> {
  try {
    return await attempt;
  } catch (error) {
    if (!(error instanceof ApiError)) throw error;
    throw new ApiError(error.code, explainRefusal(pageTexts(language), error), error.extern);
  }
}

function cookie(call: Call, value: string, lifeSeconds: number): string {
  const secure = call.origin.startsWith("https:") ? "; Secure" : "";
  return `${COOKIE}=${value}; Path=${AUTO_LOGIN_PATH}; Max-Age=${lifeSeconds}; HttpOnly; SameSite=Lax${secure}`;
}

/** Where the code can go. The application offers a number first, but nothing can be sent to one. */
function maskedContact(user: User, outbox: Outbox): object {
  const { email, mobile: anyMobile } = contactsOf(user);
  const mobile = outbox.placeFor(email) === "mail" ? "" : anyMobile;
  return {
    userGuid: user.userGuid,
    userFuzzyEmail: email.replace(/^(.).*@/u, "$1***@"),
    userFuzzyMobile: mobile && `${mobile.slice(0, 3)}****${mobile.slice(-2)}`,
  };
}
