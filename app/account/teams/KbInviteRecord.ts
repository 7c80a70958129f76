import { z } from "zod";
import type { AccountEntity } from "../../../sdk/index.ts";

/** A group's invitation link, as the server describes it. */
export const kbInviteRecord = z.object({
  id: z.union([z.string(), z.number()]),
  code: z.string(),
  userRole: z.coerce.number(),
  needAdminPermit: z.coerce.boolean(),
  active: z.coerce.boolean(),
});

export type KbInviteRecord = z.output<typeof kbInviteRecord>;

/** At the user's own server: no other knows the code, and none may learn it. */
export function inviteLink({ serverUrl }: AccountEntity, { code }: KbInviteRecord): string {
  return `${serverUrl}/wapp/pages/applyJoinGroup?code=${code}`;
}
