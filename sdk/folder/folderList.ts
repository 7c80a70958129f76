import { FolderEntity } from "./FolderEntity.ts";

/** The two key-value entries in which the server keeps the folders of a knowledge base. */
interface FolderList {
  /** The locations, joined by "*". */
  folders: string;
  /** JSON of the positions by location. */
  positions: string;
}

export function writeFolderList(folders: FolderEntity[]): FolderList {
  return {
    folders: folders.map((folder) => folder.location).join("*"),
    positions: JSON.stringify(Object.fromEntries(folders.map((folder) => [folder.location, folder.position]))),
  };
}

/** @throws OrvSdkError InvalidParams when an entry has no name. */
export function readFolderList(kbGuid: string, list: FolderList): FolderEntity[] {
  if (!list.folders) return [];
  const positions = JSON.parse(list.positions || "{}") as Record<string, unknown>;
  return list.folders.split("*").map((entry) => {
    const path = entry.replace(/^\/|\/$/g, "");
    const nameStart = path.lastIndexOf("/") + 1;
    const location = `/${path}/`;
    return FolderEntity.fromPlain({
      kbGuid,
      location,
      name: path.slice(nameStart) || undefined,
      parentLocation: `/${path.slice(0, nameStart)}`,
      position: positions[location] || 1,
    });
  });
}
