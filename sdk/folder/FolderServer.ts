import { KeyValueServer } from "../kb/KeyValueServer.ts";
import type { ServerList } from "../kb/SharedListService.ts";
import { readFolderList, writeFolderList } from "./folderList.ts";

const FOLDERS_KEY = "folders";
const POSITIONS_KEY = "folders_pos";

export interface FolderVersions {
  folderVersion: number;
  folderPositionVersion: number;
}

export type FolderList = ServerList<number, FolderVersions>;

/** The server knows no single folders, only the whole list. */
export class FolderServer extends KeyValueServer {
  protected readonly useDefaultKbServer = false;

  /** @returns Nothing when another device has written a list since `versions`. */
  async uploadFolders(kbGuid: string, { content, versions }: FolderList): Promise<FolderVersions | undefined> {
    const { folders, positions } = writeFolderList(content);
    const { folderVersion, folderPositionVersion } = versions;
    const listed = await this.writeValue(kbGuid, FOLDERS_KEY, { value: folders, version: folderVersion });
    if (listed === undefined) return undefined;
    const placed = await this.writeValue(kbGuid, POSITIONS_KEY, { value: positions, version: folderPositionVersion });
    return placed === undefined ? undefined : { folderVersion: listed, folderPositionVersion: placed };
  }

  async getFolders(kbGuid: string): Promise<FolderList> {
    const folders = await this.readValue(kbGuid, FOLDERS_KEY);
    const positions = await this.readValue(kbGuid, POSITIONS_KEY);
    return {
      content: readFolderList({ folders: folders.value, positions: positions.value }),
      versions: { folderVersion: folders.version, folderPositionVersion: positions.version },
    };
  }
}
