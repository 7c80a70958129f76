import type { FavoriteEntity } from "../../sdk/index.ts";

export const ROOT_FOLDER = "/";
/** The root item of the tag tree. Not the parent of top-level tags, which is `constants.rootTagGuid`. */
export const ROOT_TAG_ITEM_ID = "-";
export const ROOT_FAVORITE_ITEM_ID = "root-favorite-item";
export const MESSAGES_ITEM_ID = "MessagesRoot";
/** The setting that holds the item chosen last. */
export const SELECTED_CATEGORY_KEY = "selected.category";

/** An entry of the left pane, which stands for a list. */
export interface CategoryItem {
  type: "folder" | "tag" | "trash" | "favorite" | "message";
  /** A folder's location, a tag's guid or one of the ids above; empty for the trash. */
  id: string;
  /** Of a favorite folder or tag. */
  obj?: FavoriteEntity;
}

export function isSameCategory(a: CategoryItem | null, b: CategoryItem | null): boolean {
  return a?.type === b?.type && a?.id === b?.id;
}

/** The item's id, if it is of that type. */
export function categoryIdOf(item: CategoryItem | null, type: CategoryItem["type"]): string | undefined {
  return item?.type === type ? item.id : undefined;
}
