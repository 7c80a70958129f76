import { constants } from "../core/constants.ts";
import type { Container } from "../core/Container.ts";
import { KbScopedApi } from "../core/KbScopedApi.ts";
import { metrics } from "../core/metrics.ts";
import { Extern, OrvSdkError } from "../core/OrvSdkError.ts";
import { buildTree } from "./buildTree.ts";
import type { FolderEntity } from "./FolderEntity.ts";
import type { FolderChanges, FolderUpdate } from "./FolderService.ts";

/** One rename or move is often followed by another. */
const SYNC_DELAY_AFTER_UPDATE_MS = 10_000;

/** The folders of one knowledge base, for pages. */
export class FolderApi extends KbScopedApi {
  private readonly folders = this.container.get("folder.service");
  /** Whether the one download that precedes the first sync has been tried. */
  private synced = false;

  constructor(container: Container) {
    super(container);
    metrics("folder.api", this, "getTreeFolders");
  }

  /** The folders below `parentLocation`, with `children` filled and counts that include the descendants. */
  async getTreeFolders(parentLocation?: string): Promise<FolderEntity[]> {
    const remote = this.neverSynced && !this.synced;
    this.synced ||= remote;
    const folders = await this.folders.getFolders(this.kbGuid, remote);
    const root = constants.rootFolderLocation;
    return buildTree(
      folders.filter((folder) => !folder.isDeletedFolder),
      parentLocation || root,
      {
        id: (folder) => folder.location,
        parentId: (folder) => folder.parentLocation || root,
        position: (folder) => folder.position,
      },
    );
  }

  syncKb(delay?: number): Promise<void> {
    return this.requestSync({ delay });
  }

  async createFolder(name: string, position: number, parent?: FolderEntity): Promise<FolderEntity> {
    this.checkSynced();
    const folder = await this.folders.createFolder(this.kbGuid, name, position, parent);
    await this.syncKb();
    return folder;
  }

  async deleteFolder(folder: FolderEntity): Promise<void> {
    this.checkSynced();
    await this.folders.deleteFolder(folder);
    await this.syncKb();
  }

  updateFolder(location: string, params: FolderChanges): Promise<void> {
    return this.updateFolders([{ location, params }]);
  }

  async updateFolders(updates: FolderUpdate[]): Promise<void> {
    this.checkSynced();
    await this.folders.updateFolders(this.kbGuid, updates);
    await this.syncKb(SYNC_DELAY_AFTER_UPDATE_MS);
  }

  async sortFolders(folders: Pick<FolderEntity, "kbGuid" | "location" | "position">[]): Promise<void> {
    this.checkSynced();
    await this.folders.sortFolders(folders);
    await this.syncKb();
  }

  /** Until the first sync has ended, a folder may lack notes that a change would have to take along. */
  private checkSynced(): void {
    if (this.neverSynced) throw OrvSdkError.forbid("syncing", Extern.Sync);
  }
}
