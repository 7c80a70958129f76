import type { Table } from "dexie";
import { isAndroid, Logger } from "../../base/index.ts";
import { OrvSdkError } from "../../sdk/index.ts";
import type { ResourceRef } from "./resourceDb.ts";

/** Beyond that only files that somebody looks at are stored: the disk is there for others too. */
const ENOUGH_BYTES = 5 * 1024 ** 3;
/** Its owner may pay for each megabyte. One more picture may follow, of up to 50 MB, and all still take at most 200 MB. */
const ENOUGH_BYTES_ON_PHONE = 150 * 1024 ** 2;
/** So many in a row are no longer the fault of single files: the network or the server is gone. */
const MAX_FAILURES = 3;

function enoughBytes(): number {
  const isPhone = isAndroid() || /iPhone|iPad/.test(navigator.userAgent);
  return isPhone ? ENOUGH_BYTES_ON_PHONE : ENOUGH_BYTES;
}

interface Source {
  /** Whether the user who is signed in may have it. */
  isOwn(file: ResourceRef): Promise<boolean>;
  /** Fetches and stores it, unless it is here. @returns False when the device can't store it. */
  fetch(file: ResourceRef): Promise<boolean>;
  /** What all of the application's data takes on this device. */
  usedBytes(): Promise<number>;
}

/**
 * Files that belong on this device before anybody has looked at them here. Each is fetched once, one after the other, so
 * that they hold up nothing else on a slow line.
 */
export class WantedFiles {
  private running: Promise<void> | undefined;

  constructor(
    private readonly rows: Table<ResourceRef, string>,
    private readonly source: Source,
  ) {}

  async add(files: ResourceRef[]): Promise<void> {
    await this.rows.bulkPut(files);
  }

  /** What can't be had now waits for the next call. It never fails. */
  fetch(): Promise<void> {
    this.running ??= this.fetchAll()
      .catch((err: unknown) => Logger.error("can't fetch the wanted files", { err }))
      .finally(() => (this.running = undefined));
    return this.running;
  }

  private async fetchAll(): Promise<void> {
    let failures = 0;
    for (const file of await this.rows.toArray()) {
      if (failures === MAX_FAILURES || (await this.source.usedBytes()) > enoughBytes()) return;
      if (!(await this.source.isOwn(file))) continue;
      try {
        // The next try would only fetch the same bytes again.
        if (!(await this.source.fetch(file))) return await this.rows.clear();
        failures = 0;
      } catch (err) {
        if (!OrvSdkError.isRefusal(err)) {
          failures++;
          continue;
        }
      }
      await this.rows.delete(file.hash);
    }
  }
}
