import type { Container } from "../core/Container.ts";
import { NotePartRepository } from "../data/NotePartRepository.ts";
import { DocParamEntity } from "./DocParamEntity.ts";

/** The table "docParams". */
export class DocParamRepository extends NotePartRepository<DocParamEntity> {
  constructor(container: Container) {
    super(container, "docParams", DocParamEntity);
  }

  query(
    filter: Pick<DocParamEntity, "kbGuid" | "status"> | Pick<DocParamEntity, "kbGuid" | "name">,
  ): Promise<DocParamEntity[]> {
    return this.table.where(filter).toArray();
  }

  /** The stored row of each of these parameters. */
  getStored(params: DocParamEntity[]): Promise<(DocParamEntity | undefined)[]> {
    return this.getMany(params.map(({ kbGuid, docGuid, name }) => [kbGuid, docGuid, name]));
  }
}
