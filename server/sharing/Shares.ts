import { randomBytes } from "node:crypto";
import { z } from "zod";
import type { Note } from "../notes/Notes.ts";
import type { Database } from "../store/Database.ts";
import type { Signer } from "../store/Signer.ts";

export const shareOptions = z.object({
  password: z.string().max(255).nullish(),
  /** The sign-in ids of the only people who may read; empty for anybody who has the link. */
  friends: z.array(z.string()).nullish(),
  expireAt: z.union([z.number(), z.string()]).pipe(z.coerce.date()).nullish(),
  readCountLimit: z.number().int().nonnegative().nullish(),
});

export interface Share {
  shareId: string;
  noteId: number;
  password: string;
  friends: string[];
  expireAt: number | null;
  readCountLimit: number | null;
  readCount: number;
}

type Row = Omit<Share, "password" | "friends"> & { sealedPassword: string | null; friends: string };

/** Public links to notes, one per note at most. */
export class Shares {
  constructor(
    private readonly db: Database,
    private readonly signer: Signer,
  ) {}

  get(shareId: string): Share | undefined {
    return this.read(this.db.get("SELECT * FROM shares WHERE shareId = ?", shareId));
  }

  of(note: Note): Share | undefined {
    return this.read(this.db.get("SELECT * FROM shares WHERE noteId = ?", note.id));
  }

  /** An existing link keeps its address, and every option that is not named. Null clears an option. */
  save(note: Note, { password, friends, expireAt, readCountLimit }: z.output<typeof shareOptions>): void {
    const stored = this.of(note);
    const newPassword = password === undefined ? stored?.password : password;
    this.db.upsert("shares", {
      shareId: stored?.shareId ?? randomBytes(16).toString("hex"),
      noteId: note.id,
      // Sealed, not hashed: the owner's dialog shows the password again.
      sealedPassword: newPassword ? this.signer.seal(newPassword) : null,
      friends: JSON.stringify((friends === undefined ? stored?.friends : friends) ?? []),
      expireAt: (expireAt === undefined ? stored?.expireAt : expireAt?.getTime()) || null,
      readCountLimit: (readCountLimit === undefined ? stored?.readCountLimit : readCountLimit) || null,
    });
  }

  /** People are named by sign-in id, and must not pass their place to whoever takes an id that they gave up. */
  renameFriend(oldId: string, newId: string): void {
    const sql = `UPDATE shares SET friends = (
        SELECT json_group_array(iif(value = ?1 COLLATE NOCASE, ?2, value)) FROM json_each(friends)
      ) WHERE EXISTS (SELECT 1 FROM json_each(friends) WHERE value = ?1 COLLATE NOCASE)`;
    this.db.run(sql, oldId, newId);
  }

  countReading(share: Share): void {
    this.db.run("UPDATE shares SET readCount = readCount + 1 WHERE shareId = ?", share.shareId);
  }

  remove(share: Share): void {
    this.db.run("DELETE FROM shares WHERE shareId = ?", share.shareId);
  }

  private read(row: Row | undefined): Share | undefined {
    if (!row) return undefined;
    const { sealedPassword, friends, ...share } = row;
    const password = sealedPassword ? this.signer.unseal(sealedPassword) : "";
    return { ...share, password, friends: JSON.parse(friends) as string[] };
  }
}
