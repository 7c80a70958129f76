import { z } from "zod";
import { entity } from "../core/BaseEntity.ts";
import { field } from "../core/field.ts";

/** A team ("biz" on the wire): a row of "bizs". Times are ms since 1970. */
export class BizEntity extends entity("BizEntity", {
  bizGuid: z.string(),
  ownerGuid: z.string(),
  name: z.string(),
  status: z.number(),
  created: z.number(),
  modified: z.number(),
  isEncrypt: field.flag,
  note: field.optional(z.string()),
  tel: field.optional(z.string()),
  url: field.optional(z.string()),
  /** The user's `BizUserRole` in it. */
  userRole: z.number(),
}) {}
