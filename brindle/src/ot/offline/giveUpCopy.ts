import { delay } from "../../../../base/index.ts";
import { genId } from "../../../../commons/index.ts";
import type { PageHost } from "../PageHost.ts";
import { DocLock } from "./DocLock.ts";
import { LocalCopy } from "./LocalCopy.ts";
import type { OfflineDb } from "./OfflineDb.ts";
import { docOf, setAside } from "./setAside.ts";

const WAIT_MS = 200;
const MOST_WAITS = 25;
const REASON = "the note is out of reach";

/** Puts the last edits of closed pages into the stored copy, as far as it can be told where they belong. */
async function takeOverLeftSteps(dbId: string, host: PageHost): Promise<void> {
  const ignore = () => {};
  const copy = new LocalCopy(dbId, genId(), host, {
    onChange: ignore,
    onTurn: ignore,
    onStored: ignore,
    onStoringFailed: ignore,
    onOpenFailed: ignore,
  });
  await copy.close();
}

/**
 * For a note that the user can never open again: sets aside what was not sent, and removes the rest from this device. A
 * page that has the note open would store it once more, so it gets some time to close it, and else all stays as it is.
 */
export async function giveUpCopy(dbId: string, host: PageHost, db: OfflineDb): Promise<void> {
  const lock = new DocLock(dbId, host.locks);
  for (let waits = 0; (await lock.otherBookmarks()).length > 0; waits++) {
    if (waits === MOST_WAITS) return;
    await delay(WAIT_MS);
  }
  if (host.leftSteps.find(dbId).length > 0) await takeOverLeftSteps(dbId, host);
  await lock.run(async () => {
    await db.giveUp(dbId, REASON);
    for (const left of host.leftSteps.find(dbId)) {
      const given = setAside(docOf(left.steps), null, REASON);
      for (const each of [...(left.setAside ?? []), ...(given ? [given] : [])]) await db.setAside(dbId, each);
      host.leftSteps.remove(dbId, left);
    }
  });
}
