/*
 * Turns each team operation into one HTTP request to an address from the endpoints table. Answers
 * that become teams, knowledge bases or certificates go through the entities' validation; the
 * others reach the caller unchecked. Nothing is kept between calls, so storing is up to the
 * caller: BizService stores the teams it reads, while BizApi binds most of the other methods
 * directly for pages.
 */
import { CertEntity, holdsCert } from "../cert/CertEntity.ts";
import type { Plain } from "../core/BaseEntity.ts";
import { endpoints } from "../core/endpoints.ts";
import { ServerCalls } from "../core/ServerCalls.ts";
import { KbEntity } from "../kb/KbEntity.ts";
import { BizEntity } from "./BizEntity.ts";

/** New roles for members of a team. */
export interface BizUserChanges {
  bizGuid: string;
  bizUsers: { userId: string; userGuid: string; userGroup: string | number }[];
}

/** The account server's calls for teams. What isn't stored here comes as the server sends it. */
export class BizServer extends ServerCalls {
  async getBizs(): Promise<BizEntity[]> {
    // One record that fails validation rejects the whole list, so a caller never gets part of it.
    return BizEntity.fromPlainList(await this.http.request({ url: endpoints.as.bizs, method: "GET" }));
  }

  async getBiz(bizGuid: string): Promise<BizEntity> {
    return BizEntity.fromPlain(
      await this.http.request({ url: endpoints.as.biz, method: "GET", urlParams: { bizGuid } }),
    );
  }

  getBizMembers(bizGuid: string): Promise<Plain[]> {
    return this.http.request({ url: endpoints.as.bizMembers, method: "GET", urlParams: { bizGuid } });
  }

  updateBiz(info: { bizGuid: string } & Plain): Promise<unknown> {
    return this.http.request({ url: endpoints.as.bizUpdate, method: "PUT", data: info });
  }

  /**
   * The whole object is the request body, so its field names are wire names and can't be renamed
   * freely.
   */
  updateBizUsers(info: BizUserChanges): Promise<unknown> {
    return this.http.request({ url: endpoints.as.bizUpdateUser, method: "PUT", data: info });
  }

  /** @param users Their guids. */
  deleteBizUsers(bizGuid: string, users: string[]): Promise<unknown> {
    return this.http.request({ url: endpoints.as.bizDelUser, method: "POST", data: { bizGuid, users } });
  }

  /**
   * The request names only the receiver and no team, so a caller can't choose the team here.
   */
  transferBiz(receiverUserId: string): Promise<unknown> {
    return this.http.request({ url: endpoints.as.transferBiz, method: "PUT", data: { receiverUserId } });
  }

  deleteBiz(): Promise<unknown> {
    return this.http.request({ url: endpoints.as.deleteBiz, method: "DELETE" });
  }

  updateBizAlias(bizGuid: string, userGuid: string, userAlias: string): Promise<unknown> {
    return this.http.request({
      url: endpoints.as.bizAliasUpdate,
      method: "PUT",
      data: { bizGuid, userGuid, userAlias },
    });
  }

  addBizUsers(bizGuid: string, userGroup: number, userIds: string[]): Promise<unknown> {
    // Everyone in one call gets the same role: a userGroup of 10 with ids "u" and "v" sends two
    // records, both with 10. Different roles need separate calls.
    const users = userIds.map((userId) => ({ userGroup, userId }));
    return this.http.request({ url: endpoints.as.bizAddUser, method: "POST", data: { bizGuid, users } });
  }

  getBizUserKbList(bizGuid: string, userGuid: string): Promise<Plain[]> {
    return this.http.request({ url: endpoints.as.getBizUserKbList, method: "GET", urlParams: { bizGuid, userGuid } });
  }

  createKb(
    bizGuid: string,
    kbName: string,
    offlineRead: boolean,
    isEncrypt: boolean,
    extra: Plain = {},
  ): Promise<{ kbGuid: string } & Plain> {
    // Spread last, so a key in `extra` replaces the argument of the same name.
    const data = { bizGuid, kbName, offlineRead, isEncrypt, ...extra };
    return this.http.request({ url: endpoints.as.createKb, method: "POST", data });
  }

  async getBizGroups(bizGuid: string): Promise<KbEntity[]> {
    // The groups of a team are its knowledge bases, hence the entity of another folder.
    const groups = await this.http.request({ url: endpoints.as.bizKbs, method: "GET", urlParams: { bizGuid } });
    return KbEntity.fromPlainList(groups);
  }

  createBiz(bizName: string, bizTel: string, industry: string): Promise<{ bizGuid: string } & Plain> {
    return this.http.request({ url: endpoints.as.bizCreate, method: "POST", data: { bizName, bizTel, industry } });
  }

  /** The industries that a new team can choose from: a static file of the pages' origin. */
  getBizTypeData(baseURL: string, lang: string): Promise<Plain> {
    const url = endpoints.orvData.bizTypeData;
    return this.http.request({ url, method: "GET", baseURL, urlParams: { lang }, returnData: true, anonymous: true });
  }

  async getBizCert(bizGuid: string): Promise<CertEntity | undefined> {
    const url = endpoints.as.bizCert;
    const cert = await this.http.request({ url, method: "GET", urlParams: { bizGuid } });
    // This has to come before fromPlain: an `n` of "null" is a string and would pass the entity's
    // rules as a real certificate.
    if (!holdsCert(cert)) return undefined;
    // The guid is set after the spread, so the record is filed under the team asked for, whatever
    // the answer says.
    return CertEntity.fromPlain({ ...cert, userOrBizGuid: bizGuid });
  }

  createBizCert(bizGuid: string, password: string, hint: string): Promise<unknown> {
    const data = { bizGuid, password, hint };
    // The body holds the password itself, so noLog has to stay.
    return this.http.request({ url: endpoints.as.bizCertBase, method: "POST", data, noLog: true });
  }

  updateBizCert(bizGuid: string, oldPassword: string, newPassword: string, hint: string): Promise<unknown> {
    const data = { bizGuid, oldPassword, newPassword, hint };
    // Both passwords are in this body, so the same holds here.
    return this.http.request({ url: endpoints.as.bizCertBase, method: "PUT", data, noLog: true });
  }
}
