import type { FolderEntity } from "../../../sdk/index.ts";
import { isMessageId } from "../../texts/AppMessages.ts";
import type { Text } from "../../texts/intl.ts";
import { getAppStore } from "../useAppStore.ts";

/** System folders are named in the page's language. */
export function getFolderDisplayName(text: Text, folder: FolderEntity): string {
  if (!folder.isSystemFolder) return folder.name;
  const id = `folder.${folder.name.replaceAll(/\s/g, "")}`;
  return isMessageId(id) ? text(id) : folder.name;
}

/** A folder's location as it is shown: only a top-level folder can be a system folder. */
export function getFolderNoteListDisplayName(text: Text, path: string): string {
  const pieces = path.split("/");
  const top = pieces[1] ? getAppStore().trees.getRootFolder(`/${pieces[1]}/`) : null;
  return top ? pieces.with(1, getFolderDisplayName(text, top)).join("/") : path;
}
