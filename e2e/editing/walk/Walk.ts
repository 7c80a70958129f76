import { deepStrictEqual, ok } from "node:assert";
import { LEFT_TOO_LATE } from "../../../brindle/src/ot/bringUpLeftSteps.ts";
import { giveUpCopy } from "../../../brindle/src/ot/offline/giveUpCopy.ts";
import { decodeDocData } from "../../../brindle/src/ot/offline/OfflineDb.ts";
import type { DocData } from "../../../commons/index.ts";
import { Judge, type KeptDoc } from "./Judge.ts";
import { Machine } from "./Machine.ts";
import { Network, NOTE } from "./Network.ts";
import { Page } from "./Page.ts";
import { Random } from "./Random.ts";
import { VirtualClock } from "./VirtualClock.ts";

const DAY_MS = 86_400_000;
const DB_ID = `${NOTE.kbGuid}:${NOTE.docGuid}`;
const OWNER = { userId: "owner", displayName: "Owner" };
/** Long enough for a silent socket to be noticed and for the longest retry. */
const CALM_MS = 240_000;
/** Log lines that mean the client had to fall back on a safety net. */
const ALARMS =
  /differed|cannot follow|do not fit|does not fit|cannot transform|listener|refused them|incomplete|ERR_OT|cannot use/;

/** Among them those that a history brings about which is not the one that the client knows. */
const FOREIGN_HISTORY = /differed|cannot follow|do not fit|does not fit|cannot transform|incomplete/;

/** How often each kind of step happened. */
export type Tally = Map<string, number>;

/** People on several machines work on one note while everything around them fails, all drawn from one seed. */
class Walk {
  private readonly judge: Judge;
  private readonly network: Network;
  private readonly machines: Machine[];
  private pages: Page[] = [];
  private ids = 0;
  /** The promise does not cover a page that ends while its disk takes nothing. */
  private readonly diskTroubleUntil = new Map<Machine, number>();
  private restoreBackup: (() => void) | undefined;
  /** The server has come back from a backup, and has gone on from there. */
  private hasForeignHistory = false;

  constructor(
    private readonly clock: VirtualClock,
    private readonly random: Random,
    private readonly tally: Tally,
    private readonly arranges: boolean,
  ) {
    this.judge = new Judge(!arranges);
    this.network = new Network(clock, random);
    this.machines = Array.from(
      { length: 2 + random.below(3) },
      (_, index) => new Machine(`user${index}`, this.network, index === 1 ? DAY_MS : 0, index === 2),
    );
  }

  async run(steps: number): Promise<void> {
    const { random, clock } = this;
    const start: DocData = { blocks: [{ id: "_first", type: "text", text: [] }], comments: {} };
    const [creator] = this.machines;
    if (creator && random.chance(30)) await creator.openDb().createDoc(DB_ID, start);
    else this.network.startService().replace(NOTE, start, OWNER);
    for (const machine of this.machines) this.open(machine);

    const faultPercent = random.pick([3, 10, 25]) ?? 0;
    const luck = random.below(100);
    const [restores, turnsDown] = [luck < 20, luck >= 10 && luck < 50];
    for (let step = 0; step < steps; step++) {
      const kind = random.chance(faultPercent) ? this.disturb(restores, turnsDown) : random.pick(this.pages)?.act();
      if (kind) this.tally.set(kind, (this.tally.get(kind) ?? 0) + 1);
      await clock.runFor(random.below(random.pick([1, 20, 20, 150, 150, 1500]) ?? 0));
      for (const page of this.pages) page.checkScreen();
    }
    await this.calmDown();
    await this.check();
    this.network.close();
  }

  /** Some faults the walk itself brings about, and the client is right to report them. */
  isAlarm(line: string): boolean {
    const isToBeExpected = line.endsWith("The disk is full") || (this.hasForeignHistory && FOREIGN_HISTORY.test(line));
    return ALARMS.test(line) && !isToBeExpected;
  }

  private open(machine: Machine): void {
    this.pages.push(new Page(machine, this.network, this.judge, () => `_${++this.ids}`, this.arranges));
  }

  private end(page: Page, how: "kill" | "close"): void {
    page[how]();
    this.pages = this.pages.filter((other) => other !== page);
  }

  private disturb(restores: boolean, turnsDown: boolean): string | undefined {
    const { random, network, clock } = this;
    const machine = random.pick(this.machines);
    if (!machine) return undefined;
    const pages = this.pages.filter((page) => page.machine === machine);
    const page = random.pick(pages);
    const socket = page?.process.sockets.at(-1);
    const mayEnd = clock.now > (this.diskTroubleUntil.get(machine) ?? 0);
    if (turnsDown && random.chance(15)) return this.turnDown(machine.userId);
    const isStuck = page?.isStuck || (page?.isReadOnly && network.permissionOf(machine.userId) === "w");
    const roll = random.below(100);

    if (!page || (roll < 12 && pages.length < 3)) {
      this.open(machine);
      return "open a page";
    }
    if (mayEnd && (isStuck || roll < 20)) {
      this.end(page, "close");
      this.open(machine);
      return "reload a page";
    }
    if (mayEnd && roll < 25) {
      page.act();
      this.pages = this.pages.filter((other) => other !== page);
      clock.after(random.below(60), () => page.announceEnd());
      // Its script may go on for a moment.
      clock.after(60 + random.below(200), () => page.kill());
      this.open(machine);
      return "close a window";
    }
    if (mayEnd && roll < 36) {
      for (const victim of roll < 31 ? [page] : pages) this.end(victim, "kill");
      if (random.chance(70)) this.open(machine);
      return roll < 31 ? "kill a page" : "kill a browser";
    }
    if (roll < 50 || !machine.isOnline) {
      machine.setOnline(!machine.isOnline);
      // A short gap may leave the sockets alive.
      if (!machine.isOnline && random.chance(70)) for (const { process } of pages) process.sockets.at(-1)?.close();
      return machine.isOnline ? "go online" : "go offline";
    }
    if (roll < 56 || !network.service) {
      if (network.service) {
        void clock.holdFor(network.service.storage.pack(NOTE));
        network.killService();
      } else network.startService();
      clock.after(random.below(4000), () => network.startService());
      return "restart the server";
    }
    if (roll < 60) {
      network.tokenGeneration++;
      return "expire the tokens";
    }
    if (roll < 63) {
      machine.isDiskFull = true;
      clock.after(random.below(2000), () => (machine.isDiskFull = false));
      this.diskTroubleUntil.set(machine, clock.now + 10_000);
      return "fill the disk";
    }
    if (roll < 68 && restores) return this.restore();
    if (!socket) return undefined;
    if (roll < 73) {
      socket.onWriteSent = () => {
        if (!this.pages.includes(page) || this.diskTroubleUntil.has(machine)) return;
        this.end(page, "kill");
        this.open(machine);
      };
      for (let edit = 0; edit < 3; edit++)
        clock.after(random.below(100), () => this.pages.includes(page) && page.act());
      return "kill a page as it sends";
    }

    if (roll < 82) socket.down.isBroken = true;
    else if (roll < 90) socket.up.freeAt = clock.now + 1000 + random.below(8000);
    else socket.goSilent();
    page.act();
    if (random.chance(90)) clock.after(random.below(1000), () => socket.drop());
    return roll < 82 ? "lose answers" : roll < 90 ? "delay requests past a reconnection" : "lose requests";
  }

  private restore(): string | undefined {
    const service = this.network.startService();
    const data = service.versions.dataAt(NOTE, 1 + this.random.below(service.storage.read(NOTE).v));
    if (!data) return undefined;
    this.judge.restored(data, service.storage.readOps(NOTE, 0, Infinity));
    service.replace(NOTE, { ...data, meta: { epoch: this.judge.epoch } }, OWNER);
    if (this.restoreBackup) this.restoreBackup = this.network.backUp();
    return "restore a version";
  }

  /** The service takes somebody's edits no more, or nobody's, or it comes back without the last ones. */
  private turnDown(userId: string): string {
    const { random, network } = this;
    const roll = random.below(3);
    if (roll === 2 && !this.restoreBackup) {
      this.restoreBackup = network.backUp();
      return "back up the server";
    }
    const everybody = this.machines.map((machine) => machine.userId);
    for (const each of roll === 0 ? [userId] : everybody) this.judge.overruled.add(each);
    if (roll === 0) {
      if (network.readers.delete(userId) || network.outsiders.delete(userId)) return "give a right back";
      const isRemoved = random.chance(50);
      (isRemoved ? network.outsiders : network.readers).add(userId);
      return isRemoved ? "remove somebody" : "take a right away";
    }
    if (roll === 1) {
      network.isTrashed = !network.isTrashed;
      return network.isTrashed ? "move to the trash" : "recover from the trash";
    }
    this.restoreBackup?.();
    this.restoreBackup = undefined;
    this.hasForeignHistory = true;
    return "restore a backup";
  }

  private async calmDown(): Promise<void> {
    const { storage } = this.network.startService();
    this.network.failingRequestPercent = 0;
    // Somebody must be able to bring back a note that is younger than the backup.
    if (this.judge.overruled.size > 0 && (!storage.has(NOTE) || this.random.chance(50))) {
      this.network.isTrashed = false;
      this.network.readers.clear();
      this.network.outsiders.clear();
    }
    for (const machine of this.machines) machine.setOnline(true);
    const givingUp = await this.giveUpCopies();
    // Twice: a note that was created offline can be opened by the others only when it has reached the service.
    for (let round = 0; round < 2; round++) {
      await this.clock.runFor(40_000);
      for (const page of this.pages.filter(({ isStuck }) => isStuck)) this.end(page, "close");
      for (const machine of this.openMachines)
        if (!this.pages.some((page) => page.machine === machine)) this.open(machine);
      await this.clock.runFor(round === 0 ? CALM_MS : 40_000);
    }
    // Their databases don't go by our clock.
    await Promise.all(givingUp);
  }

  /** Of those who may still open the note. */
  private get openMachines(): Machine[] {
    return this.machines.filter(({ userId }) => !this.network.outsiders.has(userId));
  }

  /** As the application does it for notes that its user can't open any more. Tells when each is given up. */
  private async giveUpCopies(): Promise<Promise<void>[]> {
    const isOpen = ({ machine }: Page) => this.openMachines.includes(machine);
    for (const page of this.pages.filter((each) => !isOpen(each))) this.end(page, "close");
    await this.clock.runFor(20_000);
    return this.machines
      .filter((machine) => !this.openMachines.includes(machine))
      .map((machine) => giveUpCopy(DB_ID, machine.startProcess().host, machine.openDb()));
  }

  private async readKeptDocs(): Promise<KeptDoc[]> {
    const isCalm = this.judge.epoch === 0 && this.judge.overruled.size === 0;
    const docs = this.machines.map(async (machine) => {
      const rows = await machine.openDb().getSetAside();
      return rows.map(({ data, setAside }) => {
        const doc = decodeDocData(data);
        ok(doc && (!isCalm || setAside?.reason === LEFT_TOO_LATE), `set aside for no reason: ${setAside?.reason}`);
        return { userId: machine.userId, data: doc };
      });
    });
    return (await Promise.all(docs)).flat();
  }

  private async check(): Promise<void> {
    // Read by a new service, so that it is what the database holds.
    this.network.killService();
    const { data, v } = this.network.startService().storage.read(NOTE);
    ok(data, "the server has no note");
    deepStrictEqual(this.judge.findFaults(data, await this.readKeptDocs(), this.network.outsiders), []);
    for (const page of this.pages) {
      page.checkScreen();
      deepStrictEqual(page.doc.data, data, `a page of ${page.machine.userId} differs from the server`);
    }
    for (const machine of this.openMachines) {
      const db = machine.openDb();
      const row = await db.getDoc(DB_ID);
      const stored = {
        data: row && decodeDocData(row.data),
        ver: row?.ver,
        syncVer: row?.syncVer,
        ops: await db.getOps(DB_ID),
      };
      deepStrictEqual(
        stored,
        { data, ver: v, syncVer: v, ops: [] },
        `the database of ${machine.userId} differs from the server`,
      );
    }
  }
}

/**
 * Throws when the walk of this seed ends with anything lost, doubled, misplaced or different.
 * @param arranges People also move, join and split lines.
 */
export async function walk(seed: number, steps: number, arranges = false, tally: Tally = new Map()): Promise<void> {
  const clock = new VirtualClock();
  const log: string[] = [];
  const { debug, warn, error } = console;
  const record = (...parts: unknown[]) => void log.push(parts.map(String).join(" "));
  Object.assign(console, { debug: record, warn: record, error: record });
  const uninstall = clock.install();
  const current = new Walk(clock, new Random(seed), tally, arranges);
  const findAlarms = () => log.filter((line) => current.isAlarm(line));
  try {
    await current.run(steps);
    deepStrictEqual(findAlarms(), []);
  } catch (cause) {
    const alarms = findAlarms().slice(0, 5);
    throw new Error([`Seed ${seed} failed; the log ended with:`, ...alarms, ...log.slice(-8)].join("\n  "), { cause });
  } finally {
    uninstall();
    Object.assign(console, { debug, warn, error });
  }
}
