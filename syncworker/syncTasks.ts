import type { Container } from "../sdk/index.ts";
import { KbSync } from "./sync/KbSync.ts";
import { Sync } from "./sync/Sync.ts";

const SYNC_PERIOD_MS = 60_000;
/** Lets a burst of edits become one sync. */
const DEFAULT_KB_DELAY_MS = 3000;

/** Starts the user's periodic full sync afresh, in place of a pending one. */
export function addSyncAllTask(user: Container, delay = 0): void {
  user.get("common.executor").addTask({
    taskId: "sync",
    name: "syncAll",
    type: "sync",
    delay,
    maxTries: 0,
    period: SYNC_PERIOD_MS,
    runnable: (task) => user.get(Sync).sync(task),
  });
}

/** Counts a knowledge base's notes soon, also without a network, and syncs it after the delay. */
export function addSyncKbTasks(user: Container, kbGuid: string, delay = DEFAULT_KB_DELAY_MS): void {
  const executor = user.get("common.executor");
  executor.addTask({
    taskId: `${kbGuid}_count`,
    name: "countKb",
    type: "worker",
    delay: user.get(KbSync).countRest(kbGuid),
    maxTries: 1,
    runnable: () => user.get(Sync).countKb(kbGuid),
  });
  executor.addTask({
    taskId: kbGuid,
    name: "syncOne",
    type: "sync",
    delay,
    maxTries: 0,
    runnable: () => user.get(Sync).syncKb(kbGuid),
  });
}
