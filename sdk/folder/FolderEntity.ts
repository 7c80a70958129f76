import { z } from "zod";
import { entity } from "../core/BaseEntity.ts";
import { field } from "../core/field.ts";

const DELETED_FOLDER = "/Deleted Items/";
const SYSTEM_FOLDERS = [
  "/My Notes/",
  "/My Drafts/",
  "/My Emails/",
  DELETED_FOLDER,
  "/Lite/",
  "/My Journals/",
  "/My Tasks/",
];

/** A folder. Its notes are those whose `category` is its location. */
export class FolderEntity extends entity("FolderEntity", {
  kbGuid: z.string(),
  name: z.string(),
  /** Always `parentLocation`, `name` and "/", as in "/A/B/". */
  location: z.string(),
  parentLocation: z.string(),
  /** Sort key among siblings, smaller first. */
  position: z.number(),
  /** Counted on this device. In a tree it includes the notes of the descendants. */
  noteCount: field.or(z.number(), 0),
  /** A count on this device has made it, for notes that had no folder. Of one that is seen to be used nothing is kept. */
  madeFor: field.optional(z.object({ docGuids: z.array(z.string()), at: z.number() })),
}) {
  /** Filled in a tree only. */
  declare children?: FolderEntity[];

  static create(kbGuid: string, parentLocation: string, name: string, position: number): FolderEntity {
    return FolderEntity.fromPlain({ kbGuid, name, parentLocation, location: `${parentLocation}${name}/`, position });
  }

  static at(kbGuid: string, location: string, position: number): FolderEntity {
    const nameStart = location.lastIndexOf("/", location.length - 2) + 1;
    return FolderEntity.create(kbGuid, location.slice(0, nameStart), location.slice(nameStart, -1), position);
  }

  /** Can't be deleted, moved or renamed. */
  get isSystemFolder(): boolean {
    return SYSTEM_FOLDERS.includes(this.location);
  }

  get isDeletedFolder(): boolean {
    return this.location === DELETED_FOLDER;
  }
}
