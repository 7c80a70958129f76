import { z } from "zod";
import { type DocData, removeComments } from "../../commons/index.ts";
import { ApiError } from "../http/ApiError.ts";
import { type Call, parseJson } from "../http/Call.ts";
import { flagField, guidField, lineField, textField } from "../http/fields.ts";
import { Reply } from "../http/Reply.ts";
import type { Router } from "../http/Router.ts";
import type { Services } from "../Services.ts";
import { ROLE } from "../teams/KnowledgeBases.ts";
import { BUILT_IN_KB_GUID, type BuiltInTemplate } from "./builtInTemplates.ts";
import { drawPreview } from "./drawPreview.ts";
import type { Template } from "./Templates.ts";

const creation = z.object({
  kbGuid: z.string(),
  title: lineField,
  description: textField,
  isTeam: flagField,
  isPublish: flagField,
  /** Without it the template is made from the note `docGuid`. */
  templateData: z.string().nullish(),
  docGuid: textField,
});
const flagChange = z
  .union([z.boolean(), z.number()])
  .transform((value) => (value ? 1 : 0))
  .optional();
const change = z.object({
  templateGuid: z.string(),
  title: lineField.optional(),
  description: lineField.optional(),
  isTeam: flagChange,
  isPublish: flagChange,
});
const document = z.looseObject({ blocks: z.array(z.unknown()) });
const mark = z.object({ kbGuid: textField, templateGuid: guidField, docGuid: textField });

/** Templates and the users' marks on them. Calls with a body may carry an unfilled query, so only the body counts. */
export function mountTemplates({ db, sessions, kbs, templates, documents }: Services, router: Router): void {
  const queriedTemplates = (call: Call) => templates.of(kbs.require(sessions.user(call), call.query("kbGuid")).kbGuid);

  router.get("/as/template_plus/kb", (call) => queriedTemplates(call).map(record));

  router.get("/as/template_plus/kb/common", async (call) => {
    sessions.user(call);
    const keyword = call.query("ss").toLowerCase();
    const custom = call.query("kbGuid") ? queriedTemplates(call) : [];
    const found = custom.filter(({ title, description }) => `${title} ${description}`.toLowerCase().includes(keyword));
    const groups: Record<string, object[]> = {};
    for (const [pos, template] of (await templates.builtIn()).entries()) {
      const group = (groups[template.category] ??= []);
      if (template.title.toLowerCase().includes(keyword)) group.push(builtInRecord(template, pos));
    }
    return { templates: groups, customTemplates: found.map(record) };
  });

  router.post("/as/template_plus/kb", async (call) => {
    const user = sessions.user(call);
    const { templateData, docGuid, ...fields } = await call.json(creation);
    kbs.require(user, fields.kbGuid, ROLE.author);
    if (templateData) return record(await templates.create(user, fields, parseJson(templateData, document)));
    const source = documents.read(fields.kbGuid, docGuid) as DocData | undefined;
    if (!source) throw ApiError.missing("The note's document");
    return record(await templates.create(user, fields, { ...removeComments(source), meta: {} }, docGuid));
  });

  router.put("/as/template_plus/kb", async (call) => {
    const user = sessions.user(call);
    const changes = await call.json(change);
    const template = templates.require(user, changes.templateGuid, "w");
    const { title, description, isTeam, isPublish } = { ...template, ...changes };
    return record(templates.update({ ...template, title, description, isTeam, isPublish }));
  });

  router.delete("/as/template_plus/kb/:templateGuid", (call) =>
    templates.remove(templates.require(sessions.user(call), call.param("templateGuid"), "w")),
  );

  router.download("/ks/template/abstract/:kbGuid/:templateGuid", (call) => {
    const { data } = templates.content(sessions.user(call), call.param("templateGuid"));
    return Reply.bytes(Buffer.from(drawPreview(data as DocData)), "image/svg+xml");
  });

  router.get("/as/template_plus/user", (call) => {
    const sql = "SELECT * FROM templateMarks WHERE userGuid = ? AND kbGuid = ?";
    return db.all(sql, sessions.user(call).userGuid, call.query("kbGuid"));
  });

  router.put("/as/template_plus/user", async (call) => {
    templates.mark(sessions.user(call), await call.json(mark.extend({ isStar: flagField })));
  });

  router.post("/as/template_plus/user", async (call) => {
    templates.mark(sessions.user(call), await call.json(mark.extend({ lastUsed: z.number() })));
  });
}

function record(template: Template): object {
  const { templateGuid, created, version } = template;
  return { ...template, docGuid: templateGuid, category: "", pos: created, abstractImage: version };
}

function builtInRecord({ templateGuid, docGuid, title, category, lang }: BuiltInTemplate, pos: number): object {
  return {
    templateGuid,
    kbGuid: BUILT_IN_KB_GUID,
    docGuid,
    title,
    category,
    lang,
    pos,
    // Clients list higher versions first, so the user's own templates come before these.
    version: 0,
    created: 0,
    abstractImage: 1,
  };
}
