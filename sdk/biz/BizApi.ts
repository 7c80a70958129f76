import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import { OrvSdkError } from "../core/OrvSdkError.ts";
import type { BizEntity } from "./BizEntity.ts";

/** What pages do with teams. All but the two readers at the end are the server's calls as they are. */
export class BizApi extends BaseInjectClass {
  private readonly bizs = this.container.get("biz.service");
  private readonly server = this.bizs.bizServer;

  readonly getBizMembers = this.server.getBizMembers.bind(this.server);
  readonly updateBiz = this.server.updateBiz.bind(this.server);
  readonly updateBizUsers = this.server.updateBizUsers.bind(this.server);
  readonly deleteBizUsers = this.server.deleteBizUsers.bind(this.server);
  readonly transferBiz = this.server.transferBiz.bind(this.server);
  readonly deleteBiz = this.server.deleteBiz.bind(this.server);
  readonly updateBizAlias = this.server.updateBizAlias.bind(this.server);
  readonly addBizUsers = this.server.addBizUsers.bind(this.server);
  readonly getBizUserKbList = this.server.getBizUserKbList.bind(this.server);
  readonly createKb = this.server.createKb.bind(this.server);
  readonly getBizGroups = this.server.getBizGroups.bind(this.server);
  readonly createBiz = this.server.createBiz.bind(this.server);
  readonly getBizTypeData = this.server.getBizTypeData.bind(this.server);
  readonly getBizCert = this.server.getBizCert.bind(this.server);
  readonly createBizCert = this.server.createBizCert.bind(this.server);
  readonly updateBizCert = this.server.updateBizCert.bind(this.server);

  /** The stored teams; the server's when asked for, and before the account's first sync. */
  async getBizs(remote = false): Promise<BizEntity[]> {
    try {
      return await this.bizs.getBizs(remote || !this.account.lastAsSync);
    } catch (err) {
      // A start without network before the first sync goes by what the sign-in has stored.
      if (remote || !OrvSdkError.isNetworkError(err)) throw err;
      return this.bizs.getBizs();
    }
  }

  async getBiz(bizGuid: string): Promise<BizEntity> {
    this.checkAccount();
    return this.bizs.getBiz(bizGuid);
  }
}
