import { constants } from "../core/constants.ts";
import type { Container } from "../core/Container.ts";
import { KbScopedApi } from "../core/KbScopedApi.ts";
import { metrics } from "../core/metrics.ts";
import { Extern, OrvSdkError } from "../core/OrvSdkError.ts";
import { DELAY_SYNC_KEY, SYNCING_KEY } from "../core/syncFlags.ts";
import { buildTree } from "./buildTree.ts";
import type { FolderEntity } from "./FolderEntity.ts";
import type { FolderChanges, FolderUpdate } from "./FolderService.ts";

/** One rename or move is often followed by another, and a running sync would refuse that. */
const SYNC_DELAY_AFTER_UPDATE_MS = 10_000;

const refusedWhileSyncing = () => OrvSdkError.forbid("syncing", Extern.Sync);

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
    if (this.neverSynced) throw refusedWhileSyncing();
    const folder = await this.folders.createFolder(this.kbGuid, name, position, parent);
    await this.syncKb();
    return folder;
  }

  deleteFolder(folder: FolderEntity): Promise<void> {
    return this.syncConflict(async () => {
      await this.folders.deleteFolder(folder);
      await this.syncKb();
    });
  }

  updateFolder(location: string, params: FolderChanges): Promise<void> {
    return this.updateFolders([{ location, params }]);
  }

  updateFolders(updates: FolderUpdate[]): Promise<void> {
    return this.syncConflict(async () => {
      await this.folders.updateFolders(this.kbGuid, updates);
      await this.syncKb(SYNC_DELAY_AFTER_UPDATE_MS);
    });
  }

  sortFolders(folders: Pick<FolderEntity, "kbGuid" | "location" | "position">[]): Promise<void> {
    return this.syncConflict(async () => {
      await this.folders.sortFolders(folders);
      await this.syncKb();
    });
  }

  /**
   * Runs a change that must not overlap a sync, and has the worker put its syncs off meanwhile.
   * @throws OrvSdkError Forbidden while a sync runs, and before the first one.
   */
  async syncConflict(change: () => Promise<void>): Promise<void> {
    const flags = this.context.getAccountSettings();
    if (this.neverSynced || (await flags.getSettings(SYNCING_KEY))) throw refusedWhileSyncing();
    await flags.saveSettings(DELAY_SYNC_KEY, "true", "sdk", 0);
    try {
      await change();
    } finally {
      await flags.delSettings(DELAY_SYNC_KEY);
    }
  }
}
