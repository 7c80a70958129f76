/*
 * Reads teams from the local table or from the server, and writes what the server answers back to
 * the table. The remote reads store before they return, so a later local read sees the same teams.
 */
import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import type { BizEntity } from "./BizEntity.ts";
import { BizRepository } from "./BizRepository.ts";
import { BizServer } from "./BizServer.ts";

/** The user's teams. The server owns the list; administration goes straight to it and shows at the next read. */
export class BizService extends BaseInjectClass {
  readonly bizServer = this.container.get(BizServer);
  private readonly bizRepository = this.container.get(BizRepository);

  getLocalBiz(bizGuid: string): Promise<BizEntity | undefined> {
    return this.bizRepository.get(bizGuid);
  }

  async getRemoteBiz(bizGuid: string): Promise<BizEntity> {
    const biz = await this.bizServer.getBiz(bizGuid);
    await this.bizRepository.put(biz);
    return biz;
  }

  async getBiz(bizGuid: string, remote = false): Promise<BizEntity> {
    // A team missing from the table is fetched even when `remote` is false.
    return (remote ? undefined : await this.getLocalBiz(bizGuid)) ?? this.getRemoteBiz(bizGuid);
  }

  getLocalBizs(): Promise<BizEntity[]> {
    return this.bizRepository.all();
  }

  async getRemoteBizs(): Promise<BizEntity[]> {
    const bizs = await this.bizServer.getBizs();
    // Replaces all rows, so teams gone from the server's list disappear here too. A failed
    // download throws earlier and leaves the table alone.
    await this.bizRepository.reset(bizs);
    return bizs;
  }

  getBizs(remote = false): Promise<BizEntity[]> {
    // Unlike getBiz, an empty table gives an empty list and no request.
    return remote ? this.getRemoteBizs() : this.getLocalBizs();
  }
}
