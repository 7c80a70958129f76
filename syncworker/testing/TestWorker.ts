import { type Container, EventMessageEntity, type Platform } from "../../sdk/index.ts";
import type { TestMachine } from "../../sdk/testing/TestMachine.ts";
import { KbSync } from "../sync/KbSync.ts";
import { OfflineSync } from "../sync/OfflineSync.ts";
import { Sync } from "../sync/Sync.ts";
import { SyncWorker } from "../SyncWorker.ts";

/** The real worker on a test machine, without a browser around it. Tests run its syncs by hand, or call `listen`. */
export class TestWorker {
  readonly worker: SyncWorker;
  /** All that it has posted to the pages. */
  readonly posted: object[] = [];
  /** Replace it to see what a count changes. */
  aroundCount = (_kbGuid: string, count: () => Promise<void>): Promise<void> => count();
  private running = 0;
  private readonly background: Promise<unknown>[] = [];
  private readonly followed = new WeakSet<Container>();

  /** @param send Stands between the worker and the machine's network. */
  constructor(
    private readonly machine: TestMachine,
    send?: (request: () => Promise<Response>, url: string, init: RequestInit) => Promise<Response>,
  ) {
    const platform: Platform = machine.platform();
    this.worker = new SyncWorker({
      ...platform,
      fetch: (url, init) => (send ? send(() => platform.fetch(url, init), url, init) : platform.fetch(url, init)),
      postToPages: (message) => {
        this.posted.push(structuredClone(message));
        return platform.postToPages(message);
      },
    });
  }

  get notices(): EventMessageEntity[] {
    return this.posted.flatMap((message) => EventMessageEntity.read(message) ?? []);
  }

  /** From now on it takes the pages' requests and runs its tasks by itself. */
  listen(): void {
    this.machine.worker = (message) => void this.worker.onMessage(message);
  }

  /** One full sync, with the counts and the offline download that follow it. */
  syncAll(doCount = 1): Promise<void> {
    return this.run((sync) => sync.sync({ doCount }));
  }

  syncKb(kbGuid: string): Promise<void> {
    return this.run((sync) => sync.syncKb(kbGuid));
  }

  /** As when the browser stops it: from now on it reaches no database and hears no page. */
  stop(): void {
    this.machine.worker = undefined;
    this.worker.session.context.close();
    this.worker.resources.close();
  }

  private async run(work: (sync: Sync) => Promise<void>): Promise<void> {
    if (this.running === 0) this.posted.length = 0;
    this.running += 1;
    try {
      const user = await this.worker.session.ensureUser();
      if (!this.followed.has(user)) {
        this.followed.add(user);
        this.followBackgroundWork(user);
      }
      await work(user.get(Sync));
    } finally {
      this.running -= 1;
      await Promise.all(this.background.splice(0));
    }
  }

  private followBackgroundWork(user: Container): void {
    const kbSync = user.get(KbSync);
    const offlineSync = user.get(OfflineSync);
    const count = kbSync.count.bind(kbSync);
    const downloadData = offlineSync.downloadData.bind(offlineSync);
    const follow = (running: Promise<void>) => {
      this.background.push(running);
      return running;
    };
    kbSync.count = (kbGuid, hasSynced) => follow(this.aroundCount(kbGuid, () => count(kbGuid, hasSynced)));
    offlineSync.downloadData = () => follow(downloadData());
  }
}
