import { randomUUID } from "node:crypto";
import type { Author, NoteKey } from "../editing/DocStorage.ts";
import type { EditingService } from "../editing/EditingService.ts";
import type { EditorRoutes } from "../editing/EditorRoutes.ts";
import type { Resources } from "../editing/Resources.ts";
import { ApiError } from "../http/ApiError.ts";
import type { Call } from "../http/Call.ts";
import type { Router } from "../http/Router.ts";
import { noteRecord } from "../notes/Notes.ts";
import type { Services } from "../Services.ts";
import { ROLE } from "../teams/KnowledgeBases.ts";
import { readWordApart } from "./readWordApart.ts";

const MAX_FILE_BYTES = 30_000_000;

/** Word files: as a new note, and as the new content of an open one. */
export function mountImportRoutes(
  services: Services,
  router: Router,
  routes: EditorRoutes,
  service: EditingService,
  resources: Resources,
): void {
  const { sessions, kbs, notes, files, db } = services;

  /** Reads the form's file. The note changes only when the returned `fill` is called. */
  const receive = async (call: Call) => {
    const { fields, file } = await call.form(MAX_FILE_BYTES);
    if (!file) throw ApiError.invalid("The form has no file");
    const title = fields.get("title") ?? file.name.replace(/\.docx?$/i, "");
    const { data, pictures } = await readWordApart({ bytes: file.bytes, title });
    const stored = await Promise.all(pictures.map(async ({ bytes }) => (await files.put(bytes)).hash));
    const fill = (note: NoteKey, author: Author) => {
      pictures.forEach(({ extension }, i) => resources.add(note, stored[i] ?? "", extension));
      service.replace(note, data, author);
    };
    return { title, fill };
  };

  router.post("/ks/import/:kbGuid", async (call) => {
    const user = sessions.user(call);
    const note = { kbGuid: call.param("kbGuid"), docGuid: randomUUID() };
    kbs.require(user, note.kbGuid, ROLE.author);
    const { title, fill } = await receive(call);
    return db.transaction(() => {
      fill(note, { userId: user.userGuid, displayName: user.displayName });
      return noteRecord(notes.createCoEdited(user, note.kbGuid, { title, docGuid: note.docGuid }));
    });
  });

  // What the note held before stays among its versions.
  routes.post("/import/docx", async ({ call, note, author }) => {
    (await receive(call)).fill(note, author);
    return {};
  });
}
