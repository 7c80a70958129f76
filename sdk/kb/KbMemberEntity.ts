import { z } from "zod";
import { entity } from "../core/BaseEntity.ts";

/** A member of a team's knowledge base: a row of "kbMembers", which also keeps what else the server said of them. */
export class KbMemberEntity extends entity("KbMemberEntity", {
  kbGuid: z.string(),
  userGuid: z.string(),
  userId: z.string(),
  alias: z.string(),
  /** The name's sound, for finding members with Latin letters. */
  pinyin: z.string(),
}) {}
