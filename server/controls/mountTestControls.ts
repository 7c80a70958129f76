import { z } from "zod";
import { tokenOf } from "../accounts/Sessions.ts";
import { autoLoginKeyOf } from "../accounts/signInRoutes.ts";
import type { User } from "../accounts/Users.ts";
import { ApiError } from "../http/ApiError.ts";
import type { Call } from "../http/Call.ts";
import type { Router } from "../http/Router.ts";
import { MESSAGE_TYPE } from "../messages/Messages.ts";
import { seedAccount, seedOptions } from "../seed/seedAccount.ts";
import type { Services } from "../Services.ts";
import { Faults } from "./Faults.ts";

const KEPT_REQUESTS = 1000;

const account = z.object({ userId: z.string().toLowerCase() });
const rule = account.extend({ path: z.string(), times: z.number().default(1) });
const delay = rule.extend({ ms: z.number() });
const failure = rule.extend({
  code: z.number().optional(),
  extern: z.string().optional(),
  status: z.number().optional(),
});
const drop = rule.extend({ handled: z.boolean().default(false) });
const message = account.extend({
  title: z.string(),
  body: z.string().default(""),
  type: z.number().default(MESSAGE_TYPE.system),
  count: z.number().default(1),
});

/** Routes under "/test/" that exist only behind `--test-controls`. Each acts on the account that its body names. */
export function mountTestControls(services: Services, router: Router, stopping: AbortSignal): void {
  const { db, users, sessions, devices, messages } = services;
  const faults = new Faults(stopping);
  const requests = new Map<string, { method: string; path: string }[]>();

  function control<Body>(name: string, schema: z.ZodType<Body>, act: (body: Body) => unknown): void {
    router.post(`/test/${name}`, async (call) => act(await call.json(schema)));
  }

  control("delay", delay, ({ userId, path, times, ms }) =>
    faults.add(userId, { path, times, fault: { kind: "delay", ms } }),
  );
  control("fail", failure, ({ userId, path, times, ...fault }) =>
    faults.add(userId, { path, times, fault: { kind: "fail", ...fault } }),
  );
  control("drop", drop, ({ userId, path, times, handled }) =>
    faults.add(userId, { path, times, fault: { kind: "drop", handled } }),
  );
  control("reset", account, ({ userId }) => faults.reset(userId));

  control("expire-tokens", account.extend({ noteTokens: z.boolean().optional() }), ({ userId, noteTokens }) => {
    sessions.expireTokens(users.ensure(userId));
    if (noteTokens) users.endNoteTokens(users.ensure(userId));
  });
  control("set-password", account.extend({ password: z.string() }), ({ userId, password }) =>
    users.setPassword(users.ensure(userId), password),
  );
  control("secure-login", account.extend({ on: z.boolean() }), ({ userId, on }) =>
    users.setSecureLogin(users.ensure(userId), on),
  );
  control("last-code", account, ({ userId }) => devices.lastCode(users.ensure(userId)));
  control("last-mobile-code", account, ({ userId }) => services.contacts.lastCode(users.ensure(userId)));
  control("seed", seedOptions, (options) => seedAccount(services, options));

  control("send-message", message, ({ userId, title, count, ...content }) => {
    const user = users.ensure(userId);
    db.transaction(() => {
      for (let i = 0; i < count; i++) messages.send(user, user, title, content);
    });
  });

  control("requests", account, ({ userId }) => {
    const seen = requests.get(userId) ?? [];
    requests.delete(userId);
    return seen;
  });

  router.intercept(async (call, handle) => {
    const userId = call.method === "OPTIONS" ? undefined : await accountOf(services, call);
    if (userId === undefined) return handle();
    const seen = requests.get(userId) ?? [];
    requests.set(userId, [...seen.slice(1 - KEPT_REQUESTS), { method: call.method, path: call.path }]);
    return faults.answer(userId, call, handle);
  });
}

/** The sign-in id, in lower case, of the account that a request speaks for, whether or not it would be let in. */
async function accountOf(services: Services, call: Call): Promise<string | undefined> {
  if (call.path.startsWith("/test/")) return undefined;
  try {
    const isSignIn = call.path === "/as/user/login" || call.path === "/as/user/register";
    return isSignIn ? (await call.json(account)).userId : senderOf(services, call)?.userId.toLowerCase();
  } catch (error) {
    if (error instanceof ApiError) return undefined; // The route will refuse the request in its own words.
    throw error;
  }
}

function senderOf({ sessions, users, kbs }: Services, call: Call): User | undefined {
  // Requests to the editing service carry no access token; they count for the owner of the knowledge base.
  const [, editedKbGuid] = /^\/editor\/([^/]+)/.exec(call.path) ?? [];
  if (editedKbGuid) return users.get(kbs.ensure(editedKbGuid).ownerGuid);
  return (sessions.findByOldToken(tokenOf(call)) ?? sessions.findByAutoLoginKey(autoLoginKeyOf(call)))?.user;
}
