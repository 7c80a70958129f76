import { createHash, randomBytes } from "node:crypto";
import { z } from "zod";
import type { Call } from "../http/Call.ts";
import type { NoteGrant } from "../notes/NoteTokens.ts";
import type { Services } from "../Services.ts";
import type { NoteKey } from "./DocStorage.ts";

export const TOKEN_HEADER = "x-brindle-token";
const COOKIE = "brindle-session";
const TOKEN_PURPOSE = "editor-resources";
/** No shorter than an editor token lives: an open editor authenticates again only when that has expired. */
const LIFE_MS = 2 * 86_400_000;

const readClaims = z.object({
  kbGuid: z.string(),
  docGuid: z.string(),
  userGuid: z.string(),
  epoch: z.number(),
  sessionId: z.string(),
  expires: z.number(),
});
type ReadClaims = z.output<typeof readClaims>;

export function noteOf(call: Call): NoteKey {
  return { kbGuid: call.param("kbGuid"), docGuid: call.param("docGuid") };
}

function digest(sessionId: string): string {
  return createHash("sha256").update(sessionId).digest("hex");
}

/**
 * Who may call the editing service over HTTP. Calls carry the editor token. Files may also be read with a resource
 * token or a session cookie, which allow nothing else: a picture's address cannot carry a header.
 */
export class Admission {
  constructor(
    private readonly services: Pick<Services, "db" | "signer" | "users" | "access" | "sessions" | "noteTokens">,
  ) {}

  grant(call: Call): NoteGrant | undefined {
    const { kbGuid, docGuid } = noteOf(call);
    return this.services.noteTokens.verify(call.header(TOKEN_HEADER), kbGuid, docGuid);
  }

  mayOpen(userGuid: string, { kbGuid, docGuid }: NoteKey): boolean {
    const user = this.services.users.get(userGuid);
    return user !== undefined && this.services.access.permission(user, kbGuid, docGuid) !== undefined;
  }

  mayReadFiles(call: Call): boolean {
    const { db, signer, noteTokens } = this.services;
    const note = noteOf(call);
    const token = call.query("token");
    const sql = "SELECT * FROM editorSessions WHERE digest = ?";
    return (
      this.holds(db.get(sql, digest(call.cookie(COOKIE))), note) ||
      this.holds(signer.verify(TOKEN_PURPOSE, token), note) ||
      (this.grant(call) ?? noteTokens.verify(token, note.kbGuid, note.docGuid)) !== undefined
    );
  }

  /** Begins a session in place of the one that the caller had. */
  signIn(call: Call, { userId: userGuid, sessionId: signIn }: NoteGrant): { resourceToken: string; cookie: string } {
    const { db, signer, users } = this.services;
    const epoch = users.get(userGuid)?.noteTokenEpoch ?? 0;
    const claims: ReadClaims = {
      ...noteOf(call),
      userGuid,
      epoch,
      sessionId: signIn,
      expires: Date.now() + LIFE_MS,
    };
    const sessionId = randomBytes(24).toString("base64url");
    db.transaction(() => {
      this.signOut(call);
      db.insert("editorSessions", { digest: digest(sessionId), ...claims });
    });
    return { resourceToken: signer.sign(TOKEN_PURPOSE, claims), cookie: cookie(call, sessionId, LIFE_MS) };
  }

  /** @returns the header value that removes the cookie. */
  signOut(call: Call): string {
    this.services.db.run("DELETE FROM editorSessions WHERE digest = ?", digest(call.cookie(COOKIE)));
    return cookie(call, "", 0);
  }

  dropExpired(): void {
    this.services.db.run("DELETE FROM editorSessions WHERE expires < ?", Date.now());
  }

  private holds(candidate: unknown, note: NoteKey): boolean {
    const { data: claims } = readClaims.safeParse(candidate);
    if (claims?.kbGuid !== note.kbGuid || claims.docGuid !== note.docGuid || claims.expires < Date.now()) return false;
    const { users, sessions } = this.services;
    return (
      users.get(claims.userGuid)?.noteTokenEpoch === claims.epoch &&
      (claims.sessionId === "" || sessions.isOpen(claims.sessionId)) &&
      this.mayOpen(claims.userGuid, note)
    );
  }
}

/** There is one per open note, so it is the first to go when the browser has too many; the sign-in cookie must stay. */
function cookie(call: Call, value: string, lifeMs: number): string {
  const { kbGuid, docGuid } = noteOf(call);
  const path = `/editor/${encodeURIComponent(kbGuid)}/${encodeURIComponent(docGuid)}`;
  const secure = call.origin.startsWith("https:") ? "; Secure" : "";
  return `${COOKIE}=${value}; Path=${path}; Max-Age=${lifeMs / 1000}; HttpOnly; SameSite=Lax; Priority=Low${secure}`;
}
