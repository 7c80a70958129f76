import { z } from "zod";
import { entity } from "../core/BaseEntity.ts";
import { field } from "../core/field.ts";
import type { DocEntity } from "../doc/DocEntity.ts";
import type { FolderEntity } from "../folder/FolderEntity.ts";
import type { KbEntity } from "../kb/KbEntity.ts";
import type { TagEntity } from "../tag/TagEntity.ts";
import { createFavoriteValue, FAVORITE_TYPES, parseFavoriteValue, type FavoriteType } from "./favoriteValue.ts";

export type FavoriteTarget = DocEntity | FolderEntity | TagEntity | KbEntity;

/** A shortcut to a note, a folder, a tag or a knowledge base. */
export class FavoriteEntity extends entity("FavoriteEntity", {
  /** The text that names the target, as it travels. */
  value: z.string(),
  /** The target's knowledge base. */
  kbGuid: field.optional(z.string()),
  type: z.enum(FAVORITE_TYPES),
  /** The target's guid; of a folder, its location. */
  guid: z.string(),
}) {
  /** The target itself, in what `FavoriteApi` gives. */
  declare obj?: FavoriteTarget;

  static fromParams(kbGuid: string, guid: string, type: FavoriteType): FavoriteEntity {
    return FavoriteEntity.fromPlain({ value: createFavoriteValue(kbGuid, guid, type), kbGuid, guid, type });
  }

  static fromValue(value: string, defaultKbGuid: string): FavoriteEntity {
    return FavoriteEntity.fromPlain(parseFavoriteValue(value, defaultKbGuid));
  }

  get isDocument(): boolean {
    return this.type === "doc";
  }

  get isFolder(): boolean {
    return this.type === "folder";
  }

  get isTag(): boolean {
    return this.type === "tag";
  }

  get isKb(): boolean {
    return this.type === "kb";
  }
}
