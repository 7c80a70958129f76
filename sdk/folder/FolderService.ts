import { isEqual } from "es-toolkit";
import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import { constants } from "../core/constants.ts";
import { OrvSdkError } from "../core/OrvSdkError.ts";
import type { TableName } from "../core/schema.ts";
import { DOC_REMOVAL_TABLES, DocRemover } from "../doc/DocRemover.ts";
import { DocRepository } from "../doc/DocRepository.ts";
import { LIST_CHANGED } from "../kb/KbVersionEntity.ts";
import { FolderEntity } from "./FolderEntity.ts";
import { writeFolderList } from "./folderList.ts";
import { FolderRepository } from "./FolderRepository.ts";
import type { FolderVersions } from "./FolderServer.ts";

const ROOT = constants.rootFolderLocation;
/** A name with "/" or "*" in it, or none, would break the list that all devices read. */
const FOLDER_NAME = /^[^/*]+$/;
const FOLDER_LOCATION = /^(\/[^/*]+)+\/$/;

export interface FolderChanges {
  name?: string;
  parentLocation?: string;
  position?: number;
  noteCount?: number;
}

export interface FolderUpdate {
  location: string;
  params: FolderChanges;
}

function checkNotSystem(folder: FolderEntity): void {
  if (folder.isSystemFolder) throw OrvSdkError.forbid("can operate default folder");
}

/** The folders of one knowledge base. Each change is one transaction that also marks the whole list for upload. */
export class FolderService extends BaseInjectClass {
  private readonly folders = this.container.get(FolderRepository);
  private readonly docs = this.container.get(DocRepository);
  private readonly server = this.container.get("folder.server");
  private readonly versions = this.container.get("kb.version.service");

  getFolders(kbGuid: string, remote = false): Promise<FolderEntity[]> {
    return remote ? this.getRemoteFolders(kbGuid) : this.getLocalFolders(kbGuid);
  }

  getLocalFolders(kbGuid: string): Promise<FolderEntity[]> {
    return this.folders.query(kbGuid);
  }

  /** The server's list replaces the stored one, unless that has changes which are still to be sent. */
  async getRemoteFolders(kbGuid: string): Promise<FolderEntity[]> {
    const list = await this.server.getFolders(kbGuid);
    return this.transaction(async () => {
      const { folderVersion, folderPositionVersion } = await this.versions.getLocalKbVersion(kbGuid);
      if (folderVersion !== LIST_CHANGED && folderPositionVersion !== LIST_CHANGED)
        await this.folders.reset(kbGuid, list);
      return this.folders.query(kbGuid);
    });
  }

  getChildFolders(kbGuid: string, parentLocation?: string): Promise<FolderEntity[]> {
    return this.folders.query(kbGuid, parentLocation || ROOT);
  }

  getFolder(kbGuid: string, location: string): Promise<FolderEntity | undefined> {
    return this.folders.get(kbGuid, location);
  }

  async ensureFolder(kbGuid: string, location: string): Promise<FolderEntity> {
    const folder = await this.folders.get(kbGuid, location);
    if (!folder) throw OrvSdkError.notFound("no folder");
    return folder;
  }

  /** Stores the answered versions as cursors, unless the list was changed again while it travelled. */
  async uploadFolders(kbGuid: string): Promise<FolderVersions> {
    const sent = await this.folders.query(kbGuid);
    const versions = await this.server.uploadFolders(kbGuid, sent);
    await this.transaction(async () => {
      const current = writeFolderList(await this.folders.query(kbGuid));
      if (isEqual(current, writeFolderList(sent))) await this.versions.updateKbVersion(kbGuid, versions);
    });
    return versions;
  }

  createFolder(kbGuid: string, name: string, position: number, parent?: FolderEntity): Promise<FolderEntity> {
    return this.changeList(kbGuid, async () => {
      const folder = FolderEntity.create(kbGuid, parent?.location ?? ROOT, name, position);
      await this.checkFree(folder);
      await this.folders.putDirect(folder);
      return folder;
    });
  }

  /** Creates every missing folder along the path. */
  createFolderP(kbGuid: string, path: string): Promise<void> {
    return this.changeList(kbGuid, async () => {
      let parentLocation: string = ROOT;
      for (const name of path.split("/").filter(Boolean)) {
        const folder = FolderEntity.create(kbGuid, parentLocation, name, Date.now());
        if (!(await this.folders.get(kbGuid, folder.location))) await this.folders.putDirect(folder);
        parentLocation = folder.location;
      }
    });
  }

  /** Deletes the folder with its subfolders and their notes, or nothing when one note may not be deleted. */
  deleteFolder({ kbGuid, location }: Pick<FolderEntity, "kbGuid" | "location">): Promise<void> {
    const { dataRepository } = this.container.get("data.service");
    return dataRepository.change([...DOC_REMOVAL_TABLES, "folders", "kbVersions"], async (drop) => {
      checkNotSystem(await this.ensureFolder(kbGuid, location));
      await this.container.get(DocRemover).deleteDocs(await this.docs.queryFolderTree(kbGuid, location), drop);
      await this.folders.deleteTree(kbGuid, location);
      await this.markChanged(kbGuid);
    });
  }

  /** A new name or parent moves the whole subtree and its notes. */
  updateFolder(kbGuid: string, location: string, params: FolderChanges): Promise<void> {
    return this.updateFolders(kbGuid, [{ location, params }]);
  }

  updateFolders(kbGuid: string, updates: FolderUpdate[]): Promise<void> {
    const apply = async () => {
      for (const { location, params } of updates)
        await this.applyUpdate(await this.ensureFolder(kbGuid, location), params);
    };
    return this.changeList(kbGuid, apply, "docs");
  }

  /** Stores the positions of these folders. One that is gone meanwhile stays gone. */
  sortFolders(folders: Pick<FolderEntity, "kbGuid" | "location" | "position">[]): Promise<void> {
    return this.changeList(this.kbGuid, async () => {
      for (const { kbGuid, location, position } of folders) await this.folders.update(kbGuid, location, { position });
    });
  }

  /**
   * Counts the notes of every folder anew, and creates the folders that notes name but the list lacks.
   * @returns The categories for which folders were created.
   */
  async recount(kbGuid: string): Promise<string[]> {
    // Before the first sync every folder is missing, and uploading the few made here would replace the server's list.
    const mayRepair = Boolean(this.kb.lastSync);
    // Outside the transaction, which would keep every page from reading notes for as long as the count takes.
    const counts = await this.docs.countByCategory(kbGuid);
    const known = await this.folders.transaction(async () => {
      const folders = await this.folders.query(kbGuid);
      const changed = folders.filter((folder) => folder.noteCount !== (counts.get(folder.location) ?? 0));
      for (const folder of changed) folder.noteCount = counts.get(folder.location) ?? 0;
      await this.folders.putDirect(changed);
      return new Set(folders.map((folder) => folder.location));
    });
    const missing = [...counts.keys()].filter((category) => !known.has(category) && FOLDER_LOCATION.test(category));
    return mayRepair && missing.length > 0 ? this.repair(kbGuid, missing) : [];
  }

  /** Looks again, because a folder that was renamed or deleted since the count must not come back. */
  private repair(kbGuid: string, categories: string[]): Promise<string[]> {
    const action = async () => {
      const repaired: string[] = [];
      for (const category of categories) {
        const noteCount = (await this.docs.query({ kbGuid, category })).length;
        if (noteCount === 0) continue;
        await this.createFolderP(kbGuid, category);
        await this.folders.update(kbGuid, category, { noteCount });
        repaired.push(category);
      }
      return repaired;
    };
    return this.transaction(action, "docs");
  }

  private async applyUpdate(folder: FolderEntity, params: FolderChanges): Promise<void> {
    const { kbGuid, location: from } = folder;
    if (params.name !== undefined || params.parentLocation !== undefined) checkNotSystem(folder);
    const { name = folder.name, parentLocation = folder.parentLocation } = params;
    const isLocation = parentLocation.startsWith("/") && parentLocation.endsWith("/");
    OrvSdkError.checkParam(
      isLocation && !parentLocation.startsWith(from),
      `invalid parent location: ${parentLocation}`,
    );

    const updated = FolderEntity.create(kbGuid, parentLocation, name, params.position ?? folder.position);
    updated.noteCount = params.noteCount ?? folder.noteCount;
    if (updated.location !== from) {
      await this.checkFree(updated);
      await this.moveContents(kbGuid, from, updated.location);
    }
    await this.folders.putDirect(updated);
  }

  /** Moves all that lies below `from`, and removes the row of `from` itself. */
  private async moveContents(kbGuid: string, from: string, to: string): Promise<void> {
    const moved = (location: string) => to + location.slice(from.length);
    const descendants = (await this.folders.queryTree(kbGuid, from)).filter((folder) => folder.location !== from);
    for (const folder of descendants) {
      folder.location = moved(folder.location);
      folder.parentLocation = moved(folder.parentLocation);
    }
    await this.folders.deleteTree(kbGuid, from);
    await this.folders.putDirect(descendants);

    const docs = await this.docs.queryFolderTree(kbGuid, from);
    for (const doc of docs) {
      doc.category = moved(doc.category);
      doc.infoChanged();
    }
    await this.docs.putDirect(docs);
  }

  private async checkFree({ kbGuid, name, location }: FolderEntity): Promise<void> {
    OrvSdkError.checkParam(FOLDER_NAME.test(name), `invalid folder name: ${name}`);
    if (await this.folders.get(kbGuid, location)) throw OrvSdkError.forbid("already exits");
  }

  private markChanged(kbGuid: string): Promise<void> {
    return this.versions.updateKbVersion(kbGuid, { folderVersion: LIST_CHANGED });
  }

  private changeList<T>(kbGuid: string, change: () => Promise<T>, ...moreTables: TableName[]): Promise<T> {
    const action = async () => {
      await this.markChanged(kbGuid);
      return change();
    };
    return this.transaction(action, ...moreTables);
  }

  private transaction<T>(action: () => Promise<T>, ...moreTables: TableName[]): Promise<T> {
    return this.container
      .get("common.repository")
      .executeInTransaction("rw", action, "folders", "kbVersions", ...moreTables);
  }
}
