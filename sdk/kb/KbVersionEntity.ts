import { z } from "zod";
import { entity } from "../core/BaseEntity.ts";
import { field } from "../core/field.ts";

const cursor = field.or(z.number(), 0);

/** In the cursor of a list that travels whole: it was changed here, and that is still to be sent. */
export const LIST_CHANGED = -1;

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
  },
  { folderVersion: "folders", folderPositionVersion: "folders_pos", favoriteVersion: "favorites" },
) {
  /** Of each list that travels whole and was changed here: its content as the server last had it. */
  declare exchanged?: Partial<Record<SharedList, ReadonlyMap<string, unknown>>>;

  static initial(kbGuid: string): KbVersionEntity {
    return KbVersionEntity.fromPlain({ kbGuid });
  }
}

/** The lists that travel whole, by their tables. */
export type SharedList = "folders" | "favorites";
export type Cursor = Extract<keyof KbVersionEntity, `${string}Version`>;
export type Cursors = Partial<Record<Cursor, number>>;
