import { randomUUID } from "node:crypto";
import { z } from "zod";
import { removeComments, type DocData } from "../../commons/index.ts";
import type { User } from "../accounts/Users.ts";
import { ApiError } from "../http/ApiError.ts";
import { guidField, guidsField, textField, toLine } from "../http/fields.ts";
import type { Router } from "../http/Router.ts";
import { documentLines } from "../search/documentLines.ts";
import type { Services } from "../Services.ts";
import { ROLE } from "../teams/KnowledgeBases.ts";
import type { NoteKey } from "./DocStorage.ts";
import type { EditingService } from "./EditingService.ts";
import type { Resources } from "./Resources.ts";

const copyRequest = z.object({
  destKbGuid: guidField.optional(),
  sourceDocGuid: guidField,
  withComments: z.boolean().default(false),
  /** The title is whole: it goes into the document too, where no line is cut. */
  doc: z.object({ title: z.string().nullish(), category: textField, tags: guidsField, markers: textField }),
});

const templateRequest = z.object({
  templateGuid: guidField,
  doc: z.object({ docGuid: guidField }),
  /** In place of the template's. */
  title: z.string().nullish(),
});

/** The new note's title is in its document too. Links and people in the old one stay in it where the new one holds it. */
function withTitle(data: DocData, title: string): DocData {
  const { lines, startsWithTitle } = documentLines(data);
  const [first, ...rest] = data.blocks;
  if (!title || !first || !startsWithTitle) return data;
  const [line = ""] = lines;
  // The old title is a record's, which may hold less of a long line.
  const old = title.includes(line) ? line : toLine(line);
  const at = title.indexOf(old);
  const run = (insert: string) => (insert ? [{ insert }] : []);
  const text =
    at < 0 ? run(title) : [...run(title.slice(0, at)), ...(first.text ?? []), ...run(title.slice(at + old.length))];
  return { ...data, blocks: [{ ...first, text }, ...rest] };
}

/** The knowledge server's calls that write a note's document. */
export function mountCopyRoutes(
  services: Services,
  router: Router,
  service: EditingService,
  resources: Resources,
): void {
  const { sessions, kbs, access, notes, templates } = services;
  const fill = (user: User, target: NoteKey, source: NoteKey, data: DocData) => {
    resources.copy(source, target);
    service.replace(target, { ...data, meta: {} }, { userId: user.userGuid, displayName: user.displayName });
  };

  router.post("/ks/copy/:kbGuid", async (call) => {
    const user = sessions.user(call);
    const { destKbGuid = call.param("kbGuid"), sourceDocGuid, withComments, doc } = await call.json(copyRequest);
    const title = doc.title ?? "";
    const [kbGuid, docGuid] = [call.param("kbGuid"), sourceDocGuid];
    // A new note's document is here some seconds before its record.
    const isNew = !notes.find(kbGuid, docGuid) && access.permission(user, kbGuid, docGuid) === "w";
    if (!isNew) access.read(user, kbGuid, docGuid);
    kbs.require(user, destKbGuid, ROLE.author);
    const { data } = service.storage.read({ kbGuid, docGuid });
    if (!data) throw ApiError.missing("The note's document");
    const copy = { kbGuid: destKbGuid, docGuid: randomUUID() };
    services.db.transaction(() => {
      fill(user, copy, { kbGuid, docGuid }, withTitle(withComments ? data : removeComments(data), title));
      notes.createCoEdited(user, copy.kbGuid, { ...doc, title, docGuid: copy.docGuid });
    });
    return copy.docGuid;
  });

  // The note's record may not have reached us yet; the client uploads it afterwards, with its title.
  router.post("/ks/template/:kbGuid", async (call) => {
    const user = sessions.user(call);
    const { templateGuid, doc, title } = await call.json(templateRequest);
    const note = { kbGuid: call.param("kbGuid"), docGuid: doc.docGuid };
    if (access.permission(user, note.kbGuid, note.docGuid) !== "w") throw ApiError.noRight("edit this note");
    const { data, ...source } = templates.content(user, templateGuid);
    fill(user, note, source, withTitle(removeComments(data as DocData), title ?? ""));
    templates.mark(user, { ...source, templateGuid, lastUsed: Date.now() });
  });
}
