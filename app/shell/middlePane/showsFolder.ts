import type { KbEntity } from "../../../sdk/index.ts";
import { categoryIdOf, type CategoryItem, ROOT_FOLDER, ROOT_TAG_ITEM_ID } from "../../store/categoryItem.ts";
import type { NotesOptions } from "../../store/noteList/noteArrays.ts";

/** Whether rows name their folder: not where the selected folder already says it for all of them. */
export function showsFolder(
  kbType: KbEntity["type"] | undefined,
  listType: NotesOptions["type"],
  category: CategoryItem | null,
): boolean {
  if (kbType === "person") {
    return listType === "searchResult" || (categoryIdOf(category, "folder") ?? ROOT_FOLDER) === ROOT_FOLDER;
  }
  if (category?.type === "favorite") return true;
  return kbType === "biz" && (categoryIdOf(category, "tag") ?? ROOT_TAG_ITEM_ID) === ROOT_TAG_ITEM_ID;
}
