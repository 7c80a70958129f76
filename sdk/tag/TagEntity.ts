import { z } from "zod";
import { entity } from "../core/BaseEntity.ts";
import { constants } from "../core/constants.ts";
import { field } from "../core/field.ts";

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
    /** Counted on this device. In a tree it includes the notes of the descendants. */
    noteCount: field.or(z.number(), 0),
  },
  { parentGuid: "parentTagGuid" },
) {
  /** Filled in a tree only. */
  declare children?: TagEntity[];
}

/** A tag as a page hands it back: its record or a copy of it, perhaps with its subtree. */
export type TagFields = Pick<TagEntity, "kbGuid" | "tagGuid" | "name" | "parentGuid" | "pos" | "version">;
