import { z } from "zod";
import { entity } from "../core/BaseEntity.ts";
import { field } from "../core/field.ts";

/** What one user has marked on a template. */
export class UserTemplateEntity extends entity("UserTemplateEntity", {
  templateGuid: z.string(),
  kbGuid: z.string(),
  userGuid: field.optional(z.string()),
  docGuid: field.optional(z.string()),
  isStar: field.or(z.number(), 0),
  /** 0 when never used. */
  lastUsed: field.or(z.number(), 0),
}) {}
