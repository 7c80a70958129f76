import { z } from "zod";
import { entity } from "../core/BaseEntity.ts";
import { field } from "../core/field.ts";

const cursor = field.or(z.number(), 0);

/** In the cursor of a list that travels whole: it was changed here, and that is still to be sent. */
export const LIST_CHANGED = -1;

/** Versions that a server has never given, both ends excluded. */
const range = z.object({ after: z.number(), before: z.number() });
export type VersionRange = z.output<typeof range>;

/** The cursors of one knowledge base: for each kind of object, the version up to which all changes are held. */
export class KbVersionEntity extends entity(
  "KbVersionEntity",
  {
    kbGuid: z.string(),
    docVersion: cursor,
    attVersion: cursor,
    tagVersion: cursor,
    paramVersion: cursor,
    deletedVersion: cursor,
    styleVersion: cursor,
    userVersion: cursor,
    folderVersion: cursor,
    folderPositionVersion: cursor,
    favoriteVersion: cursor,
    /** The server has been put back to an older state, and the next sync must see to what it lost of these versions. */
    lost: field.optional(range),
    /** That sync has begun: the server doesn't know what this device has under these versions. */
    unknown: field.optional(range),
    /** That has happened once, so the server may also lack files that are in the cache of this device. */
    mayLackFiles: field.optional(z.boolean()),
  },
  { folderVersion: "folders", folderPositionVersion: "folders_pos", favoriteVersion: "favorites" },
) {
  /** Of each list that travels whole and was changed here. */
  declare exchanged?: Partial<Record<SharedList, ExchangedList<unknown>>>;

  static initial(kbGuid: string): KbVersionEntity {
    return KbVersionEntity.fromPlain({ kbGuid });
  }
}

export function cursorValues(versions: KbVersionEntity): number[] {
  return Object.values(versions).filter((value): value is number => typeof value === "number");
}

/** What was last exchanged of a list. */
export interface ExchangedList<Value> {
  /** As the server had it. */
  received: ReadonlyMap<string, Value>;
  /** With the changes made here, as it may have been sent. */
  sent: ReadonlyMap<string, Value>;
}

/** The lists that travel whole, by their tables. */
export type SharedList = "folders" | "favorites";
export type Cursor = Extract<keyof KbVersionEntity, `${string}Version`>;
export type Cursors = Partial<Record<Cursor, number>>;
