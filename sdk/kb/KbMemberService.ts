import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import type { KbMemberEntity } from "./KbMemberEntity.ts";
import { KbMemberRepository } from "./KbMemberRepository.ts";
import { KbMemberServer } from "./KbMemberServer.ts";

/** The members of team knowledge bases. The server owns each list; a remote read replaces the stored one. */
export class KbMemberService extends BaseInjectClass {
  readonly bizKbMemberServer = this.container.get(KbMemberServer);
  private readonly bizKbMemberRepository = this.container.get(KbMemberRepository);

  getKbMembers(bizGuid: string, kbGuid: string, remote = false): Promise<KbMemberEntity[]> {
    return remote ? this.getRemoteKbMembers(bizGuid, kbGuid) : this.getLocalKbMembers(kbGuid);
  }

  getLocalKbMembers(kbGuid: string): Promise<KbMemberEntity[]> {
    return this.bizKbMemberRepository.query(kbGuid);
  }

  async getRemoteKbMembers(bizGuid: string, kbGuid: string): Promise<KbMemberEntity[]> {
    const members = await this.bizKbMemberServer.getKbMembers(bizGuid, kbGuid);
    await this.bizKbMemberRepository.reset(kbGuid, members);
    return members;
  }
}
