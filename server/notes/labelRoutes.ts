import { pick } from "es-toolkit";
import { z } from "zod";
import { ApiError } from "../http/ApiError.ts";
import type { Call } from "../http/Call.ts";
import { guidField, lineField, textField, versionPage } from "../http/fields.ts";
import type { Router } from "../http/Router.ts";
import type { Services } from "../Services.ts";
import { ROLE } from "../teams/KnowledgeBases.ts";

/** What users change of a tag, perhaps on several devices at once. */
const TAG_FIELDS = ["name", "parentTagGuid", "pos"] as const;
const tagList = z.array(
  z.object({
    tagGuid: guidField,
    name: lineField,
    parentTagGuid: textField.transform((guid) => guid || null),
    pos: z.number().catch(0),
    changedFields: z.array(z.string()).nullish(),
  }),
);
const paramList = z.array(z.object({ docGuid: guidField, name: z.string().min(1).max(255), value: lineField }));

type SentTag = z.output<typeof tagList>[number];

/** The record to store. An older client doesn't say which of the fields its user has changed, and sends all of them. */
function mergeTag(stored: SentTag | undefined, { changedFields, ...tag }: SentTag): SentTag {
  const unchanged = changedFields ? TAG_FIELDS.filter((name) => !changedFields.includes(name)) : [];
  return stored ? { ...tag, ...pick(stored, unchanged) } : tag;
}

/**
 * Tags and note parameters. Both arrive in batches, and a client offers a refused batch again for ever while the rest
 * of its sync waits. So an entry for which a member lacks the right is named under `refused`, and what is true here
 * gets a new version, which undoes the change on that client.
 */
export function mountLabels(services: Services, router: Router): void {
  const { db, sessions, kbs, tags, params, notes, access, deletions } = services;
  const readableKb = (call: Call) => kbs.require(sessions.user(call), call.param("kbGuid")).kbGuid;

  router.get("/ks/tag/all/:kbGuid", (call) => tags.all(readableKb(call)));
  router.get("/ks/tag/list/version/:kbGuid", (call) => tags.byVersion(readableKb(call), versionPage(call)));
  router.get("/ks/param/list/version/:kbGuid", (call) => params.byVersion(readableKb(call), versionPage(call)));

  router.post("/ks/tag/upload/:kbGuid", async (call) => {
    const uploaded = await call.json(tagList);
    const [user, kbGuid] = [sessions.user(call), readableKb(call)];
    const isAllowed = kbs.role(user, kbGuid) <= ROLE.super;
    db.transaction(() => {
      for (const tag of uploaded) {
        const stored = tags.find(kbGuid, tag.tagGuid);
        if (isAllowed) tags.save({ kbGuid, ...mergeTag(stored, tag) });
        else if (stored) tags.save(stored);
        else deletions.log(user, { kbGuid, deletedGuid: tag.tagGuid, type: "tag" });
      }
    });
    return { refused: isAllowed ? [] : uploaded.map((tag) => tag.tagGuid) };
  });

  router.post("/ks/param/upload/:kbGuid", async (call) => {
    const uploaded = await call.json(paramList);
    const [user, kbGuid] = [sessions.user(call), readableKb(call)];
    const refused: string[] = [];
    db.transaction(() => {
      for (const { docGuid, name, value } of uploaded) {
        const key = { kbGuid, docGuid };
        const note = notes.find(kbGuid, docGuid);
        // A parameter may overtake its note, whose upload waits for a file.
        if (note ? access.canManage(user, note) : kbs.role(user, kbGuid) <= ROLE.author) {
          params.set(key, name, value);
          continue;
        }
        // This one is sent at once, by somebody who waits for the answer, and is never offered again.
        if (name === "DOCUMENT_PUBLIC") throw ApiError.noRight("publish this note");
        if (note) params.set(key, name, params.value(key, name) ?? "0");
        refused.push(docGuid);
      }
    });
    return { refused };
  });
}
