import type { Container } from "../core/Container.ts";
import { Repository } from "../core/Repository.ts";
import { KbMemberEntity } from "./KbMemberEntity.ts";

/** The members of each team knowledge base as the server last listed them. */
export class KbMemberRepository extends Repository<KbMemberEntity, [kbGuid: string, userGuid: string]> {
  constructor(container: Container) {
    super(container, "kbMembers", KbMemberEntity);
  }

  /** By name: the rows lie in the order of the users' guids. */
  async query(kbGuid: string): Promise<KbMemberEntity[]> {
    const members = await this.table.where({ kbGuid }).toArray();
    return members.sort((a, b) => a.alias.localeCompare(b.alias));
  }

  reset(kbGuid: string, list: KbMemberEntity[]): Promise<void> {
    return this.replaceRows(this.table.where({ kbGuid }), list);
  }
}
