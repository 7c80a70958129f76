import { sortBy, uniqBy } from "es-toolkit";
import { z } from "zod";
import type { DocData } from "../../commons/index.ts";
import { contactOf, type User, userIdField } from "../accounts/Users.ts";
import { TOKEN_HEADER } from "../editing/Admission.ts";
import { ApiError } from "../http/ApiError.ts";
import type { Call } from "../http/Call.ts";
import type { Router } from "../http/Router.ts";
import { MESSAGE_TYPE } from "../messages/Messages.ts";
import { freshMark, nameOf } from "../notes/noteFields.ts";
import type { Note } from "../notes/Notes.ts";
import { pageTexts } from "../pages/pageTexts.ts";
import { blockBoxes, documentBlocks } from "../search/documentLines.ts";
import type { Services } from "../Services.ts";
import { callTo } from "./callTo.ts";
import { NOTE_PAGE } from "./notePageRoutes.ts";

const MEMBERS = "/ks/note/:kbGuid/:docGuid/members";

const permission = z.enum(["r", "w"]);
const rejection = z.object({ messageId: z.coerce.number().nullish() });
const grant = rejection.extend({ permission, members: z.array(userIdField).max(1000) });
const mention = z.object({
  messageType: z.literal([MESSAGE_TYPE.mention, MESSAGE_TYPE.mentionInComment]),
  receiverIds: z.array(z.string()).max(1000),
});

const report = z.object({
  mentions: z.array(z.object({ receiverId: z.string(), inComment: z.boolean() })).max(1000),
});

/** Whom a co-edited note's text or comments mention, and in or about which block, the latest last. */
function findMentions(document: DocData | undefined, inComments: boolean) {
  const comments = Object.values(document?.comments ?? {});
  const texts = inComments
    ? comments.map((comment) => ({ lines: documentBlocks(comment), blockId: comment.meta?.blockId }))
    : documentBlocks(document).map((line) => ({ lines: [line], blockId: line.id }));
  const mentions = texts.flatMap(({ lines, blockId }) =>
    lines
      .flatMap(blockBoxes)
      .filter(({ type }) => type === "mention")
      .map(({ mentionId, created }) => ({ blockId, mentionId, created: typeof created === "number" ? created : 0 })),
  );
  return sortBy(mentions, ["created"]);
}

/** The members of single notes, requests to become one, and mentions. */
export function mountNoteMembers(services: Services, router: Router): void {
  const { db, sessions, users, notes, documents, params, access, noteMembers, noteTokens, messages } = services;

  function tell(note: Note, sender: User, receiver: User, type: number, blockId?: unknown): void {
    callTo(services, note, sender, receiver, { type, body: nameOf(note.fields) }, blockId);
  }

  async function letIn(call: Call): Promise<void> {
    const body = await call.json(grant);
    const { user, note } = access.open(call, "manage");
    db.transaction(() => {
      for (const memberId of body.members) {
        const member = users.findById(memberId);
        const isNewcomer = member && member.userGuid !== user.userGuid && !noteMembers.permission(note, member);
        noteMembers.set(note, memberId, body.permission);
        if (isNewcomer) tell(note, user, member, MESSAGE_TYPE.mention);
      }
      if (body.messageId) messages.answerRequest(user, body.messageId, "member_apply_agree");
    });
  }

  function tellMentioned(user: User, note: Note, { messageType, receiverIds }: z.output<typeof mention>): void {
    const document = documents.read(note.kbGuid, note.docGuid) as DocData | undefined;
    const mentions = findMentions(document, messageType === MESSAGE_TYPE.mentionInComment);
    db.transaction(() => {
      // A member who was only invited has no account yet, and one who has may be named by id and by guid.
      const receivers = receiverIds.flatMap((receiverId) => users.find(receiverId) ?? []);
      for (const receiver of uniqBy(receivers, ({ userGuid }) => userGuid)) {
        if (!access.canRead(receiver, note)) continue;
        const names: unknown[] = [receiver.userId, receiver.userGuid];
        const latest = mentions.findLast(({ mentionId }) => names.includes(mentionId));
        tell(note, user, receiver, messageType, latest?.blockId);
      }
    });
  }

  router.get(MEMBERS, (call) => {
    const { note } = access.open(call, "read");
    const { kbGuid, docGuid } = note;
    return noteMembers.of(note).map((member) => ({ ...member, ...contactOf(member.memberId), kbGuid, docGuid }));
  });

  router.get(`${MEMBERS}/count`, (call) => noteMembers.of(access.open(call, "read").note).length);
  router.post(MEMBERS, letIn);
  router.post(`${MEMBERS}/update`, letIn);

  router.post(`${MEMBERS}/delete`, async (call) => {
    const memberIds = await call.json(z.array(z.string()));
    const { note } = access.open(call, "manage");
    db.transaction(() => memberIds.forEach((memberId) => noteMembers.remove(note, memberId)));
  });

  router.post(`${MEMBERS}/reject`, async (call) => {
    const { messageId } = await call.json(rejection);
    const { user } = access.open(call, "manage");
    if (messageId) messages.answerRequest(user, messageId, "member_apply_reject");
  });

  router.post(`${MEMBERS}/apply`, async (call) => {
    const user = sessions.user(call);
    const request = await call.json(z.object({ permission }));
    const note = notes.find(call.param("kbGuid"), call.param("docGuid"));
    if (!note || note.trashed || params.value(note, "DOCUMENT_ACCEPT_APPLICATION") !== "1") {
      throw ApiError.noRight("ask to join this note");
    }
    // We don't know the owner's language, and who asks mostly shares it.
    const { asksToEdit, asksToRead } = pageTexts(call.header("accept-language"));
    const body = `${user.displayName} (${user.userId}) ${request.permission === "w" ? asksToEdit : asksToRead}`;
    messages.sendAbout(note, user, users.ensure(note.ownerGuid), {
      type: MESSAGE_TYPE.joinRequest,
      body,
      note: request,
    });
  });

  router.post(`${MEMBERS}/messages`, async (call) => {
    const told = await call.json(mention);
    const { user, note } = access.open(call, "read");
    tellMentioned(user, note, told);
  });

  // The note's web page has no session, only a token for the note, and sends no record as the application does.
  router.post(`${NOTE_PAGE}/written`, async (call) => {
    const { mentions } = await call.json(report);
    const [kbGuid, docGuid] = [call.param("kbGuid"), call.param("docGuid")];
    const grant = noteTokens.verify(call.header(TOKEN_HEADER), kbGuid, docGuid);
    if (!grant) throw ApiError.noRight("edit this note");
    const user = users.ensure(grant.userGuid);
    const note = access.read(user, kbGuid, docGuid);
    // A token may be older than the present rights.
    if (!access.canEdit(user, note)) throw ApiError.noRight("edit this note");
    db.transaction(() => {
      notes.save(user, kbGuid, docGuid, { ...note.fields, dataModified: Date.now(), dataMd5: freshMark() });
      for (const inComment of [false, true]) {
        const receiverIds = mentions.flatMap((told) => (told.inComment === inComment ? told.receiverId : []));
        const messageType = MESSAGE_TYPE[inComment ? "mentionInComment" : "mention"];
        if (receiverIds.length > 0) tellMentioned(user, note, { messageType, receiverIds });
      }
    });
  });
}
