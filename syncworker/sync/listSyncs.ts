// The lists that travel whole. Going up they are merged with the server's, so that nothing is left to come down.
import { BaseInjectClass, type KbVersionEntity, LIST_CHANGED } from "../../sdk/index.ts";
import type { SyncRun } from "./SyncRun.ts";

/** One list a user, kept with the personal knowledge base. */
export class FavoriteSync extends BaseInjectClass {
  private readonly favorites = this.container.get("favorite.service");

  async sync(kbGuid: string, local: KbVersionEntity, server: KbVersionEntity, run: SyncRun): Promise<void> {
    if (local.favoriteVersion === LIST_CHANGED) await run.send(() => this.favorites.uploadFavorites(kbGuid));
    else if (server.favoriteVersion > local.favoriteVersion) await this.favorites.getFavorites(kbGuid, true);
  }
}

/** Only the personal knowledge base has folders. */
export class FolderSync extends BaseInjectClass {
  private readonly folders = this.container.get("folder.service");

  async sync(kbGuid: string, local: KbVersionEntity, server: KbVersionEntity, run: SyncRun): Promise<void> {
    if (!this.kb.personal) return;
    const held = [local.folderVersion, local.folderPositionVersion] as const;
    if (held.includes(LIST_CHANGED)) await run.send(() => this.folders.uploadFolders(kbGuid));
    else if (server.folderVersion > held[0] || server.folderPositionVersion > held[1])
      await this.folders.getFolders(kbGuid, true);
  }
}

/** The members of a team's knowledge base, which only ever come down. */
export class KbMemberSync extends BaseInjectClass {
  private readonly members = this.container.get("kb.member.service");
  private readonly versions = this.container.get("kb.version.service");

  async sync(kbGuid: string, local: KbVersionEntity, { userVersion }: KbVersionEntity): Promise<void> {
    const { bizGuid } = this.kb;
    if (!bizGuid || userVersion <= local.userVersion) return;
    await this.members.getKbMembers(bizGuid, kbGuid, true);
    await this.versions.updateKbVersion(kbGuid, { userVersion });
  }
}
