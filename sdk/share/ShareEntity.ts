import { z } from "zod";
import { entity } from "../core/BaseEntity.ts";
import { field } from "../core/field.ts";

/** The public link of a note. It is never stored or logged, because of its password. */
export class ShareEntity extends entity("ShareEntity", {
  shareId: field.optional(z.string()),
  shareUrl: field.optional(z.string()),
  /** Empty when the link has none. */
  password: field.or(z.string(), ""),
}) {}
