import { z } from "zod";
import { entity } from "../core/BaseEntity.ts";
import { field } from "../core/field.ts";

export type DeletedType = "document" | "attachment" | "tag";

/** A deletion: here an entry of the log that waits for upload, from the server an entry of the trash. */
export class DeletedEntity extends entity("DeletedEntity", {
  kbGuid: z.string(),
  deletedGuid: z.string(),
  /** A `DeletedType`, or a kind of object that only other clients know. */
  type: z.string(),
  /** The note of a deleted attachment; only the server sets it. */
  docGuid: field.optional(z.string()),
  /** The deleted record as JSON. */
  content: z.string(),
  /** Time of the deletion. */
  created: z.number(),
  operatorGuid: z.string(),
  clientType: field.or(z.string(), "OrvellaDesktop"),
  ext: field.optional(z.string()),
  /** The folder with which it was deleted. What has left that meanwhile stays. */
  folder: field.optional(z.string()),
  /** How long the server keeps the object in the trash. */
  retainDays: field.optional(z.number()),
  status: field.or(z.string(), "localDataModified"),
  version: field.or(z.number(), 0),
}) {}
