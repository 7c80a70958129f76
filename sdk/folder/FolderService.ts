import { constants } from "../core/constants.ts";
import { Extern, OrvSdkError } from "../core/OrvSdkError.ts";
import { DOC_REMOVAL_TABLES, DocRemover } from "../doc/DocRemover.ts";
import { DocRepository } from "../doc/DocRepository.ts";
import { SharedListService } from "../kb/SharedListService.ts";
import { FolderEntity } from "./FolderEntity.ts";
import { type FolderPositions, isFolderLocation, withParents } from "./folderList.ts";
import { FolderRepository } from "./FolderRepository.ts";
import type { FolderList, FolderVersions } from "./FolderServer.ts";

const ROOT = constants.rootFolderLocation;
/** A name with "/" or "*" in it, or none, would break the list that all devices read. */
const FOLDER_NAME = /^[^/*]+$/;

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
export class FolderService extends SharedListService<number, FolderVersions> {
  protected readonly table = "folders";
  protected readonly cursors = ["folderVersion", "folderPositionVersion"] as const;
  private readonly folders = this.container.get(FolderRepository);
  private readonly docs = this.container.get(DocRepository);
  private readonly server = this.container.get("folder.server");

  getFolders(kbGuid: string, remote = false): Promise<FolderEntity[]> {
    return remote ? this.getRemoteFolders(kbGuid) : this.getLocalFolders(kbGuid);
  }

  getLocalFolders(kbGuid: string): Promise<FolderEntity[]> {
    return this.folders.query(kbGuid);
  }

  /** Downloads the list, merges it with what was changed here, and gives the stored one. */
  async getRemoteFolders(kbGuid: string): Promise<FolderEntity[]> {
    await this.receive(kbGuid);
    return this.getLocalFolders(kbGuid);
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

  uploadFolders(kbGuid: string): Promise<void> {
    return this.send(kbGuid);
  }

  createFolder(kbGuid: string, name: string, position: number, parent?: FolderEntity): Promise<FolderEntity> {
    return this.changeList(kbGuid, async () => {
      const folder = FolderEntity.create(kbGuid, parent?.location ?? ROOT, name, position);
      await this.checkFree(folder);
      await this.folders.putDirect(folder);
      return folder;
    });
  }

  /** Creates every missing folder along the path, and gives these. */
  createFolderP(kbGuid: string, path: string): Promise<FolderEntity[]> {
    return this.changeList(kbGuid, async () => {
      const created: FolderEntity[] = [];
      let parentLocation: string = ROOT;
      for (const name of path.split("/").filter(Boolean)) {
        const folder = FolderEntity.create(kbGuid, parentLocation, name, Date.now());
        if (!(await this.folders.get(kbGuid, folder.location))) created.push(folder);
        parentLocation = folder.location;
      }
      await this.folders.putDirect(created);
      return created;
    });
  }

  /** Deletes the folder with its subfolders and their notes, or nothing when one note may not be deleted. */
  deleteFolder({ kbGuid, location }: Pick<FolderEntity, "kbGuid" | "location">): Promise<void> {
    const { dataRepository } = this.container.get("data.service");
    return dataRepository.change([...DOC_REMOVAL_TABLES, "folders", "kbVersions"], async (drop) => {
      checkNotSystem(await this.ensureFolder(kbGuid, location));
      await this.markChanged(kbGuid);
      await this.container
        .get(DocRemover)
        .deleteDocs(await this.docs.queryFolderTree(kbGuid, location), drop, location);
      await this.folders.deleteTree(kbGuid, location);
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
   * @param hasAllNotes False when the list may be newer than the notes, as after a sync that was cut off.
   * @returns The categories for which folders were created.
   */
  async recount(kbGuid: string, hasAllNotes: boolean): Promise<string[]> {
    // Before the first sync every folder is missing.
    const mayRepair = Boolean(this.kb.lastSync);
    // Outside the transaction, which would keep every page from reading notes for as long as the count takes.
    const counts = await this.docs.countByCategory(kbGuid);
    const folders = await this.folders.transaction(async () => {
      const folders = await this.folders.query(kbGuid);
      const changed = folders.filter((folder) => folder.noteCount !== (counts.get(folder.location) ?? 0));
      for (const folder of changed) {
        const noteCount = counts.get(folder.location) ?? 0;
        if (noteCount > folder.noteCount) folder.madeFor = undefined;
        folder.noteCount = noteCount;
      }
      await this.folders.putDirect(changed);
      return folders;
    });
    const emptied = folders.filter((folder) => folder.madeFor && folder.noteCount === 0);
    if (emptied.length > 0) await this.removeEmptied(kbGuid, emptied);
    const known = new Set(folders.map((folder) => folder.location));
    const missing = [...counts.keys()].filter((category) => !known.has(category) && isFolderLocation(category));
    return mayRepair && missing.length > 0 ? this.repair(kbGuid, missing, hasAllNotes) : [];
  }

  /** Looks again, because a folder that was renamed or deleted since the count must not come back. */
  private repair(kbGuid: string, categories: string[], hasAllNotes: boolean): Promise<string[]> {
    const action = async () => {
      const repaired: string[] = [];
      for (const category of categories) {
        const notes = await this.docs.query({ kbGuid, category });
        if (!notes.some((note) => hasAllNotes || note.localModified)) continue;
        const docGuids = notes.map(({ docGuid }) => docGuid);
        const created = await this.createFolderP(kbGuid, category);
        for (const folder of created) folder.madeFor = { docGuids, at: folder.position };
        await this.folders.putDirect(created);
        await this.folders.update(kbGuid, category, { noteCount: notes.length });
        repaired.push(category);
      }
      return repaired;
    };
    return this.transaction(action, "docs");
  }

  /** Another device had renamed the folder, and was slower to send the notes than the list. */
  private removeEmptied(kbGuid: string, emptied: FolderEntity[]): Promise<void> {
    const action = async () => {
      for (const { location } of emptied) {
        if ((await this.docs.queryFolderTree(kbGuid, location)).length > 0) continue;
        const tree = await this.folders.queryTree(kbGuid, location);
        if ((await Promise.all(tree.map((folder) => this.isUntouched(folder)))).every(Boolean)) {
          await this.markChanged(kbGuid);
          await this.folders.deleteTree(kbGuid, location);
        } else await this.folders.update(kbGuid, location, { madeFor: undefined });
      }
    };
    return this.transaction(action, "docs");
  }

  /** Whether its notes had left before a count made it, and it stands where that has put it. */
  private async isUntouched({ kbGuid, position, madeFor }: FolderEntity): Promise<boolean> {
    if (madeFor?.at !== position) return false;
    const notes = await this.docs.getMany(madeFor.docGuids.map((docGuid) => [kbGuid, docGuid]));
    return notes.every((note) => note && note.infoModified < madeFor.at);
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
      doc.setInfo(this.kb, { category: moved(doc.category) });
      doc.infoChanged();
    }
    await this.docs.putDirect(docs);
  }

  private async checkFree({ kbGuid, name, location }: FolderEntity): Promise<void> {
    OrvSdkError.checkParam(FOLDER_NAME.test(name), `invalid folder name: ${name}`);
    if (await this.folders.get(kbGuid, location)) throw OrvSdkError.forbid("already exits", Extern.Exists);
  }

  protected async readContent(kbGuid: string): Promise<FolderPositions> {
    return new Map((await this.folders.query(kbGuid)).map(({ location, position }) => [location, position]));
  }

  protected writeContent(kbGuid: string, content: FolderPositions): Promise<void> {
    const folders = Array.from(content, ([location, position]) => FolderEntity.at(kbGuid, location, position));
    return this.folders.reset(kbGuid, folders);
  }

  protected download(kbGuid: string): Promise<FolderList> {
    return this.server.getFolders(kbGuid);
  }

  protected upload(kbGuid: string, list: FolderList): Promise<FolderVersions | undefined> {
    return this.server.uploadFolders(kbGuid, list);
  }

  protected override merge(base: FolderPositions, mine: FolderPositions, theirs: FolderPositions): FolderPositions {
    return withParents(super.merge(base, mine, theirs));
  }
}
