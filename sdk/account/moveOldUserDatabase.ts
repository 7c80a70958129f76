import { Dexie } from "dexie";
import { chunk } from "es-toolkit";
import { Logger } from "../../base/index.ts";
import type { ContainerHelper } from "../core/ContainerHelper.ts";
import { withDocDefaults } from "../core/schema.ts";
import type { AccountEntity } from "./AccountEntity.ts";

/** Those of the table "data" still hold their bytes. */
const ROWS_AT_ONCE = 50;

/** What the steps of the schema have changed since, which a row that comes later has missed. */
function upgradeRow(table: string, row: object): object {
  if (table === "kbVersions") return { ...row, paramVersion: 0 };
  return table === "docs" ? withDocDefaults(row) : row;
}

/** Told 1 when a move begins and 100 when it has ended. */
export type MoveProgress = (percent: number) => void;

/** Earlier releases named a user's database after the user id. If there is one, its rows move into the present one. */
export async function moveOldUserDatabase(
  context: ContainerHelper,
  account: AccountEntity,
  progress?: MoveProgress,
): Promise<void> {
  const { indexedDB, IDBKeyRange } = context.platform;
  const oldName = `${account.userId}-${account.userGuid}`;
  if (!(await indexedDB.databases()).some(({ name }) => name === oldName)) return;

  const target = context.getUserContainer(account).get("common.repository").connection;
  const source = new Dexie(oldName, { indexedDB, IDBKeyRange });
  const start = Date.now();
  progress?.(1);
  try {
    Logger.info(`start to migrate db from ${oldName} to ${target.name}`);
    await source.open();
    let count = 0;
    for (const table of source.tables) {
      const destination = target.tables.find(({ name }) => name === table.name);
      const keys = await table.toCollection().primaryKeys();
      count += keys.length;
      for (const batch of chunk(keys, ROWS_AT_ONCE)) {
        const rows = (await table.bulkGet(batch)).filter((row) => row !== undefined) as object[];
        await destination?.bulkPut(rows.map((row) => upgradeRow(table.name, row)));
      }
    }
    await source.delete();
    const seconds = (Date.now() - start) / 1000;
    Logger.info(`succeed to migrate db, from ${oldName} to ${target.name}, ${count} records took ${seconds}s`);
  } finally {
    source.close();
    progress?.(100);
  }
}
