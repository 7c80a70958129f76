import { ApiError } from "../http/ApiError.ts";
import type { Services } from "../Services.ts";
import { ROLE } from "../teams/KnowledgeBases.ts";
import type { User } from "./Users.ts";

/** The tables that hold nothing of anybody else, each with the column that names the user. */
const OWN_ROWS = {
  sessions: "userGuid",
  devices: "userGuid",
  messages: "receiverGuid",
  remindedPeople: "userGuid",
  joinRequests: "userGuid",
  templateMarks: "userGuid",
  certs: "ownerGuid",
};

/**
 * Deletes an account with all that is its alone. What the user wrote in other people's groups stays, so their row stays
 * too, without name, address or password.
 * @throws ApiError while other people depend on a team or a group of the user's.
 */
export function closeAccount({ db, teams, kbs, notes, keyValues, users, shares }: Services, user: User): void {
  const { userGuid } = user;
  db.transaction(() => {
    if (teams.ownedBy(user)) throw ApiError.invalid("Transfer or delete your team first");
    for (const team of teams.of(user)) teams.removeMember(team, userGuid);

    for (const { kbGuid, ownerGuid, name } of kbs.of(user)) {
      kbs.setRole(kbGuid, userGuid, ROLE.none);
      if (ownerGuid !== userGuid) continue;
      if (kbs.members(kbGuid).length > 0) throw ApiError.invalid(`Delete your group "${name}" first`);
      notes.removeDocumentsOf(kbGuid);
      kbs.remove(kbGuid);
    }

    for (const [table, column] of Object.entries(OWN_ROWS))
      db.run(`DELETE FROM ${table} WHERE ${column} = ?`, userGuid);
    db.run("DELETE FROM noteMembers WHERE memberId = ?", user.userId);
    shares.renameFriend(user.userId, userGuid);
    keyValues.clear(userGuid);
    users.endNoteTokens(user);
    db.run(
      `UPDATE users SET userId = '#' || userGuid, displayName = 'Deleted account', passwordHash = '', emailVerified = 0,
        verifiedMobile = NULL, unverifiedMobile = NULL, avatarHash = NULL, avatarType = NULL WHERE userGuid = ?`,
      userGuid,
    );
  });
}
