import type { Container } from "../core/Container.ts";
import { Repository } from "../core/Repository.ts";
import { KbVersionEntity } from "./KbVersionEntity.ts";

/** How far each knowledge base has been downloaded. */
export class KbVersionRepository extends Repository<KbVersionEntity, [kbGuid: string]> {
  constructor(container: Container) {
    super(container, "kbVersions", KbVersionEntity);
  }
}
