import { z } from "zod";
import type { User } from "../accounts/Users.ts";
import { ApiError } from "../http/ApiError.ts";
import type { Services } from "../Services.ts";
import type { Permission } from "../sharing/NoteMembers.ts";

/** Clients keep a token for a day, and may get it from their cache at the end of that day. */
const LIFE_MS = 2 * 86_400_000;

const claims = z.object({
  userGuid: z.string(),
  kbGuid: z.string(),
  docGuid: z.string(),
  permission: z.enum(["r", "w"]),
  epoch: z.number(),
  /** Empty for a visitor who gave a password for this note alone. */
  sessionId: z.string(),
  expires: z.number(),
});

export interface NoteGrant {
  userGuid: string;
  /** The user's id at the editing service, which is the guid: unlike the sign-in id it never changes. */
  userId: string;
  displayName: string;
  permission: Permission;
  sessionId: string;
}

/** Tokens that admit one user to one note at the editing service. */
export class NoteTokens {
  constructor(private readonly services: Pick<Services, "signer" | "users" | "access" | "sessions">) {}

  /** @param sessionId The sign-in with which the token ends. */
  issue(user: User, kbGuid: string, docGuid: string, sessionId = ""): { token: string; permission: Permission } {
    const { access, signer } = this.services;
    const permission = access.permission(user, kbGuid, docGuid);
    if (!permission) {
      access.readAlsoInTrash(user, kbGuid, docGuid); // Throws the reason.
      throw ApiError.noRight("open this note");
    }
    const { userGuid, noteTokenEpoch: epoch } = user;
    const expires = Date.now() + LIFE_MS;
    const claim = { userGuid, kbGuid, docGuid, permission, epoch, sessionId, expires };
    return { token: signer.sign("note", claim), permission };
  }

  /** A token gives no more than it was made for, and no more than its user may do now. */
  verify(token: string, kbGuid: string, docGuid: string): NoteGrant | undefined {
    const { signer, users, access, sessions } = this.services;
    const { data: claim } = claims.safeParse(signer.verify("note", token));
    if (!claim || claim.kbGuid !== kbGuid || claim.docGuid !== docGuid || claim.expires < Date.now()) return undefined;
    const user = users.get(claim.userGuid);
    if (!user || user.noteTokenEpoch !== claim.epoch) return undefined;
    if (claim.sessionId && !sessions.isOpen(claim.sessionId)) return undefined;
    const present = access.permission(user, kbGuid, docGuid);
    if (!present) return undefined;
    const { userGuid, displayName } = user;
    const permission = present === "w" ? claim.permission : "r";
    return { userGuid, userId: userGuid, displayName, permission, sessionId: claim.sessionId };
  }
}
