import { z } from "zod";
import { entity } from "../core/BaseEntity.ts";
import { field } from "../core/field.ts";

/** A named value of a note that synchronises apart from the note's record, such as the pin. */
export class DocParamEntity extends entity("DocParamEntity", {
  kbGuid: z.string(),
  docGuid: z.string(),
  name: z.string(),
  value: z.string(),
  /** 0 for a value saved here. */
  version: z.number(),
  status: field.or<"normal" | "localDataModified">(z.enum(["normal", "localDataModified"]), "normal"),
}) {}
