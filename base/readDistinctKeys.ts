import type { Table } from "dexie";

/** Of an index, in its order. Safari fails to look for them in an empty table. */
export function readDistinctKeys(table: Table, index: string): Promise<string[]> {
  return table.db.transaction("r", table, async () =>
    (await table.count()) > 0 ? ((await table.orderBy(index).uniqueKeys()) as string[]) : [],
  );
}
