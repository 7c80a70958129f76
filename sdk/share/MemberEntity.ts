import { z } from "zod";
import { entity } from "../core/BaseEntity.ts";
import { field } from "../core/field.ts";

export type MemberPermission = "r" | "w";

/** Somebody who was invited to read or write one note. */
export class MemberEntity extends entity("MemberEntity", {
  kbGuid: z.string(),
  docGuid: z.string(),
  /** The e-mail address or mobile number that was invited. */
  memberId: z.string(),
  /** The user's guid, once there is an account with that id. */
  memberGuid: field.optional(z.string()),
  permission: z.enum(["r", "w"]),
  displayName: field.optional(z.string()),
  created: z.number(),
  modified: z.number(),
  email: field.optional(z.string()),
  mobile: field.optional(z.string()),
}) {
  /** The sound of `name`, for searching; filled when the list is read, since the dictionary loads on demand. */
  declare pinyin: string;

  get active(): boolean {
    return Boolean(this.memberGuid);
  }

  get name(): string {
    return this.displayName || this.memberId;
  }
}
