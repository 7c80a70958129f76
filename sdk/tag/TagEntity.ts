import { z } from "zod";
import { entity } from "../core/BaseEntity.ts";
import { constants } from "../core/constants.ts";
import { field } from "../core/field.ts";

/** What users change of a tag. Of each field the last change counts, whichever device made it. */
export const TAG_FIELDS = ["name", "parentGuid", "pos"] as const;

/** A tag. Notes name their tags by guid in their own `tags`. */
export class TagEntity extends entity(
  "TagEntity",
  {
    kbGuid: z.string(),
    tagGuid: z.string(),
    name: z.string(),
    parentGuid: field.or(z.string(), "").transform((guid): string => guid || constants.rootTagGuid),
    /** Sort key among siblings, smaller first. */
    pos: field.or(z.number(), 0),
    /** -1 until a version has been downloaded. */
    version: field.or(z.number(), 0).transform((version) => version || -1),
    status: field.or<"normal" | "localDataModified">(z.enum(["normal", "localDataModified"]), "normal"),
    /** Of an unsent tag: the fields that were changed here. A tag that is new to the server has no such list. */
    changedFields: field.optional(z.array(z.enum(TAG_FIELDS))),
    /** Counted on this device. In a tree it includes the notes of the descendants. */
    noteCount: field.or(z.number(), 0),
  },
  { parentGuid: "parentTagGuid" },
) {
  /** Filled in a tree only. */
  declare children?: TagEntity[];
}

/** What a page changes of a tag. It may also hand the whole record back, perhaps with its subtree. */
export type TagChanges = Pick<TagEntity, "kbGuid" | "tagGuid"> & Partial<Pick<TagEntity, (typeof TAG_FIELDS)[number]>>;
