import { z } from "zod";
import { ApiError } from "../http/ApiError.ts";
import { type Call, validate } from "../http/Call.ts";
import { flagField, guidField, textField } from "../http/fields.ts";
import { Reply } from "../http/Reply.ts";
import type { Router } from "../http/Router.ts";
import { attachmentFields } from "../notes/Attachments.ts";
import { writerOf } from "../notes/historyRoutes.ts";
import { noteFields } from "../notes/noteFields.ts";
import type { Services } from "../Services.ts";
import { MAX_PAGE_BYTES, type Target } from "./Uploads.ts";

const MAX_PART_BYTES = 2_000_000;
const MAX_PARTS = 1000;
const MAX_COVER_BYTES = 20 * 1024 * 1024;
/** JSON writes a page's quotes and line ends as two characters each. */
const MAX_RECORD_BYTES = 3 * MAX_PAGE_BYTES;

const listedResource = z.object({
  name: z.string().min(1).max(1024),
  size: z.number().nonnegative(),
  hash: z.string().optional(),
});
const noteUpload = noteFields.extend({
  status: textField,
  changedFields: z.array(z.string()).nullish(),
  tagsBefore: z.string().nullish(),
  basedOn: z.array(z.string()).nullish(),
  withData: flagField,
  html: z.string().nullish(),
  resources: z.array(listedResource).nullish(),
});
const attachmentUpload = attachmentFields.extend({
  version: z.number().nullish(),
  basedOn: z.array(z.string()).nullish(),
  withData: flagField,
});
const partFields = z
  .object({
    key: z.string(),
    objType: z.string(),
    objId: z.string(),
    partIndex: z.coerce.number().int().nonnegative(),
    partCount: z.coerce.number().int().max(MAX_PARTS),
  })
  .refine((part) => part.partIndex < part.partCount, "partIndex must be below partCount");

/** The way in for notes, attachments, their files and covers. */
export function mountUploads({ sessions, uploads, access, notes, files }: Services, router: Router): void {
  function targetOf(call: Call): Target {
    const docGuid = validate(call.param("docGuid"), guidField);
    return { user: sessions.user(call), kbGuid: call.param("kbGuid"), docGuid };
  }

  router.post("/ks/note/upload/:kbGuid/:docGuid", async (call) => {
    const target = targetOf(call);
    const { status, withData, html, resources, ...fields } = await call.json(noteUpload, MAX_RECORD_BYTES);
    // "withData" comes with every protected record; only the state tells whether its package follows.
    const withPackage = withData === 1 && status === "localDataModified";
    const writer = writerOf(call, target.user);
    const upload = { fields, writer, withPackage, html: html ?? undefined, resources: resources ?? [] };
    return Reply.envelope(uploads.note(target, upload));
  });

  router.post("/ks/attachment/upload/:kbGuid/:docGuid/:attGuid", async (call) => {
    const target = targetOf(call);
    const attGuid = validate(call.param("attGuid"), guidField);
    const { withData, ...fields } = await call.json(attachmentUpload);
    return Reply.envelope(uploads.attachment(target, attGuid, fields, withData === 1));
  });

  router.post("/ks/object/upload/:kbGuid/:docGuid", async (call) => {
    const target = targetOf(call);
    const { fields, file } = await call.form(MAX_PART_BYTES);
    if (!file) throw ApiError.invalid("The form has no data");
    await uploads.part(target, validate(Object.fromEntries(fields), partFields), file.bytes);
  });

  router.post("/ks/note/cover/image/:kbGuid/:docGuid", async (call) => {
    access.open(call, "edit");
    const { file } = await call.form(MAX_COVER_BYTES);
    if (!file) throw ApiError.invalid("The form has no picture");
    const { hash } = await files.put(file.bytes);
    return notes.setCover(access.open(call, "edit").note, hash);
  });

  router.delete("/ks/note/cover/image/:kbGuid/:docGuid", (call) =>
    notes.setCover(access.open(call, "edit").note, null),
  );
}
