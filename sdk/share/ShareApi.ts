import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import type { MemberEntity, MemberPermission } from "./MemberEntity.ts";
import type { ShareOptions } from "./OldShareServer.ts";
import type { ShareEntity } from "./ShareEntity.ts";

/** The members and public links of one knowledge base's notes, for pages. Nothing of it is stored locally. */
export class ShareApi extends BaseInjectClass {
  private readonly members = this.container.get("share.server");
  private readonly links = this.container.get("old.share.server");

  getMembers(docGuid: string): Promise<MemberEntity[]> {
    return this.members.getMembers(this.kbGuid, docGuid);
  }

  getMemberCount(docGuid: string): Promise<number> {
    return this.members.getMemberCount(this.kbGuid, docGuid);
  }

  createMembers(docGuid: string, permission: MemberPermission, members: string[], messageId?: number): Promise<void> {
    return this.members.postMembers(this.kbGuid, docGuid, permission, members, messageId);
  }

  updateMembers(docGuid: string, members: string[], permission: MemberPermission, messageId?: number): Promise<void> {
    return this.members.updateMembers(this.kbGuid, docGuid, permission, members, messageId);
  }

  rejectMembers(docGuid: string, members: string[], messageId?: number): Promise<void> {
    return this.members.rejectMember(this.kbGuid, docGuid, members, messageId);
  }

  deleteMembers(docGuid: string, members: string[]): Promise<void> {
    return this.members.deleteMembers(this.kbGuid, docGuid, members);
  }

  apply(docGuid: string, permission: MemberPermission): Promise<void> {
    return this.members.apply(this.kbGuid, docGuid, permission);
  }

  oldShareGet(docGuid: string): Promise<ShareEntity | undefined> {
    return this.links.getShare(this.kbGuid, docGuid);
  }

  oldShareCreateOrUpdate(docGuid: string, options?: ShareOptions): Promise<ShareEntity> {
    return this.links.createOrUpdateShare(this.kbGuid, docGuid, options);
  }

  oldShareDel(shareId: string): Promise<void> {
    return this.links.deleteShare(shareId);
  }
}
