import { z } from "zod";
import type { User } from "../accounts/Users.ts";
import { ApiError } from "../http/ApiError.ts";
import type { Call } from "../http/Call.ts";
import { Reply } from "../http/Reply.ts";
import type { Router } from "../http/Router.ts";
import type { Services } from "../Services.ts";
import { groupVersions } from "./groupVersions.ts";
import { freshMark, isCoEdited } from "./noteFields.ts";
import type { Note } from "./Notes.ts";
import type { Revision, Writer } from "./Revisions.ts";

export function writerOf(call: Call, user: User): Writer {
  const [clientType, clientVersion] = [call.query("clientType"), call.query("clientVersion")];
  return { editorGuid: user.userGuid, clientType, clientVersion };
}

/** Earlier bodies of notes that are not co-edited. */
export function mountHistory({ access, notes, revisions, users }: Services, router: Router): void {
  /** Version 0 stands for the present body. */
  function revisionOf(note: Note, version: number): Revision {
    const revision = version ? revisions.get(note.id, version) : revisions.latest(note.id);
    if (!revision || isCoEdited(note.fields)) throw ApiError.missing("The version");
    return revision;
  }

  router.get("/ks/history/list/:kbGuid/:docGuid", (call) => {
    const { id, kbGuid, docGuid, fields } = access.open(call, "read").note;
    if (call.query("objType") === "attachment") throw ApiError.invalid("Only notes have a history");
    const object = { objGuid: docGuid, objType: "document" };
    const versions = revisions.list(id).map(({ version, editorGuid, clientType, clientVersion, packageHash }) => {
      const authors = [{ userId: editorGuid, displayName: users.get(editorGuid)?.displayName ?? "" }];
      return { ...object, version, editorGuid, clientType, clientVersion, authors, encryption: packageHash ? 1 : 0 };
    });
    const versionInfos = groupVersions(versions);
    return { ...object, kbGuid, docGuid, objTitle: fields.title, encryption: fields.protected, versionInfos };
  });

  router.get("/ks/history/view/:kbGuid/:docGuid", (call) => {
    const { html } = revisionOf(access.open(call, "read").note, call.queryNumber("version", 0));
    if (html === null) throw ApiError.invalid("An encrypted version can't be shown");
    return Reply.envelope({ noteData: { html } });
  });

  router.post("/ks/history/revert/:kbGuid/:docGuid", async (call) => {
    const { revertVersion } = await call.json(z.object({ revertVersion: z.coerce.number() }));
    const { user, note } = access.open(call, "edit");
    const revision = revisionOf(note, revertVersion);
    // An encrypted version would take all readable ones along, the present text included.
    if (Boolean(revision.packageHash) !== Boolean(note.fields.protected))
      throw ApiError.invalid("Encrypt or decrypt the note first");
    const dataMd5 = freshMark();
    const fields = { ...note.fields, type: revision.type, dataMd5, dataModified: Date.now() };
    notes.save(user, note.kbGuid, note.docGuid, fields, (id) =>
      revisions.add(id, dataMd5, writerOf(call, user), revision),
    );
  });
}
