import { endpoints } from "../core/endpoints.ts";
import { orvPinyin } from "../core/orvPinyin.ts";
import { ServerCalls } from "../core/ServerCalls.ts";
import { MemberEntity, type MemberPermission } from "./MemberEntity.ts";

/**
 * The members of single notes. `members` are e-mail addresses or mobile numbers; a `messageId` names the request to
 * join that the call answers.
 */
export class ShareServer extends ServerCalls {
  async getMembers(kbGuid: string, docGuid: string): Promise<MemberEntity[]> {
    const list = await this.http.request({ url: endpoints.ks.members, method: "GET", urlParams: { kbGuid, docGuid } });
    const members = MemberEntity.fromPlainList(list);
    for (const member of members) member.pinyin = await orvPinyin(member.name);
    return members;
  }

  getMemberCount(kbGuid: string, docGuid: string): Promise<number> {
    return this.http.request({ url: endpoints.ks.membersCount, method: "GET", urlParams: { kbGuid, docGuid } });
  }

  postMembers(
    kbGuid: string,
    docGuid: string,
    permission: MemberPermission,
    members: string[],
    messageId?: number,
  ): Promise<void> {
    return this.change(endpoints.ks.members, kbGuid, docGuid, { permission, members, messageId });
  }

  updateMembers(
    kbGuid: string,
    docGuid: string,
    permission: MemberPermission,
    members: string[],
    messageId?: number,
  ): Promise<void> {
    return this.change(endpoints.ks.membersUpdate, kbGuid, docGuid, { permission, members, messageId });
  }

  rejectMember(kbGuid: string, docGuid: string, members: string[], messageId?: number): Promise<void> {
    return this.change(endpoints.ks.membersReject, kbGuid, docGuid, { members, messageId });
  }

  deleteMembers(kbGuid: string, docGuid: string, members: string[]): Promise<void> {
    return this.change(endpoints.ks.membersDelete, kbGuid, docGuid, members);
  }

  /** Asks the note's owner to let the current user join. */
  async apply(kbGuid: string, docGuid: string, permission: MemberPermission): Promise<void> {
    const data = { permission };
    await this.http.request({ url: endpoints.ks.membersApply, method: "POST", urlParams: { kbGuid, docGuid }, data });
  }

  private async change(url: string, kbGuid: string, docGuid: string, data: object): Promise<void> {
    await this.http.request({ url, method: "POST", urlParams: { kbGuid, docGuid }, data, noLog: true });
  }
}
