import type { DocEntity, FolderEntity, TagEntity } from "../../sdk/index.ts";

/** The `dragItemData` of the application's rows. */
export type DragData =
  | { type: "noteList"; note: DocEntity }
  | { type: "folderList"; folder: FolderEntity }
  | { type: "tagList"; tag: TagEntity };

/** The framework carries data untyped; every drag item of the application gives it one of these. */
export function asDragData(data: unknown): DragData | undefined {
  return data as DragData | undefined;
}

export function createNoteDragItemId(note: Pick<DocEntity, "docGuid">): string {
  return `note-list-item-${note.docGuid}`;
}

/** Only the location tells two folders apart. */
export function createFolderDragItemId(folder: Pick<FolderEntity, "location">): string {
  return `folder-${folder.location}`;
}

/** Empty for a personal tag, which can't be dragged. */
export function createTagDragItemId(tag: Pick<TagEntity, "tagGuid">, isPersonalKb: boolean): string {
  return isPersonalKb ? "" : tag.tagGuid;
}
