import { z } from "zod";
import { withoutExtraMarks } from "../../base/index.ts";
import type { User } from "../accounts/Users.ts";
import { ApiError } from "../http/ApiError.ts";
import type { Router } from "../http/Router.ts";
import { MESSAGE_TYPE } from "../messages/Messages.ts";
import type { Services } from "../Services.ts";
import type { Note } from "./Notes.ts";

const addition = z.object({
  body: z.string().trim().min(1).max(20_000).transform(withoutExtraMarks),
  parentSN: z.coerce.number().nullish(),
});

interface Comment {
  sn: number;
  parentSN: number | null;
  userGuid: string;
}

/** Comments on notes that are not co-edited; the others keep theirs in their document. */
export function mountComments({ db, access, kbs, users, messages }: Services, router: Router): void {
  function ensure(note: Note, sn: number): Comment {
    const comment = db.get<Comment>("SELECT * FROM comments WHERE noteId = ? AND sn = ?", note.id, sn);
    if (!comment) throw ApiError.missing("The comment");
    return comment;
  }

  /** Everybody concerned gets one message, of the most personal kind that applies. */
  function notify(author: User, note: Note, body: string, parent: Comment | undefined): void {
    const types = new Map<string, number>([[note.ownerGuid, MESSAGE_TYPE.comment]]);
    if (parent) types.set(parent.userGuid, MESSAGE_TYPE.commentReply);
    const text = body.replaceAll("&#64;", "@");
    for (const { userGuid, alias } of kbs.members(note.kbGuid)) {
      if (text.includes(`@${alias}`)) types.set(userGuid, MESSAGE_TYPE.mentionInComment);
    }
    types.delete(author.userGuid);
    for (const [userGuid, type] of types) {
      const receiver = users.ensure(userGuid);
      if (access.canRead(receiver, note)) messages.sendAbout(note, author, receiver, { type, body: text });
    }
  }

  router.get("/ks/note/comments/count/:kbGuid/:docGuid", (call) =>
    db.number("SELECT count(*) AS n FROM comments WHERE noteId = ?", access.open(call, "read").note.id),
  );

  router.get("/ks/note/comments/:kbGuid/:docGuid", (call) => {
    const { id, kbGuid, docGuid } = access.open(call, "read").note;
    const sql = `SELECT sn, parentSN, body, comments.created, userGuid, displayName AS userName
      FROM comments JOIN users USING (userGuid) WHERE noteId = ? ORDER BY sn`;
    return db.all<Comment>(sql, id).map((comment) => ({ ...comment, kbGuid, docGuid }));
  });

  router.post("/ks/comment/add/:kbGuid/:docGuid", async (call) => {
    const { body, parentSN } = await call.json(addition);
    const { user, note } = access.open(call, "read");
    const parent = parentSN ? ensure(note, parentSN) : undefined;
    db.transaction(() => {
      const { userGuid } = user;
      db.insert("comments", { noteId: note.id, parentSN: parent?.sn ?? null, userGuid, body, created: Date.now() });
      notify(user, note, body, parent);
    });
  });

  router.delete("/ks/comment/delete/:kbGuid/:docGuid", (call) => {
    const { user, note } = access.open(call, "read");
    const { sn, parentSN, userGuid } = ensure(note, call.queryNumber("sn", 0));
    if (userGuid !== user.userGuid) throw ApiError.noRight("delete somebody else's comment");
    db.transaction(() => {
      // Replies move up a level; without a parent no client could place them.
      db.run("UPDATE comments SET parentSN = ? WHERE noteId = ? AND parentSN = ?", parentSN, note.id, sn);
      db.run("DELETE FROM comments WHERE sn = ?", sn);
    });
  });
}
