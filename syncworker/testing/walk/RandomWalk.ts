import { expect } from "vitest";
import { BizUserRole, GroupUserRole, OrvSdkError } from "../../../sdk/index.ts";
import { deviceStorage } from "../../../sdk/testing/deviceStorage.ts";
import { bytesOf } from "../../../sdk/testing/notes.ts";
import { signUp } from "../../../sdk/testing/TestDevice.ts";
import { TestMachine } from "../../../sdk/testing/TestMachine.ts";
import { CERT_PASSWORD, Edits, pictureLine, writePage } from "./Edits.ts";
import { type Fault, UNSENDABLE } from "./FaultyLine.ts";
import { Judge } from "./Judge.ts";
import { Random } from "./Random.ts";
import { WalkDevice } from "./WalkDevice.ts";

const DAY_MS = 86_400_000;

const STEPS = {
  edit: 50,
  sync: 18,
  faultySync: 14,
  race: 8,
  finishSync: 5,
  network: 4,
  restart: 2,
  expire: 1,
  signOut: 1,
  password: 1,
};
const FAULTS = { cut: 2, lost: 3, doubled: 2, late: 5, killed: 3 };
const EDITS = {
  createNote: 4,
  saveBody: 8,
  failToSave: 2,
  changeRecord: 8,
  readNote: 4,
  switchTop: 2,
  switchProtection: 3,
  deleteNote: 2,
  recoverNote: 1,
  saveAttachment: 4,
  deleteAttachment: 1,
  createTag: 2,
  renameTag: 2,
  deleteTag: 1,
  createFolder: 2,
  changeFolder: 2,
  switchFavorite: 2,
};

type Edit = keyof typeof EDITS;

/** Chance alone would seldom hit the moment between a request and its answer with an edit of the same object. */
const RACES: [first: Edit, path: string, second?: Edit][] = [
  ["changeRecord", "/note/upload"],
  ["changeRecord", "/note/upload", "deleteNote"],
  ["changeRecord", "/note/list"],
  ["saveBody", "/object/upload"],
  ["saveBody", "/object/upload", "switchProtection"],
  ["saveBody", "/note/list", "changeRecord"],
  ["saveBody", "/note/list", "deleteNote"],
  ["saveBody", "/note/download"],
  ["switchProtection", "/note/list", "saveBody"],
  ["deleteNote", "/deleted/list", "saveBody"],
  ["switchTop", "/param/upload"],
  ["switchTop", "/param/list"],
  ["saveAttachment", "/object/upload"],
  ["saveAttachment", "/attachment/list"],
  ["renameTag", "/tag/upload"],
  ["renameTag", "/tag/list"],
  ["renameTag", "/tag/list", "deleteTag"],
  ["createFolder", "PUT "],
  ["createFolder", "/kv/value"],
  ["switchFavorite", "PUT "],
  ["switchFavorite", "/kv/value"],
];

/** Offline, a changed password, and a note or picture that the server no longer has: a page shows these, and goes on. */
const EXCUSES = [600, 31002, 2004];

/**
 * Two devices of one user and one of a colleague change a personal and a team knowledge base at random, while their
 * syncs are cut off, lose answers and are killed. The colleague uses the computer of the first device, so that one
 * cache holds the files of both users. One device's clock is a day fast, and one picture can't be sent.
 * After each step the judge checks the device; at the end all must equal the server.
 */
export class RandomWalk {
  private readonly random: Random;
  private readonly judge = new Judge();
  private readonly attachments = new Map<string, Set<string>>();
  private readonly diary: string[] = [];
  private devices: WalkDevice[] = [];
  private clockOffsetMs = 0;

  constructor(
    private readonly serverUrl: string,
    private readonly seed: number,
  ) {
    this.random = new Random(seed);
  }

  async run(steps: number): Promise<void> {
    const { now } = Date;
    Date.now = () => now() + this.clockOffsetMs;
    try {
      const expectUnsendableArrived = await this.setUp();
      for (let step = 0; step < steps; step++) await this.step();
      await this.settle();
      await expectUnsendableArrived();
    } catch (failure) {
      if (failure instanceof Error)
        failure.message += `\nThe last steps of seed ${this.seed}:\n${this.diary.slice(-30).join("\n")}`;
      throw failure;
    } finally {
      Date.now = now;
      for (const device of this.devices) device.dispose();
    }
  }

  private async setUp(): Promise<() => Promise<void>> {
    const ann = await signUp(this.serverUrl);
    const { caches } = ann.machine.storage;
    const bob = await signUp(this.serverUrl, new TestMachine({ ...deviceStorage(), caches }));
    await ann.kb.certApi.initCert(CERT_PASSWORD, "");
    const { bizGuid } = await ann.user.bizApi.createBiz("Team", "", "");
    const { kbGuid: team } = await ann.user.bizApi.createKb(bizGuid, "Group", true, false);
    await ann.user.bizApi.addBizUsers(bizGuid, BizUserRole.GROUP_USER, [bob.login.userId]);
    const desk = new WalkDevice("desk", ann, ann.login, [ann.kbGuid, team], this.judge);
    const laptop = new WalkDevice("laptop", await ann.signInElsewhere(), ann.login, desk.kbGuids, this.judge);
    await (await desk.kb(team)).kbMemberApi.addOrPutKbUser(GroupUserRole.SUPER, [{ userId: bob.login.userId }]);
    await laptop.page.userContainer.get("settings.service").setPersonalSyncSettings("all");
    this.devices = [desk, laptop, new WalkDevice("colleague", bob, bob.login, [team], this.judge)];
    for (const device of this.devices) expect(await device.sync()).toBe(true);

    const html = writePage("", [pictureLine(UNSENDABLE)]);
    const bytes = bytesOf(UNSENDABLE);
    const fields = {
      kbGuid: team,
      title: UNSENDABLE,
      category: "/",
      html,
      resources: [{ name: UNSENDABLE, buffer: bytes }],
    };
    const { docGuid } = await (await desk.kb(team)).docApi.createDoc(fields);
    desk.line.refusesFile = true;
    return async () => {
      const { docApi } = await laptop.kb(team);
      expect(await docApi.getHtml(docGuid)).toBe(html);
      expect(await docApi.getAllResources(docGuid)).toEqual([{ name: UNSENDABLE, buffer: bytes }]);
    };
  }

  private async step(): Promise<void> {
    const device = this.random.pick(this.devices);
    const kbGuid = this.random.pick(device?.kbGuids ?? []);
    OrvSdkError.assert(device && kbGuid);
    const step = this.random.weighted(STEPS);
    this.clockOffsetMs = device.name === "laptop" ? DAY_MS : 0;
    const tell = (detail: unknown = "") =>
      this.diary.push(`${this.judge.now()} ${device.name} ${kbGuid.slice(0, 4)} ${step} ${JSON.stringify(detail)}`);

    if (step === "edit") {
      const edit = this.random.weighted(EDITS);
      tell(edit);
      await this.edit(device, kbGuid, edit);
    } else if (step === "race") {
      const race = this.random.pick(RACES);
      tell(race);
      if (race) await this.race(device, device.kbGuids[0] ?? kbGuid, ...race);
    } else if (step === "sync" || step === "faultySync") {
      const fault = step === "sync" ? undefined : this.pickFault();
      const full = this.random.oneIn(2);
      tell({ full, ...fault });
      await device.sync(fault, full ? undefined : kbGuid, this.random.below(3));
    } else {
      tell();
      await this.disturb(device, step);
    }
    await device.checkRecords();
  }

  private async edit(device: WalkDevice, kbGuid: string, edit: Edit, focused = false): Promise<void> {
    const edits = await this.edits(device, kbGuid);
    edits.focused = focused;
    await edits[edit]().catch((failure: unknown) => {
      if (!(failure instanceof OrvSdkError && EXCUSES.includes(failure.code))) throw failure;
    });
  }

  /** One device changes an object, and this one changes it again while the first change is on its way. */
  private async race(device: WalkDevice, kbGuid: string, first: Edit, path: string, second = first): Promise<void> {
    const others = this.devices.filter((other) => other !== device && other.kbGuids.includes(kbGuid));
    // Only lists that travel whole are put.
    const ownUpload = /upload|PUT/.test(path);
    const author = ownUpload ? device : (this.random.pick(others) ?? device);
    for (const { page } of [author, device]) page.machine.online = true;
    if (!ownUpload) await device.sync();
    await this.edit(author, kbGuid, first, true);
    if (author !== device) await author.sync();
    await device.sync({ kind: "late", after: 0, path });
    await this.edit(device, kbGuid, second, true);
    if (this.random.oneIn(2)) return;
    await device.finishStalledSync();
    await device.checkRecords();
    await device.sync();
  }

  private async disturb(
    device: WalkDevice,
    step: Exclude<keyof typeof STEPS, "edit" | "race" | "sync" | "faultySync">,
  ): Promise<void> {
    switch (step) {
      case "finishSync":
        return device.finishStalledSync();
      case "network":
        device.page.machine.online = !device.page.machine.online || this.random.oneIn(2);
        return;
      case "restart":
        return device.restart();
      case "signOut":
        return device.signOutAndIn();
      case "expire":
        await device.page.control("expire-tokens");
        return;
      case "password":
        device.login.password = `password ${this.judge.now()}`;
        await device.page.control("set-password", { password: device.login.password });
    }
  }

  private pickFault(): Fault {
    const path = this.random.oneIn(4) ? "" : "/ks/";
    return { kind: this.random.weighted(FAULTS), after: this.random.below(path ? 7 : 12), path };
  }

  /** Ends all faults and lets every device sync until nothing is left to send. */
  private async settle(): Promise<void> {
    this.diary.push("settling");
    for (const device of this.devices) {
      device.page.machine.online = true;
      device.line.refusesFile = false;
      await device.finishStalledSync();
      // It fails, and leads to a new sign-in, when the password has been changed.
      await device.sync();
    }
    // Folders that a count adds in one round go up in the next, and come down in the last.
    for (let round = 0; round < 3; round++) {
      for (const device of this.devices) expect(await device.sync(), `${device.name} syncs`).toBe(true);
    }
    for (const device of this.devices) {
      await device.checkRecords();
      for (const kbGuid of device.kbGuids) await this.checkContents(device, kbGuid);
    }
  }

  private async checkContents(device: WalkDevice, kbGuid: string): Promise<void> {
    const { docApi, attachmentApi } = await device.kb(kbGuid);
    const edits = await this.edits(device, kbGuid);
    for (const note of await edits.notes()) {
      await edits.readNote(note);
      const readable = note.protected ? undefined : await docApi.getHtml(note.docGuid);
      expect((await device.server.html(kbGuid, note.docGuid)) || undefined).toBe(readable);
    }
    for (const { docGuid, attGuid, name } of await edits.attachments()) {
      const { data } = await attachmentApi.getAttachmentData(docGuid, attGuid);
      // Of two versions one has a number.
      expect(new TextDecoder().decode(data)).toBe(name.replace(/( \(\d+\))+$/, ""));
    }
  }

  private async edits(device: WalkDevice, kbGuid: string): Promise<Edits> {
    return new Edits(device, await device.kb(kbGuid), this.judge, this.random, (docGuid) => {
      const known = this.attachments.get(docGuid) ?? new Set<string>();
      this.attachments.set(docGuid, known);
      return known;
    });
  }
}
