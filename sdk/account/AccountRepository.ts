import type { Container } from "../core/Container.ts";
import { Repository } from "../core/Repository.ts";
import { AccountEntity } from "./AccountEntity.ts";

/** The accounts of this installation. How far each has synchronised survives a new sign-in. */
export class AccountRepository extends Repository<AccountEntity, [userGuid: string]> {
  constructor(container: Container) {
    super(container, "accounts", AccountEntity, () => ({ lastSync: 0, lastAsSync: 0, messageVersion: 0 }));
  }

  current(): Promise<AccountEntity | undefined> {
    return this.table.where({ current: 1 }).first();
  }
}
