import { Dexie } from "dexie";
import { Logger } from "../../base/index.ts";
import type { ContainerHelper } from "../core/ContainerHelper.ts";
import type { AccountEntity } from "./AccountEntity.ts";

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
      const rows = await table.toArray();
      count += rows.length;
      await target.tables.find(({ name }) => name === table.name)?.bulkPut(rows);
    }
    await source.delete();
    const seconds = (Date.now() - start) / 1000;
    Logger.info(`succeed to migrate db, from ${oldName} to ${target.name}, ${count} records took ${seconds}s`);
  } finally {
    source.close();
    progress?.(100);
  }
}
