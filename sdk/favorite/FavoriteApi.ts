import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import { Action } from "../core/EventMessageEntity.ts";
import { Extern, OrvSdkError } from "../core/OrvSdkError.ts";
import { RendererMessageClient } from "../core/RendererMessageClient.ts";
import { SYNCING_KEY } from "../core/syncFlags.ts";
import type { KbEntity } from "../kb/KbEntity.ts";
import type { FavoriteEntity, FavoriteTarget } from "./FavoriteEntity.ts";
import type { FavoriteType } from "./favoriteValue.ts";

const SYNC_DELAY_MS = 3000;

/** The user's favorites, for pages, each with the object that it points to. */
export class FavoriteApi extends BaseInjectClass {
  private readonly favorites = this.container.get("favorite.service");
  private readonly messageClient = this.container.get(RendererMessageClient);

  /** The stored object, provided the user is still a member of its knowledge base. */
  async getObj(kbGuid: string, guid: string, type: FavoriteType): Promise<FavoriteTarget | undefined> {
    const kb = await this.findKb(kbGuid);
    if (!kb || type === "kb") return kb;
    const container = this.context.getKbContainer(this.account, kb);
    if (type === "doc") return container.get("doc.service").getLocalDoc(kbGuid, guid);
    if (type === "tag") return container.get("tag.service").getTag(kbGuid, guid);
    return container.get("folder.service").getFolder(kbGuid, guid);
  }

  /** A favorite whose target isn't here is left out, and deleted once it is certain that the target is gone. */
  async getFavorites(): Promise<FavoriteEntity[]> {
    const resolved: FavoriteEntity[] = [];
    for (const favorite of await this.readList()) {
      try {
        const { kbGuid = this.account.kbGuid, guid, type } = favorite;
        // The second look follows the check, because a sync that ended in between may have brought the target.
        const isGone = async () => (await this.isComplete(kbGuid)) && !(await this.getObj(kbGuid, guid, type));
        favorite.obj = await this.getObj(kbGuid, guid, type);
        if (favorite.obj) resolved.push(favorite);
        else if (await isGone()) await this.deleteFavorite(favorite);
      } catch (error) {
        this.container.get("common.logger").error(OrvSdkError.from(error).message, { class: "FavoriteApi" });
      }
    }
    return resolved;
  }

  /** The guids of the favorite notes. */
  async getFavoriteDocSet(): Promise<Set<string>> {
    const favorites = await this.readList();
    return new Set(favorites.filter((favorite) => favorite.isDocument).map((favorite) => favorite.guid));
  }

  /** @param guid The target's guid; of a folder, its location. */
  async createFavorite(kbGuid: string, guid: string, type: FavoriteType): Promise<FavoriteEntity> {
    this.checkSynced();
    const obj = await this.getObj(kbGuid, guid, type);
    if (!obj) throw OrvSdkError.notFound("no obj for favorite");
    const favorite = await this.favorites.createFavorite(kbGuid, guid, type);
    favorite.obj = obj;
    await this.requestSync();
    return favorite;
  }

  async deleteFavorite(favorite: Pick<FavoriteEntity, "value">): Promise<void> {
    this.checkSynced();
    await this.favorites.deleteFavorite(favorite.value);
    await this.requestSync();
  }

  private async readList(): Promise<FavoriteEntity[]> {
    return this.favorites.getFavorites(this.account.kbGuid, !this.account.lastAsSync);
  }

  private async findKb(kbGuid: string): Promise<KbEntity | undefined> {
    return (await this.container.get("kb.service").getKbs()).find((kb) => kb.kbGuid === kbGuid);
  }

  /**
   * Whether this device knows all that the favorites may name in a knowledge base. A sync brings the favorites before
   * the notes, and writes `lastAsSync` only some moments after them.
   */
  private async isComplete(kbGuid: string): Promise<boolean> {
    if (await this.context.getAccountSettings().getSettings(SYNCING_KEY)) return false;
    const lastAsSync = (await this.context.getAccountService().getAccount(this.userGuid))?.lastAsSync;
    if (!lastAsSync) return false;
    const kb = await this.findKb(kbGuid);
    return !kb || kb.lastSync >= lastAsSync;
  }

  /** Before the first sync the stored list isn't the whole one, and its targets may be missing. */
  private checkSynced(): void {
    if (!this.account.lastAsSync) throw OrvSdkError.forbid("syncing", Extern.Sync);
  }

  private requestSync(): Promise<void> {
    const data = { kbGuid: this.account.kbGuid, delay: SYNC_DELAY_MS };
    return this.messageClient.send2worker(Action.Worker.StartSync, this.userGuid, data);
  }
}
