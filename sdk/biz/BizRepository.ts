import type { Container } from "../core/Container.ts";
import { Repository } from "../core/Repository.ts";
import { BizEntity } from "./BizEntity.ts";

/** The user's teams as the server last listed them. */
export class BizRepository extends Repository<BizEntity, [bizGuid: string]> {
  constructor(container: Container) {
    super(container, "bizs", BizEntity);
  }

  reset(list: BizEntity[]): Promise<void> {
    return this.replaceRows(this.table.toCollection(), list);
  }
}
