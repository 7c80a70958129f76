import { z } from "zod";
import { validate } from "../http/Call.ts";
import { flagField, pageSize } from "../http/fields.ts";
import type { Router } from "../http/Router.ts";
import type { Services } from "../Services.ts";

const id = z.coerce.number().int();
const idList = z
  .string()
  .regex(/^[\d,]*$/)
  .transform((text) => text.split(",").filter(Boolean).map(Number));

/** The message centre. Users reach only their own messages, whichever user a query names. */
export function mountMessages({ sessions, messages }: Services, router: Router): void {
  router.get("/orvmessage/messages", (call) => {
    const [user, version, count] = [sessions.user(call), call.queryNumber("version", 0), pageSize(call, "pageSize")];
    return messages[call.query("direction") === "down" ? "before" : "after"](user, version, count);
  });

  router.get("/orvmessage/messages/version", (call) => messages.maxVersion(sessions.user(call)));

  router.get("/orvmessage/message/:id", (call) => messages.get(sessions.user(call), validate(call.param("id"), id)));

  router.put("/orvmessage/messages/status", async (call) => {
    const user = sessions.user(call);
    const { ids, status } = await call.json(z.object({ ids: idList, status: flagField }));
    messages.mark(user, ids, "readStatus", status);
  });

  router.delete("/orvmessage/messages", (call) =>
    messages.mark(sessions.user(call), validate(call.query("ids"), idList), "deleteStatus", 1),
  );
}
