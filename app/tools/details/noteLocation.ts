import type { DocEntity, TagEntity } from "../../../sdk/index.ts";
import { ROOT_FOLDER, ROOT_TAG_ITEM_ID } from "../../store/categoryItem.ts";

/** A folder or a tag, as the left pane finds it. */
export interface LocationItem {
  type: "folder" | "tag";
  key: string;
  name: string;
  /** The keys of the levels above it, the root first. */
  path: string[];
}

type Tag = Pick<TagEntity, "tagGuid" | "name"> & { children?: Tag[] };

/** From the top level down to the folder of a personal note. */
export function folderItems({ category }: Pick<DocEntity, "category">): LocationItem[] {
  const path = [ROOT_FOLDER];
  return category
    .split("/")
    .filter(Boolean)
    .map((name) => {
      const item = { type: "folder" as const, key: `${path.at(-1)}${name}/`, name, path: [...path] };
      path.push(item.key);
      return item;
    });
}

/** Every tag of a tree, each before its children. */
export function tagItems(tags: readonly Tag[], path = [ROOT_TAG_ITEM_ID]): LocationItem[] {
  return tags.flatMap(({ tagGuid: key, name, children = [] }) => [
    { type: "tag" as const, key, name, path },
    ...tagItems(children, [...path, key]),
  ]);
}

/** From the top level down to the tag that places a group's note. */
export function tagChain(tags: readonly LocationItem[], tagGuid: string | undefined): LocationItem[] {
  const own = tags.find(({ key }) => key === tagGuid);
  return own ? [...tags.filter(({ key }) => own.path.includes(key)), own] : [];
}
