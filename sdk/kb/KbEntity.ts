import { z } from "zod";
import { entity } from "../core/BaseEntity.ts";
import { field } from "../core/field.ts";
import { GroupUserRole, RoleState } from "../core/roles.ts";

export const KB_TYPE = {
  PERSON: "person",
  GROUP: "group",
  PUBLIC: "public",
  GROUP_DELETED: "group_deleted",
  BIZ: "biz",
  BIZ_DELETED: "biz_deleted",
} as const;

/** A knowledge base with the user's role in it: a row of "kbs". Times are ms since 1970. */
export class KbEntity extends entity("KbEntity", {
  kbGuid: z.string(),
  /** Absent when it belongs to no team. */
  bizGuid: field.optional(z.string()),
  bizName: field.optional(z.string()),
  name: field.optional(z.string()),
  note: field.optional(z.string()),
  /** One of `KB_TYPE`. */
  type: z.string(),
  kbServer: z.string(),
  serverGuid: z.string(),
  ownerGuid: z.string(),
  isKbOwner: field.optional(z.boolean()),
  myOrvEmail: z.string(),
  /** The user's `GroupUserRole`. */
  userGroup: field.optional(z.number()),
  /** The user's `RoleState`. */
  roleState: z.number(),
  isEncrypt: field.flag,
  offlineRead: z.number(),
  share: field.optional(z.number()),
  created: z.number(),
  modified: z.number(),
  /** The end of its last sync on this device; 0 before the first. */
  lastSync: field.or(z.number(), 0),
  /** Percent of the note bodies that are at hand offline, of those that the settings ask for. */
  dataProgress: field.or(z.number(), 100),
  noteCount: field.or(z.number(), 0),
}) {
  get personal(): boolean {
    return this.type === KB_TYPE.PERSON;
  }

  get isActive(): boolean {
    return this.personal || this.roleState === RoleState.ACTIVE;
  }

  /** Its administrators have forbidden to read the notes without the server. */
  get isOnlineOnly(): boolean {
    return !this.personal && Boolean(this.bizGuid) && this.offlineRead === 0;
  }

  get canCreate(): boolean {
    return hasRole(this, GroupUserRole.AUTHOR);
  }

  get canEdit(): boolean {
    return hasRole(this, GroupUserRole.EDITOR);
  }

  get isSuper(): boolean {
    return hasRole(this, GroupUserRole.SUPER);
  }
}

function hasRole(kb: KbEntity, weakest: GroupUserRole): boolean {
  return kb.personal || (kb.isActive && (kb.userGroup ?? GroupUserRole.NONE) <= weakest);
}
