import type { Container } from "../core/Container.ts";
import { DataEntity, type DataRow } from "./DataEntity.ts";
import { NotePartRepository } from "./NotePartRepository.ts";

type DataKey = [kbGuid: string, docGuid: string, dataId: string];

export type DataFilter = Pick<DataRow, "kbGuid"> & Partial<Pick<DataRow, "docGuid" | "dataType" | "status">>;

export const keyOf = (row: DataRow): DataKey => [row.kbGuid, row.docGuid, row.dataId];

/** The table "data". It never touches the bytes, so every operation may be part of a transaction. */
export class DataRows extends NotePartRepository<DataRow> {
  constructor(container: Container) {
    super(container, "data", DataEntity);
  }

  query(filter: DataFilter): Promise<DataRow[]> {
    return this.table.where(filter).toArray();
  }

  async bulkDelete(rows: DataRow[]): Promise<void> {
    await this.table.bulkDelete(rows.map(keyOf));
  }
}
