import { z } from "zod";
import { ApiError, CODE, EXTERN } from "../http/ApiError.ts";
import type { Call } from "../http/Call.ts";
import type { Router } from "../http/Router.ts";
import type { Services } from "../Services.ts";
import { ROLE } from "./KnowledgeBases.ts";

const entry = z.object({ key: z.string().min(1).max(255), value: z.string() });
/** With the version that the new value was made from. Older clients don't send it. */
const basedEntry = entry.extend({ version: z.number().optional() });

/** The counters by which clients learn what is new, and the lists that they exchange whole. */
export function mountVersions({ sessions, kbs, keyValues }: Services, router: Router): void {
  /** Clients add the highest version that they have seen, and learn when this server has never been there. */
  const counters = (call: Call, { kbGuid }: { kbGuid: string }) => {
    return { kbGuid, ...kbs.versions(kbGuid), unknown: kbs.unknownVersions(call.queryNumber("seen", 0)) };
  };
  const keyVersions = ({ kbGuid }: { kbGuid: string }) => ({ kbGuid, versions: keyValues.versions(kbGuid) });

  function ownGuid(call: Call): string {
    const { userGuid } = sessions.user(call);
    if (call.param("userGuid") !== userGuid) throw ApiError.noRight("use another account's values");
    return userGuid;
  }

  router.get("/as/user/kb/info/all", (call) => kbs.of(sessions.user(call)).map((kb) => counters(call, kb)));
  router.get("/as/user/kb/info/:kbGuid", (call) =>
    counters(call, kbs.require(sessions.user(call), call.param("kbGuid"))),
  );
  router.get("/as/user/kv/versions", (call) => kbs.of(sessions.user(call)).map(keyVersions));
  router.get("/ks/user/kv/versions", (call) => keyVersions(kbs.require(sessions.user(call), call.query("guid"))));

  router.get("/ks/kv/value/:kbGuid", (call) =>
    keyValues.get(kbs.require(sessions.user(call), call.param("kbGuid")).kbGuid, call.query("key")),
  );

  router.put("/ks/kv/value/:kbGuid", async (call) => {
    const { kbGuid } = kbs.require(sessions.user(call), call.param("kbGuid"), ROLE.super);
    const { key, value, version } = await call.json(basedEntry);
    if (version !== undefined && version !== keyValues.get(kbGuid, key).version)
      throw new ApiError(CODE.invalidParams, "The value has been changed meanwhile", EXTERN.valueChanged);
    return keyValues.set(kbGuid, key, value);
  });

  router.get("/as/kv/value/:userGuid", (call) => keyValues.get(ownGuid(call), call.query("key")));

  router.post("/as/kv/value/:userGuid", async (call) => {
    const userGuid = ownGuid(call);
    const { key, value } = await call.json(entry);
    return keyValues.set(userGuid, key, value);
  });
}
