import { z } from "zod";
import { textField } from "../http/fields.ts";
import type { Router } from "../http/Router.ts";
import type { Services } from "../Services.ts";
import { TEAM_ROLE } from "./Teams.ts";

const NO_CERT = { n: "null", e: "null", d: "null", hint: "" };

const digits = z.string().regex(/^\d+$/);
const password = z.string().min(1);
const userCert = z.object({ n: digits, e: digits, d: z.string().min(1), hint: textField });
const creation = z.object({ bizGuid: z.string(), password, hint: textField });
const change = z.object({
  bizGuid: z.string(),
  oldPassword: password,
  newPassword: password,
  hint: z.string().nullish(),
});

/** Users make their own key pair; a team's is made here. */
export function mountCerts({ sessions, teams, certs }: Services, router: Router): void {
  router.get("/as/user/cert", (call) => certs.get(sessions.user(call).userGuid) ?? NO_CERT);

  router.post("/as/user/cert", async (call) => certs.put(sessions.user(call).userGuid, await call.json(userCert)));

  router.get(
    "/as/biz/cert/:bizGuid",
    (call) => certs.get(teams.require(sessions.user(call), call.param("bizGuid")).bizGuid) ?? NO_CERT,
  );

  router.post("/as/biz/cert", async (call) => {
    const user = sessions.user(call);
    const body = await call.json(creation);
    await certs.generate(teams.require(user, body.bizGuid, TEAM_ROLE.admin).bizGuid, body.password, body.hint);
  });

  router.put("/as/biz/cert", async (call) => {
    const user = sessions.user(call);
    const { bizGuid, oldPassword, newPassword, hint } = await call.json(change);
    teams.require(user, bizGuid, TEAM_ROLE.admin);
    certs.changePassword(bizGuid, oldPassword, newPassword, hint ?? undefined);
  });
}
