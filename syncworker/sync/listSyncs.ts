// The lists that travel whole. A page may change one at any moment of a sync, which sets its cursor to LIST_CHANGED:
// the services then keep the local list, and `advanceListCursors` keeps that mark for the next sync.
import { BaseInjectClass, type KbVersionEntity, LIST_CHANGED } from "../../sdk/index.ts";

/** One list a user, kept with the personal knowledge base. */
export class FavoriteSync extends BaseInjectClass {
  private readonly favorites = this.container.get("favorite.service");
  private readonly versions = this.container.get("kb.version.service");

  async sync(kbGuid: string, local: KbVersionEntity, { favoriteVersion }: KbVersionEntity): Promise<void> {
    const held =
      local.favoriteVersion === LIST_CHANGED ? await this.favorites.uploadFavorites(kbGuid) : local.favoriteVersion;
    if (favoriteVersion <= held) return;
    await this.favorites.getFavorites(kbGuid, true);
    await this.versions.advanceListCursors(kbGuid, { favoriteVersion });
  }
}

/** Only the personal knowledge base has folders. */
export class FolderSync extends BaseInjectClass {
  private readonly folders = this.container.get("folder.service");
  private readonly versions = this.container.get("kb.version.service");

  async sync(kbGuid: string, local: KbVersionEntity, server: KbVersionEntity): Promise<void> {
    if (!this.kb.personal) return;
    const changed = local.folderVersion === LIST_CHANGED || local.folderPositionVersion === LIST_CHANGED;
    const held = changed ? await this.folders.uploadFolders(kbGuid) : local;
    const { folderVersion, folderPositionVersion } = server;
    if (folderVersion <= held.folderVersion && folderPositionVersion <= held.folderPositionVersion) return;
    await this.folders.getFolders(kbGuid, true);
    await this.versions.advanceListCursors(kbGuid, { folderVersion, folderPositionVersion });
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
