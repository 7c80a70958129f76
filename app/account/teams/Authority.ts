import { type BizEntity, BizUserRole, GroupUserRole, type KbEntity } from "../../../sdk/index.ts";
import { isMessageId } from "../../texts/AppMessages.ts";
import type { Text } from "../../texts/intl.ts";

const { ADMIN, SUPER, EDITOR, AUTHOR, READER, NONE } = GroupUserRole;

/** The roles that the team screens offer, in menu order, and the one that newcomers get. */
export const Authority = {
  biz: { defaultCode: BizUserRole.GROUP_USER, codeList: [BizUserRole.ADMIN, BizUserRole.GROUP_USER] },
  group: { defaultCode: EDITOR, codeList: [ADMIN, SUPER, EDITOR, AUTHOR, READER] },
} as const;

export type RoleFamily = "team" | "group";

/** Empty for a role that has no name here. */
export function roleText(text: Text, family: RoleFamily, code: number | undefined, kind = "role"): string {
  const id = `${family}.${kind}.${code}`;
  return isMessageId(id) ? text(id) : "";
}

export function isTeamAdmin(biz: BizEntity | undefined): boolean {
  return !!biz && biz.userRole <= BizUserRole.ADMIN;
}

export function isGroupAdmin(kb: KbEntity | undefined): boolean {
  return (kb?.userGroup ?? NONE) <= ADMIN;
}

export function isGroupMember(kb: KbEntity): boolean {
  return (kb.userGroup ?? NONE) <= READER;
}
