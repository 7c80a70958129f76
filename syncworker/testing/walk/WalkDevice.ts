import { difference } from "es-toolkit";
import { expect } from "vitest";
import { Action, constants, type KbServices, OrvSdkError } from "../../../sdk/index.ts";
import { signIn, type TestDevice, type TestLogin } from "../../../sdk/testing/TestDevice.ts";
import { TestWorker } from "../TestWorker.ts";
import { CERT_PASSWORD } from "./Edits.ts";
import { type Fault, FaultyLine } from "./FaultyLine.ts";
import type { Judge } from "./Judge.ts";
import {
  localFavorites,
  localFolders,
  localRows,
  localSnapshot,
  RECORD_FIELDS,
  ServerView,
  type Snapshot,
  unit,
} from "./snapshots.ts";

const KB_ENDS: string[] = [Action.User.SyncKbEnd, Action.User.SyncOneKbEnd];

function failureOf(sync: Promise<void>): Promise<unknown> {
  return sync.catch((error: unknown) => error);
}

/** One whole client of a walk: a page and a worker over one storage. It tells the judge what its syncs report. */
export class WalkDevice {
  readonly line = new FaultyLine();
  /** A sync that waits for a late answer. */
  stalledSync: Promise<unknown> | undefined;
  private worker: TestWorker;

  /** @param login Shared with the user's other devices, so that all learn of a new password. */
  constructor(
    readonly name: string,
    public page: TestDevice,
    readonly login: TestLogin,
    readonly kbGuids: string[],
    private readonly judge: Judge,
  ) {
    this.worker = this.newWorker();
    this.line.events.on("kill", () => this.restartWorker());
  }

  get server(): ServerView {
    return new ServerView(this.login.serverUrl, this.worker.worker.session.context.getAccount()?.token ?? "");
  }

  async kb(kbGuid: string): Promise<KbServices> {
    const kb = await this.page.user.kbApi.getKb(kbGuid);
    OrvSdkError.assert(kb);
    return this.page.user.getKbService(kb);
  }

  /**
   * Runs a sync until it ends or stalls.
   * @param kbGuid Without it the sync is a full one.
   * @returns Whether it ran through without any complaint.
   */
  async sync(fault?: Fault, kbGuid?: string, doCount = 1): Promise<boolean> {
    await this.finishStalledSync();
    this.line.plan(fault);
    const running = this.runSync(kbGuid, doCount);
    return new Promise((resolve, reject) => {
      const stop = this.line.events.on("stalled", () => {
        this.stalledSync = running;
        resolve(false);
      });
      void running.then(resolve, reject).finally(stop);
    });
  }

  async finishStalledSync(): Promise<void> {
    this.line.release();
    await this.stalledSync;
    this.stalledSync = undefined;
  }

  async restart(): Promise<void> {
    this.restartWorker();
    await this.finishStalledSync();
    this.page.context.close();
    this.page = await this.page.reopen();
  }

  /** In the middle of a stalled sync, if there is one. */
  async signOutAndIn(): Promise<void> {
    const { machine, sdk, account } = this.page;
    await sdk.accountApi.logout(account);
    this.worker.worker.session.leave(account.userGuid);
    await this.finishStalledSync();
    machine.online = true;
    this.page = await signIn(this.login, machine);
  }

  /** Holds all records of this device against the judge's list. */
  async checkRecords(): Promise<void> {
    await this.admitParents();
    for (const kbGuid of this.kbGuids) {
      const local = await localSnapshot(this.page, kbGuid);
      for (const each of this.judge.unitsOf(kbGuid)) {
        const [kind = "", guid] = each.name.split(" ");
        const goesWithNote = ["top", "tagOfNote"].includes(kind) || RECORD_FIELDS.some((field) => field === kind);
        if (["body", "line"].includes(kind) || (goesWithNote && !local[`note ${guid}`])) continue;
        this.judge.check(each, this.name, local[each.name] || null);
      }
    }
    if (!this.keepsLists) return;
    const favorites = await localFavorites(this.page);
    for (const each of this.judge.unitsOf("account")) {
      const isThere = favorites.includes(each.name.replace("favorite ", ""));
      this.judge.check(each, this.name, isThere ? "yes" : null);
    }
  }

  dispose(): void {
    this.line.release();
    this.worker.stop();
    this.page.context.close();
  }

  /** Only one user of the walk has a personal knowledge base in it, and with that folders and favorites. */
  get keepsLists(): boolean {
    return this.kbGuids.includes(this.page.kbGuid);
  }

  /** A folder that was deleted here lives on while another device's folder is in it. */
  private async admitParents(): Promise<void> {
    if (!this.keepsLists) return;
    const { kbGuid } = this.page;
    for (const location of await localFolders(this.page)) {
      const parent = unit.folder(kbGuid, location.replace(/[^/]+\/$/, ""));
      if (parent.name.startsWith("folder /folder") && !this.judge.lastValue(parent))
        this.judge.record(parent, this.name, "yes", true);
    }
  }

  private async runSync(kbGuid: string | undefined, doCount: number): Promise<boolean> {
    const { worker } = this;
    const startedAt = this.judge.now();
    const failure = await (kbGuid ? failureOf(worker.syncKb(kbGuid)) : this.syncAll(worker, doCount));
    this.line.release();
    await this.line.drain();
    if (await this.openLockedTexts()) return this.runSync(kbGuid, doCount);

    const { notices } = worker;
    const skipped = notices.filter(({ action }) => action === Action.User.SyncError).map(({ data }) => data);
    const ends = notices.filter(({ action }) => KB_ENDS.includes(action)).map(({ data }) => data);
    const synced = ends.filter(({ err }) => !err).flatMap((end) => this.kbGuids.filter((guid) => guid === end.kbGuid));
    // What can't be sent of the account fails a full sync at its end only.
    const accountSynced =
      this.keepsLists && notices.some(({ action, data }) => action === Action.User.SyncEnd && !data.err);
    for (const scope of accountSynced ? ["account", ...synced] : synced) this.judge.synced(this.name, scope, startedAt);

    const undisturbed = !this.stalledSync && worker === this.worker;
    if (undisturbed) {
      // The walk's faults all show as network errors; the rest comes from changed passwords and the unsendable file.
      const errors = [...ends, ...skipped, { err: failure ? OrvSdkError.from(failure) : undefined }].map(
        ({ err }) => err,
      );
      expect(errors.filter((err) => err && ![600, 413, 31002].includes(err.code))).toEqual([]);
      const unsent = skipped.map(({ docGuid }) => docGuid ?? "");
      for (const scope of synced) await this.expectEqualToServer(scope, unsent);
      if (accountSynced) expect(await localFavorites(this.page)).toBe(await this.server.favorites(this.page.kbGuid));
      if (OrvSdkError.isPasswordError(failure)) await this.signOutAndIn();
    }
    return !failure && skipped.length === 0 && new Set(synced).size === (kbGuid ? 1 : this.kbGuids.length);
  }

  /** What two have written in an encrypted note is put together, and goes up, once its user opens it here. */
  private async openLockedTexts(): Promise<boolean> {
    const notes = new Set((await localRows(this.page, "docs")).map(({ docGuid }) => docGuid));
    const texts = (await localRows(this.page, "data")).filter(({ dataId }) => dataId === constants.OtherQmz);
    // Of a deleted note they stay until its deletion has been sent.
    const waiting = texts.filter(({ docGuid }) => notes.has(docGuid));
    for (const { kbGuid, docGuid } of waiting)
      await (await this.kb(String(kbGuid))).docApi.decryptDoc(String(docGuid), CERT_PASSWORD);
    return waiting.length > 0;
  }

  /** In the middle of it the sync of a single knowledge base begins, and runs beside it. */
  private async syncAll(worker: TestWorker, doCount: number): Promise<unknown> {
    let requestsBefore = 2 + 5 * doCount;
    let single: Promise<unknown> | undefined;
    const stop = this.line.events.on("request", () => {
      if (requestsBefore-- === 0) single = failureOf(worker.syncKb(this.kbGuids[0] ?? ""));
    });
    const failure = await failureOf(worker.syncAll(doCount));
    stop();
    const singleFailure = await single;
    return failure ?? singleFailure;
  }

  private async expectEqualToServer(kbGuid: string, unsent: string[]): Promise<void> {
    const local = await localSnapshot(this.page, kbGuid);
    const server = await this.server.snapshot(kbGuid, kbGuid === this.page.kbGuid);
    // A folder that the count after the sync has made for a homeless note goes up with the next one.
    const versions = this.page.userContainer.get("kb.version.service");
    const { folderVersion, deletedVersion } = await versions.getLocalKbVersion(kbGuid);
    // An upload that the server had already got may make it repeat a deletion, which then comes with the next sync.
    const deleted = await this.server.deletedSince(kbGuid, deletedVersion);
    const isWaiting = (name: string) =>
      [...unsent, ...deleted].some((guid) => name.includes(guid)) ||
      (folderVersion === -1 && name.startsWith("folder "));
    const settled = (table: Snapshot) => Object.entries(table).filter(([name]) => !isWaiting(name));
    expect(Object.fromEntries(settled(local)), `${this.name} says it has synced`).toEqual(
      Object.fromEntries(settled(server)),
    );
  }

  private restartWorker(): void {
    this.worker.stop();
    this.worker = this.newWorker();
  }

  /** The folders that a count adds or removes are changes like a user's, and the judge has to hear of them. */
  private newWorker(): TestWorker {
    const worker = new TestWorker(this.page.machine, this.line.send);
    worker.aroundCount = async (kbGuid, count) => {
      if (kbGuid !== this.page.kbGuid || !this.keepsLists) return count();
      const before = await localFolders(this.page);
      await count();
      const after = await localFolders(this.page);
      for (const location of difference(after, before))
        this.judge.record(unit.folder(kbGuid, location), this.name, "yes");
      for (const location of difference(before, after))
        this.judge.record(unit.folder(kbGuid, location), this.name, null);
    };
    return worker;
  }
}
