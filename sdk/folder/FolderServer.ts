import { KeyValueServer } from "../kb/KeyValueServer.ts";
import type { FolderEntity } from "./FolderEntity.ts";
import { readFolderList, writeFolderList } from "./folderList.ts";

const FOLDERS_KEY = "folders";
const POSITIONS_KEY = "folders_pos";

export interface FolderVersions {
  folderVersion: number;
  folderPositionVersion: number;
}

/** The server knows no single folders, only the whole list. */
export class FolderServer extends KeyValueServer {
  protected readonly useDefaultKbServer = false;

  async uploadFolders(kbGuid: string, folders: FolderEntity[]): Promise<FolderVersions> {
    const list = writeFolderList(folders);
    return {
      folderVersion: await this.writeValue(kbGuid, FOLDERS_KEY, list.folders),
      folderPositionVersion: await this.writeValue(kbGuid, POSITIONS_KEY, list.positions),
    };
  }

  async getFolders(kbGuid: string): Promise<FolderEntity[]> {
    return readFolderList(kbGuid, {
      folders: await this.readValue(kbGuid, FOLDERS_KEY),
      positions: await this.readValue(kbGuid, POSITIONS_KEY),
    });
  }
}
