import { createHash } from "node:crypto";
import { omit } from "es-toolkit";
import { type CommentData, composeOps, type DocData, type DocOp } from "../../commons/index.ts";
import type { Database } from "../store/Database.ts";
import type { Author, NoteKey } from "./DocStorage.ts";

type Comments = Record<string, CommentData>;

const AUTHOR_FIELDS = ["userId", "displayName", "avatarUrl"] as const;

function commentsOf(doc: DocData | undefined): Comments {
  return doc?.comments ?? {};
}

function authorOf({ userId, displayName, avatarUrl }: CommentData) {
  return { userId, displayName, avatarUrl };
}

/** Of what its author has said, where and when. */
function digestOf(comment: CommentData): string {
  const said = omit(comment, [...AUTHOR_FIELDS, "modified", "meta"]);
  const sorted = JSON.stringify(said, (_, value: unknown) =>
    typeof value === "object" && value && !Array.isArray(value)
      ? Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1)))
      : value,
  );
  return createHash("sha256").update(sorted).digest("base64url");
}

/** Whether the edit reaches the comments, so that those of a note needn't be compared after each key. */
export function changesComments(op: DocOp): boolean {
  const isIn = (part: unknown) =>
    part === "comments" || (typeof part === "object" && part !== null && !Array.isArray(part));
  return Array.isArray(op) && (isIn(op[0]) || op.some((part) => Array.isArray(part) && isIn(part[0])));
}

/**
 * Who has said what. A comment that a note never held is its sender's, whatever the client says. One that comes back, as
 * from an earlier version or by somebody's undo, keeps the author it had.
 */
export class CommentAuthors {
  constructor(private readonly db: Database) {}

  /** What has to change in `after` so that each comment has its author. */
  correct(note: NoteKey, before: DocData | undefined, after: DocData, sender: Author, isNewNote: boolean): DocOp {
    const known = commentsOf(before);
    const wrong = Object.entries(commentsOf(after)).flatMap(([id, comment]): DocOp[] => {
      const old = known[id];
      if (old === comment) return [];
      const digest = digestOf(comment);
      const isSame = old && digestOf(old) === digest;
      const author = isSame ? authorOf(old) : (this.find(note, id, digest, isNewNote) ?? sender);
      const corrected = { ...comment, ...author };
      const isRight = AUTHOR_FIELDS.every((field) => comment[field] === corrected[field]);
      return isRight ? [] : [["comments", id, { r: true, i: corrected as never }]];
    });
    return composeOps(wrong);
  }

  /** Those of `doc` that `other` doesn't hold as they are. */
  remember({ kbGuid, docGuid }: NoteKey, doc: DocData | undefined, other?: DocData): void {
    const known = commentsOf(other);
    if (known === doc?.comments) return;
    for (const [id, comment] of Object.entries(commentsOf(doc))) {
      if (known[id] === comment) continue;
      const row = { kbGuid, docGuid, id, digest: digestOf(comment), author: JSON.stringify(authorOf(comment)) };
      this.db.insert("editorComments", row, "ON CONFLICT DO NOTHING");
    }
  }

  remove({ kbGuid, docGuid }: NoteKey): void {
    this.db.run("DELETE FROM editorComments WHERE kbGuid = ? AND docGuid = ?", kbGuid, docGuid);
  }

  /** Text that its own note doesn't take becomes a new note, together with what others have said about it. */
  private find({ kbGuid, docGuid }: NoteKey, id: string, digest: string, isNewNote: boolean): Author | undefined {
    const sql = `SELECT author FROM editorComments
      WHERE id = ? AND digest = ? AND (? OR (kbGuid = ? AND docGuid = ?)) LIMIT 1`;
    const row = this.db.get<{ author: string }>(sql, id, digest, isNewNote ? 1 : 0, kbGuid, docGuid);
    return row && (JSON.parse(row.author) as Author);
  }
}
