import { Locker } from "../../base/index.ts";
import {
  type AccountEntity,
  Action,
  ConcurrentExecutor,
  type KbEntity,
  type KbVersionEntity,
  type MessageData,
  OrvSdkError,
  type QueuedTask,
} from "../../sdk/index.ts";
import { KbSync } from "./KbSync.ts";
import { FavoriteSync } from "./listSyncs.ts";
import { MessageSync } from "./MessageSync.ts";
import { OfflineSync } from "./OfflineSync.ts";
import { KBS_AT_ONCE, SyncComponent } from "./SyncComponent.ts";
import { SyncRun } from "./SyncRun.ts";
import { Watchdog } from "./Watchdog.ts";

const { User } = Action;

/** A knowledge base with the server's versions as they were when the sync began. */
interface KbWork {
  kb: KbEntity;
  server: KbVersionEntity | undefined;
}

/** Synchronises one user's data and tells the pages how far it is. It runs as the tasks of the user's executor. */
export class Sync extends SyncComponent {
  private readonly kbSync = this.container.get(KbSync);
  private readonly kbVersionService = this.container.get("kb.version.service");
  /** By knowledge base: the full sync and those of single ones run side by side, but not in the same one. */
  private readonly locks = new Map<string, Locker>();
  private readonly syncAllNotices = new Watchdog(
    (action, data) => this.notifyUser(action, data),
    User.SyncEnd,
    "send sync all end message in timer",
  );
  private readonly syncOneNotices = new Watchdog(
    (action, data) => this.notifyUser(action, data),
    User.SyncOneKbEnd,
    "send sync one end message in timer",
    ({ kbGuid }) => ({ kbGuid }),
  );

  /**
   * The full sync: the account server, then every knowledge base. It fails only with the first of the two; the failure
   * of a knowledge base goes into its "syncKbEnd". The offline download follows in the background either way.
   */
  async sync({ doCount }: Pick<QueuedTask, "doCount">): Promise<void> {
    this.info("begin sync all");
    const start = Date.now();
    await this.sendSyncAllProgress(User.SyncStart);
    const failure = await failureOf(async () => {
      const run = new SyncRun();
      const jobs = (await this.syncAccountServer(doCount === 0, run)).map((work) => () => this.syncListedKb(work));
      await new ConcurrentExecutor(jobs, KBS_AT_ONCE).start();
      await this.updateAccount({ lastSync: Date.now() });
      if (run.failure) throw run.failure;
    });

    await this.sendSyncAllProgress(User.SyncEnd, withFailure({}, failure));
    if (!failure) await this.notifyUser(User.RefreshFavoriteList);
    this.info(`end sync all, it took ${secondsSince(start)} seconds${failure ? `, err: ${failure.message}` : ""}`);
    if (failure) this.error("sync all error", failure);
    void this.container.get(OfflineSync).downloadData();
    if (failure) throw failure;
  }

  /** Syncs one knowledge base, and fails with it. It waits for nothing but another sync of the same one. */
  syncKb(kbGuid: string): Promise<void> {
    return this.lockOf(kbGuid).run(() => this.syncSingleKb(kbGuid));
  }

  /** Between two steps of a sync the folders may be newer than the notes, and one that was renamed would come back. */
  countKb(kbGuid: string): Promise<void> {
    return this.lockOf(kbGuid).run(() => this.kbSync.count(kbGuid));
  }

  private async syncSingleKb(kbGuid: string): Promise<void> {
    this.info(`begin sync one kb: ${kbGuid}`);
    const start = Date.now();
    const data: MessageData = { kbGuid };
    await this.sendSyncOneKbProgress(User.SyncOneKbStart, data);
    const failure = await failureOf(async () => {
      const { server } = await this.kbVersionService.getKbVersion(await this.ensureKb(kbGuid));
      await this.kbSync.syncKbCore(kbGuid, server, (progress) =>
        this.sendSyncOneKbProgress(User.SyncOneKbProgress, Object.assign(data, { progress })),
      );
    });

    await this.sendSyncOneKbProgress(User.SyncOneKbEnd, withFailure(data, failure));
    this.info(`end sync one kb: ${kbGuid}, it took ${secondsSince(start)} seconds, err: ${failure?.message ?? ""}`);
    if (failure) throw failure;
  }

  private async syncAccountServer(signInFirst: boolean, run: SyncRun): Promise<KbWork[]> {
    const progress = (percent: number) => this.sendSyncAllProgress(User.SyncAsProgress, { progress: percent });
    await progress(0);
    this.debug("begin as");
    if (signInFirst) {
      this.debug("begin update user");
      const { serverUrl, token, frontLang } = this.account;
      await this.context.getAccountService().tokenLogin(serverUrl, token, frontLang);
      this.debug("end update user");
    }

    await progress(10);
    await this.container.get("biz.service").getBizs(true);
    await this.notifyUser(User.RefreshBizList);

    await progress(30);
    const kbs = await this.kbService.getKbs(true);
    await this.notifyUser(User.RefreshKbList);

    await progress(50);
    await this.container.get(MessageSync).sync(run);
    await this.notifyUser(User.RefreshMessageList);

    await progress(70);
    const { local, server } = await this.kbVersionService.getKbVersions();

    await progress(90);
    const { kbGuid } = this.account;
    await this.container.get(FavoriteSync).sync(kbGuid, known(local.get(kbGuid)), known(server.get(kbGuid)), run);

    await progress(100);
    await this.updateAccount({ lastAsSync: Date.now() });
    await this.sendSyncAllProgress(User.SyncAsEnd);
    return kbs.map((kb) => ({ kb, server: server.get(kb.kbGuid) }));
  }

  private lockOf(kbGuid: string): Locker {
    const lock = this.locks.get(kbGuid) ?? new Locker();
    this.locks.set(kbGuid, lock);
    return lock;
  }

  private syncListedKb({ kb, server }: KbWork): Promise<void> {
    return this.lockOf(kb.kbGuid).run(async () => {
      const data: MessageData = { kbGuid: kb.kbGuid, kbName: kb.name };
      await this.sendSyncAllProgress(User.SyncKbStart, data);
      const failure = await failureOf(() =>
        this.kbSync.syncKbCore(kb.kbGuid, known(server), (progress) =>
          this.sendSyncAllProgress(User.SyncKbProgress, Object.assign(data, { progress })),
        ),
      );
      await this.sendSyncAllProgress(User.SyncKbEnd, withFailure(data, failure));
    });
  }

  private async updateAccount(changes: Partial<AccountEntity>): Promise<void> {
    await this.context.getAccountService().updateAccount(this.account.userGuid, changes);
    await this.notifyUser(User.UpdateAccount);
  }

  private sendSyncAllProgress(action: string, data?: MessageData): Promise<void> {
    return this.syncAllNotices.notify(action, data);
  }

  private sendSyncOneKbProgress(action: string, data?: MessageData): Promise<void> {
    return this.syncOneNotices.notify(action, data);
  }
}

/** Runs the work and gives its failure, if any. A sign-out is thrown on, so that it skips every end notice. */
async function failureOf(work: () => Promise<void>): Promise<Error | undefined> {
  try {
    await work();
    return undefined;
  } catch (failure) {
    if (OrvSdkError.isAccountNotMatchError(failure)) throw failure;
    return failure instanceof Error ? failure : OrvSdkError.from(failure);
  }
}

function withFailure(data: MessageData, failure: Error | undefined): MessageData {
  return failure ? { ...data, err: OrvSdkError.from(failure).result() } : data;
}

/** A knowledge base that the user lost between the list and the versions has none. */
function known(versions: KbVersionEntity | undefined): KbVersionEntity {
  OrvSdkError.assert(versions, "no kb version");
  return versions;
}

function secondsSince(start: number): number {
  return (Date.now() - start) / 1000;
}
