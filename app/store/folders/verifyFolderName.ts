import type { FolderEntity } from "../../../sdk/index.ts";
import { ROOT_FOLDER } from "../categoryItem.ts";
import type { Text } from "../../texts/intl.ts";
import { childFolders } from "./folderTree.ts";

const SPECIAL_CHARACTERS = /[\\/:*?"<>|@]/;

type Folders = readonly FolderEntity[];

export function hasFolderNamed(siblings: Folders, name: string): boolean {
  const wanted = name.toLocaleLowerCase();
  return siblings.some((sibling) => sibling.name.toLocaleLowerCase() === wanted);
}

function verifyName(name: string, siblings: Folders, text: Text): string {
  if (!name) return "";
  if (hasFolderNamed(siblings, name)) return text("folder.duplicationOfName");
  return SPECIAL_CHARACTERS.test(name) ? text("folder.specialCharactersOfName") : "";
}

/** Why the folder can't take this name, or "". It is its own sibling, so a change of letter case is refused. */
export function verifyBrotherFolderName(name: string, folder: FolderEntity, folders: Folders, text: Text): string {
  return verifyName(name, childFolders(folders, folder.parentLocation), text);
}

/** Why a new folder can't have this name, or "". */
export function verifyChildFolderName(
  name: string,
  parent: FolderEntity | undefined,
  folders: Folders,
  text: Text,
): string {
  return verifyName(name, childFolders(folders, parent?.location ?? ROOT_FOLDER), text);
}
