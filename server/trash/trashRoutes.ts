import { z } from "zod";
import { type Call, validate } from "../http/Call.ts";
import { guidField, textField, timeField, versionPage } from "../http/fields.ts";
import type { Router } from "../http/Router.ts";
import { attachmentRecord } from "../notes/Attachments.ts";
import { noteRecord } from "../notes/Notes.ts";
import type { Services } from "../Services.ts";
import type { Deletion } from "./Deletions.ts";

/** More than the trash of many years. The rest shows when the newest have gone. */
const MAX_LISTED_LENGTH = 50_000_000;

const guidList = z.array(z.string());
const deletionList = z.array(
  z.object({
    deletedGuid: guidField,
    type: z.enum(["document", "attachment", "tag"]),
    clientType: textField,
    created: timeField,
    folder: textField,
  }),
);

/** The log of deletions and the trash. */
export function mountTrash(
  { db, sessions, kbs, notes, attachments, deletions, trash }: Services,
  router: Router,
): void {
  const readableKb = (call: Call) => kbs.require(sessions.user(call), call.param("kbGuid")).kbGuid;

  /** The record as it is in our trash; nothing is left of a tag or of what was deleted for good. */
  function contentOf({ kbGuid, deletedGuid, type }: Deletion): object {
    const note = type === "document" && notes.find(kbGuid, deletedGuid);
    if (note) return noteRecord(note);
    const attachment = type === "attachment" && attachments.find(kbGuid, deletedGuid);
    return attachment ? attachmentRecord(attachment) : {};
  }

  function entryOf(deletion: Deletion) {
    const { clientTime: _, docGuid, ...entry } = deletion;
    return { ...entry, docGuid: docGuid ?? undefined, content: JSON.stringify(contentOf(deletion)) };
  }

  // Deletions come first in a sync, so refusing a whole batch would stop that knowledge base on that device for good.
  router.post("/ks/deleted/upload/:kbGuid", async (call) => {
    const entries = await call.json(deletionList);
    const [user, kbGuid] = [sessions.user(call), readableKb(call)];
    const refused = db.transaction(() =>
      entries.filter(({ created, ...entry }) => !trash.delete(user, { ...entry, kbGuid, clientTime: created })),
    );
    return { refused: refused.map((entry) => entry.deletedGuid) };
  });

  router.get("/ks/deleted/list/version/:kbGuid", (call) =>
    deletions.byVersion(readableKb(call), versionPage(call)).map(entryOf),
  );

  router.get("/ks/deleted/list/:kbGuid", (call) => {
    const kbGuid = readableKb(call);
    const objType = validate(call.query("objType"), z.enum(["document", "attachment"]));
    const entries: object[] = [];
    let length = 0;
    for (const deletion of deletions.recoverable(kbGuid, objType)) {
      const entry = entryOf(deletion);
      length += entry.content.length;
      if (length > MAX_LISTED_LENGTH) break;
      entries.push(entry);
    }
    return entries;
  });

  router.post("/ks/deleted/recycle/:kbGuid", async (call) =>
    trash.recover(sessions.user(call), call.param("kbGuid"), await call.json(guidList)),
  );

  router.delete("/ks/deleted/:kbGuid", async (call) =>
    trash.deleteForGood(sessions.user(call), call.param("kbGuid"), await call.json(guidList)),
  );

  router.delete("/ks/deleted/trash/:kbGuid", (call) => trash.empty(sessions.user(call), call.param("kbGuid")));
}
