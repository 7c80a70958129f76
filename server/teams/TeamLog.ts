import type { User } from "../accounts/Users.ts";
import type { Database } from "../store/Database.ts";

const LISTED_ENTRIES = 500;

export type TeamAction = "update" | "transfer" | "addUsers" | "updateUsers" | "deleteUsers";

interface Entry {
  operatorGuid: string;
  action: TeamAction;
  /** The members that it was done to. */
  userGuids: string[];
  created: number;
}

/** What the administrators of each team have done to it. */
export class TeamLog {
  constructor(private readonly db: Database) {}

  /** Makes the change and its entry together, or neither. `change` gives the members that it concerns. */
  record(bizGuid: string, operator: User, action: TeamAction, change: () => string[]): void {
    this.db.transaction(() => {
      const userGuids = JSON.stringify(change());
      this.db.insert("teamLog", { bizGuid, operatorGuid: operator.userGuid, action, userGuids, created: Date.now() });
    });
  }

  /** Newest first. */
  list(bizGuid: string): Entry[] {
    const sql =
      "SELECT operatorGuid, action, userGuids, created FROM teamLog WHERE bizGuid = ? ORDER BY id DESC LIMIT ?";
    return this.db
      .all<Omit<Entry, "userGuids"> & { userGuids: string }>(sql, bizGuid, LISTED_ENTRIES)
      .map((row) => ({ ...row, userGuids: JSON.parse(row.userGuids) as string[] }));
  }
}
