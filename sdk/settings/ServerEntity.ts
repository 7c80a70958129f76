import { z } from "zod";
import { entity } from "../core/BaseEntity.ts";

/** A storage server that can hold the personal knowledge base. */
export class ServerEntity extends entity("ServerEntity", {
  displayName: z.string(),
  guid: z.string(),
  name: z.string(),
  note: z.string(),
  state: z.number(),
  type: z.number(),
}) {}
