import mime from "mime";
import { ApiError, CODE } from "../http/ApiError.ts";
import { type Call, validate } from "../http/Call.ts";
import { guidField, pageSize, versionPage } from "../http/fields.ts";
import { Reply } from "../http/Reply.ts";
import type { Router } from "../http/Router.ts";
import type { Services } from "../Services.ts";
import { attachmentRecord } from "./Attachments.ts";
import { isCoEdited } from "./noteFields.ts";
import { type Note, type NoteQuery, noteRecord } from "./Notes.ts";

const BYTES = "application/octet-stream";

/** Reading notes: lists, search, bodies, files, and the tokens for the editor. */
export function mountNotes(services: Services, router: Router): void {
  const { sessions, kbs, notes, texts, revisions, attachments, access, noteTokens, index, files } = services;
  const readableKb = (call: Call) => kbs.require(sessions.user(call), call.param("kbGuid")).kbGuid;

  function bodyOf(call: Call, note: Note): object {
    if (isCoEdited(note.fields)) return {};
    const revision = revisions.latest(note.id);
    if (!revision) throw new ApiError(CODE.damaged, "The note has no body");
    const lineage = revisions.lineage(note.id);
    if (revision.packageHash) {
      return {
        lineage,
        url: `${call.origin}/ks/object/download/${note.kbGuid}/${note.docGuid}?objType=document&objId=index.qmz`,
      };
    }
    return { lineage, html: revision.html, resources: revision.resources };
  }

  function listedAttachment(note: Note, attGuid: string) {
    const attachment = attachments.find(note.kbGuid, attGuid);
    if (attachment?.noteId !== note.id || attachment.trashed) throw ApiError.missing("The attachment");
    return attachment;
  }

  function objectHash(call: Call): string | null | undefined {
    const [objType, objId] = [call.query("objType"), call.query("objId")];
    if (objType === "resource") {
      // Who was writing in a note when it was deleted keeps the text in another one, which needs the pictures.
      const note = access.readAlsoInTrash(sessions.user(call), call.param("kbGuid"), call.param("docGuid"));
      return revisions.resources(note.id).get(objId)?.hash;
    }
    const { note } = access.open(call, "read");
    if (objType === "document") return revisions.latest(note.id)?.packageHash;
    if (objType === "attachment") return listedAttachment(note, objId).hash;
    throw ApiError.invalid("Unknown objType");
  }

  router.get("/ks/note/list/version/:kbGuid", (call) =>
    notes.byVersion(readableKb(call), versionPage(call)).map(noteRecord),
  );
  router.get("/ks/note/list/category/:kbGuid", (call) => notes.query(readableKb(call), queryOf(call)).map(noteRecord));
  router.get("/ks/note/list/tag/:kbGuid", (call) => notes.query(readableKb(call), queryOf(call)).map(noteRecord));

  router.get("/ks/note/search/:kbGuid", async (call) => {
    const kbGuid = readableKb(call);
    await texts.readStale(kbGuid);
    const hits = await index.search(kbGuid, call.query("ss"));
    return hits.map(({ noteId, highlight }) => ({ ...noteRecord(notes.byId(noteId)), highlight }));
  });

  router.get("/ks/note/download/:kbGuid/:docGuid", (call) => {
    const { note } = access.open(call, "read");
    return Reply.envelope({ info: noteRecord(note), ...(call.query("downloadData") === "1" && bodyOf(call, note)) });
  });

  router.download("/ks/object/download/:kbGuid/:docGuid", (call) => {
    const hash = objectHash(call);
    if (!hash) throw ApiError.missing("The object");
    // Clients take a JSON answer for an envelope, so a resource never goes out as one.
    const type = mime.getType(call.query("objId")) ?? BYTES;
    return Reply.file(files.path(hash), type.startsWith("image/") ? type : BYTES);
  });

  router.download("/ks/note/cover/image/:kbGuid/:docGuid", (call) => {
    const { coverHash } = access.readAlsoInTrash(sessions.user(call), call.param("kbGuid"), call.param("docGuid"));
    if (!coverHash) throw ApiError.missing("The cover");
    return Reply.file(files.path(coverHash), "image/png");
  });

  router.get("/ks/attachment/list/version/:kbGuid", (call) =>
    attachments.byVersion(readableKb(call), versionPage(call)).map(attachmentRecord),
  );

  router.get("/ks/note/attachments/:kbGuid/:docGuid", (call) =>
    attachments
      .of(access.open(call, "read").note)
      .filter((attachment) => !attachment.trashed)
      .map(attachmentRecord),
  );

  router.get("/ks/attachment/info/:kbGuid/:docGuid/:attGuid", (call) =>
    attachmentRecord(listedAttachment(access.open(call, "read").note, call.param("attGuid"))),
  );

  router.post("/ks/note/:kbGuid/:docGuid/tokens", (call) => {
    const { user, sessionId } = sessions.of(call);
    const docGuid = validate(call.param("docGuid"), guidField);
    const { token, permission } = noteTokens.issue(user, call.param("kbGuid"), docGuid, sessionId);
    return {
      userId: user.userGuid,
      editorPermission: permission,
      editorToken: token,
      displayName: user.displayName,
      avatarUrl: `${call.origin}/as/user/avatar/${user.userGuid}?version=${user.avatarVersion}`,
    };
  });
}

function queryOf(call: Call): NoteQuery {
  const orderBy = call.query("orderBy");
  return {
    category: call.query("category"),
    tagGuid: call.query("tag"),
    orderBy: orderBy === "title" || orderBy === "created" ? orderBy : "dataModified",
    ascending: call.query("ascending") === "asc",
    start: call.queryNumber("start", 0),
    count: pageSize(call),
  };
}
