import { z } from "zod";

const PAGE_ROWS = 10;

/** A member of a team or of a group, with their role in that. */
export interface MemberRow {
  userGuid: string;
  userId: string;
  alias: string;
  role: number;
}

const member = z.object({ userGuid: z.string(), userId: z.string() });
const teamMembers = z.array(member.extend({ alias: z.string().nullish(), userGroup: z.coerce.number() }));
const groupMembers = z.array(member.extend({ userName: z.string().nullish(), userRole: z.coerce.number() }));

function sorted(rows: MemberRow[]): MemberRow[] {
  return rows.sort((a, b) => a.role - b.role || a.alias.localeCompare(b.alias));
}

/** The strongest role first, then by name. */
export function toTeamRows(answer: unknown): MemberRow[] {
  const rows = teamMembers.parse(answer);
  return sorted(rows.map(({ alias, userGroup, ...ids }) => ({ ...ids, alias: alias ?? "", role: userGroup })));
}

/** In the same order, under the names that they have in the team. */
export function toGroupRows(answer: unknown, team: readonly MemberRow[]): MemberRow[] {
  const aliases = new Map(team.map(({ userGuid, alias }) => [userGuid, alias]));
  return sorted(
    groupMembers.parse(answer).map(({ userName, userRole, ...ids }) => {
      return { ...ids, alias: aliases.get(ids.userGuid) || userName || "", role: userRole };
    }),
  );
}

export function searchRows(rows: readonly MemberRow[], query: string): readonly MemberRow[] {
  const wanted = query.toLowerCase();
  return rows.filter(({ alias, userId }) => [alias, userId].some((name) => name.toLowerCase().includes(wanted)));
}

/** Pages count from 1. One that no longer exists gives the last. */
export function pageOf<Row>(rows: readonly Row[], wanted: number): { page: number; pageCount: number; rows: Row[] } {
  const pageCount = Math.ceil(rows.length / PAGE_ROWS);
  const page = Math.max(1, Math.min(wanted, pageCount));
  return { page, pageCount, rows: rows.slice((page - 1) * PAGE_ROWS, page * PAGE_ROWS) };
}
