import { assert, afterEach, beforeEach, describe, expect, onTestFinished, test } from "vitest";
import { OfflineConnection } from "../../brindle/src/ot/OfflineConnection.ts";
import type { OfflineDoc } from "../../brindle/src/ot/OfflineDoc.ts";
import { giveUpCopy } from "../../brindle/src/ot/offline/giveUpCopy.ts";
import { decodeDocData } from "../../brindle/src/ot/offline/OfflineDb.ts";
import { onTextSetAside } from "../../brindle/src/ot/offline/setAside.ts";
import { applySteps } from "../../brindle/src/ot/offline/steps.ts";
import { docData2Text, editTextOp, text2doc, type DocData } from "../../commons/index.ts";
import { Machine, type Process } from "./walk/Machine.ts";
import { Network, NOTE } from "./walk/Network.ts";
import { Random } from "./walk/Random.ts";
import { VirtualClock } from "./walk/VirtualClock.ts";

const OWNER = { userId: "owner", displayName: "Owner" };
const textOf = (data: DocData | null | undefined) => data && docData2Text(data);

function createNetwork(clock: VirtualClock, hasNote = true): Network {
  const network = new Network(clock, new Random(1));
  Object.assign(network, { slowestMs: 5, doubledPercent: 0, failingRequestPercent: 0 });
  if (hasNote) network.startService().replace(NOTE, text2doc("base"), OWNER);
  return network;
}

function createMachine(clock: VirtualClock): Machine {
  return new Machine("ann", createNetwork(clock), 0);
}

/** Ann's window on a note that says "base", at the real service over a simulated network. */
class Ann {
  readonly network: Network;
  readonly process: Process;
  readonly connection: OfflineConnection;
  readonly doc: OfflineDoc;
  readonly events: string[] = [];
  hasTokens = true;

  constructor(readonly machine: Machine) {
    this.network = machine.network;
    const auth = () => {
      const { userId } = machine;
      const [permission, token] = [this.network.permissionOf(userId), this.network.tokenFor(userId)];
      return { appId: NOTE.kbGuid, docId: NOTE.docGuid, userId, displayName: userId, permission, token };
    };
    const reAuth = () => (this.hasTokens ? Promise.resolve(auth()) : Promise.reject(new Error("503")));
    this.process = machine.startProcess();
    this.connection = new OfflineConnection("ws://service/note", reAuth, this.process.host);
    for (const name of ["writeForbidden", "writeConflictError", "notStored"] as const)
      this.connection.events.on(name, () => this.events.push(name));
    onTestFinished(onTextSetAside(() => this.events.push("textSetAside")));
    this.connection.init(auth());
    this.doc = this.connection.get(NOTE.kbGuid, NOTE.docGuid);
  }

  type(insert: string): void {
    this.doc.submitOp(editTextOp("blocks", 0, [{ insert }]));
  }

  /** In a new block, as the editor does it. */
  moveLine(): void {
    const [line] = this.doc.data?.blocks ?? [];
    this.doc.submitOp(["blocks", 1, { i: JSON.parse(JSON.stringify({ ...line, id: "_moved" })) as object }]);
    this.doc.submitOp(["blocks", 0, { r: true }]);
  }

  /** As when the window's frame is closed: what was typed last has no time to reach the disk. */
  closeWindow(): void {
    this.process.announceEnd();
    this.process.kill();
  }

  async outcome() {
    return {
      shown: textOf(this.doc.data),
      served: textOf(this.network.startService().storage.read(NOTE).data),
      setAside: (await this.machine.openDb().getSetAside()).map((row) => textOf(decodeDocData(row.data))),
    };
  }
}

let clock: VirtualClock;
let uninstall: () => void;
beforeEach(() => {
  clock = new VirtualClock();
  uninstall = clock.install();
});
afterEach(() => uninstall());

async function open(machine = createMachine(clock), waitMs = 3000): Promise<Ann> {
  const ann = new Ann(machine);
  void ann.doc.fetch();
  await clock.runFor(waitMs);
  return ann;
}

describe("what was written offline", () => {
  test.each([
    {
      name: "is set aside once when the writer may only read by now, and both editor and page are told",
      meanwhile: ({ network }: Ann) => void network.readers.add("ann"),
      served: "base",
      setAside: ["offline base"],
      events: ["writeForbidden", "textSetAside"],
    },
    {
      name: "is set aside when somebody went back to an earlier version",
      meanwhile: ({ network }: Ann) => void network.startService().revert(NOTE, 1, OWNER),
      served: "base",
      setAside: ["offline base"],
      events: ["textSetAside"],
    },
    {
      name: "is set aside, and the page told, also when the editor is closed before that",
      meanwhile: ({ network, connection }: Ann) => {
        void network.startService().revert(NOTE, 1, OWNER);
        connection.events.on("connected", () => void connection.end(true));
      },
      served: "base",
      setAside: ["offline base"],
      events: ["textSetAside"],
    },
    {
      name: "goes out although an edit before it was unsound",
      meanwhile: (ann: Ann) => {
        expect(() => ann.doc.submitOp(["blocks", 1, { i: { id: "_x" } }])).toThrow("not a valid document");
        ann.type("more ");
      },
      served: "more offline base",
      setAside: [],
      events: ["writeConflictError"],
    },
  ])("$name", async ({ meanwhile, served, setAside, events }) => {
    const ann = await open();
    ann.machine.setOnline(false);
    ann.type("offline ");
    await clock.runFor(3000);
    meanwhile(ann);
    ann.machine.setOnline(true);
    await clock.runFor(60_000);
    expect(await ann.outcome()).toEqual({ shown: served, served, setAside });
    expect(ann.events).toEqual(events);
  });
});

test("what a window left is set aside also when all that are open may only read", async () => {
  const ann = await open();
  ann.machine.setOnline(false);
  ann.type("offline ");
  ann.closeWindow();
  ann.network.readers.add("ann");
  const [reader] = [await open(ann.machine), await open(ann.machine)];
  ann.machine.setOnline(true);
  await clock.runFor(60_000);
  expect(await reader.outcome()).toEqual({ shown: "base", served: "base", setAside: ["offline base"] });
});

test("a note that is out of reach leaves its unsent text behind, down to a closed window's last keys", async () => {
  const ann = await open();
  ann.machine.setOnline(false);
  ann.type("stored ");
  await clock.runFor(1000);
  ann.type("last ");
  ann.closeWindow();
  const dbId = `${NOTE.kbGuid}:${NOTE.docGuid}`;
  void giveUpCopy(dbId, ann.machine.startProcess().host, ann.machine.openDb());
  await clock.runFor(1000);
  expect(await ann.outcome()).toMatchObject({ setAside: ["last stored base"] });
  expect(await ann.machine.openDb().getDoc(dbId)).toBeUndefined();
});

test("a note that was made offline goes out when its writer gets the right after a refusal", async () => {
  const network = createNetwork(clock, false);
  const machine = new Machine("ann", network, 0);
  await machine.openDb().createDoc(`${NOTE.kbGuid}:${NOTE.docGuid}`, text2doc("new"));
  network.readers.add("ann");
  const ann = await open(machine, 60_000);
  expect(await ann.outcome()).toEqual({ shown: "new", served: undefined, setAside: [] });
  network.readers.delete("ann");
  await clock.runFor(60_000);
  expect(await ann.outcome()).toEqual({ shown: "new", served: "new", setAside: [] });
});

test("words follow into a line that somebody else has moved offline, also when that window was closed since", async () => {
  const network = createNetwork(clock);
  const [ann, bob] = [await open(new Machine("ann", network, 0)), await open(new Machine("bob", network, 0))];
  ann.machine.setOnline(false);
  ann.moveLine();
  await clock.runFor(1000);
  void ann.connection.end(false);
  await clock.runFor(1000);
  bob.type("Bob's ");
  await clock.runFor(1000);

  const reopened = await open(ann.machine);
  ann.machine.setOnline(true);
  await clock.runFor(10_000);
  expect([textOf(reopened.doc.data), textOf(bob.doc.data)]).toEqual(["Bob's base", "Bob's base"]);
  expect(reopened.doc.data?.blocks[0]?.id).toBe("_moved");
});

test("words follow into a line whose mover was killed as the move went out", async () => {
  const network = createNetwork(clock);
  const [ann, bob] = [await open(new Machine("ann", network, 0)), await open(new Machine("bob", network, 0))];
  const [socket] = ann.process.sockets;
  assert(socket);
  // What goes out still arrives.
  Object.assign(socket, { onWriteSent: () => ann.process.kill(), goSilent() {} });
  socket.down.freeAt = clock.now + 1000;
  bob.type("Bob's ");
  await clock.runFor(100);
  ann.moveLine();
  await clock.runFor(1000);
  const reopened = await open(ann.machine);
  expect([textOf(reopened.doc.data), textOf(bob.doc.data)]).toEqual(["Bob's base", "Bob's base"]);
});

test("a server that came back from a backup costs no word that it had confirmed since, and makes one note of it", async () => {
  const ann = await open();
  const restore = ann.network.backUp();
  ann.type("newer ");
  await clock.runFor(3000);
  const otherDevice = await open(new Machine("ann", ann.network, 0));
  restore();
  await clock.runFor(60_000);
  expect(await ann.outcome()).toEqual({ shown: "base", served: "base", setAside: ["newer base"] });
  const idsOf = async ({ machine }: Ann) => (await machine.openDb().getSetAside()).map(({ id }) => id);
  expect(await idsOf(otherDevice)).toEqual(await idsOf(ann));
});

test("with a full disk everything goes out, and who types without a network is told once that it isn't stored", async () => {
  const ann = await open();
  ann.machine.setOnline(false);
  for (const word of ["1 ", "2 ", "3 "]) {
    ann.type(word);
    await clock.runFor(1000);
  }
  ann.machine.isDiskFull = true;
  ann.type("4 ");
  await clock.runFor(1000);
  ann.machine.setOnline(true);
  await clock.runFor(3000);
  ann.type("5 ");
  await clock.runFor(1000);
  expect(await ann.outcome()).toEqual({ shown: "5 4 3 2 1 base", served: "5 4 3 2 1 base", setAside: [] });
  expect(ann.events).toEqual(["notStored"]);

  // What has gone out is known again by a page that finds it unconfirmed on the disk.
  ann.process.kill();
  ann.machine.isDiskFull = false;
  const next = await open(ann.machine);
  expect(await next.outcome()).toEqual({ shown: "5 4 3 2 1 base", served: "5 4 3 2 1 base", setAside: [] });
});

test("edits that an earlier version has stored, without ids, go out once although the page that sends them can't note it", async () => {
  const machine = createMachine(clock);
  const { v: syncVer, data } = machine.network.startService().storage.read(NOTE);
  const steps = ["1 ", "2 "].map((insert) => ({ data: editTextOp("blocks", 0, [{ insert }]) }));
  const id = `${NOTE.kbGuid}:${NOTE.docGuid}`;
  const stored = applySteps(data ?? null, steps) as DocData;
  await machine.openDb().updateDoc({ id, ver: syncVer + 2, syncVer, data: stored, mtime: 1 }, steps, 0);
  machine.isDiskFull = true;
  const ann = await open(machine);
  expect(await ann.outcome()).toMatchObject({ shown: "2 1 base", served: "2 1 base" });
  ann.process.kill();
  machine.isDiskFull = false;
  expect(await (await open(machine)).outcome()).toEqual({ shown: "2 1 base", served: "2 1 base", setAside: [] });
});

test("what is typed without a pause goes out while the typing goes on", async () => {
  const ann = await open();
  for (let key = 0; key < 500; key++) {
    ann.type("x");
    await clock.runFor(4);
  }
  const { served } = await ann.outcome();
  expect(served?.length).toBeGreaterThan(400);
});

test("a document that is created again goes out with what is typed after it, and once", async () => {
  const ann = await open();
  ann.doc.del();
  ann.doc.create(text2doc("repaired"));
  ann.type("1 ");
  await clock.runFor(1000);
  expect(await ann.outcome()).toEqual({ shown: "1 repaired", served: "1 repaired", setAside: [] });
});

describe("the last words of a window that closes while another one writes reach the note,", () => {
  test.each([
    { name: "online", isOnline: true },
    { name: "offline", isOnline: false },
  ])("$name", async ({ isOnline }) => {
    // At some of these times the other window has the lock, at others it has only just written.
    for (let waitMs = 0; waitMs <= 120; waitMs += 10) {
      const closed = await open();
      const staying = await open(closed.machine);
      closed.machine.setOnline(isOnline);
      closed.type("1 ");
      await clock.runFor(waitMs);
      staying.type("2 ");
      await clock.runFor(waitMs);
      closed.type("3 ");
      closed.closeWindow();
      await clock.runFor(1000);
      closed.machine.setOnline(true);
      await clock.runFor(3000);
      const { shown, served, setAside } = await staying.outcome();
      expect(served?.split(" ").toSorted()).toEqual(["1", "2", "3", "base"]);
      expect([shown, setAside]).toEqual([served, []]);
    }
  });
});

test.each([
  { what: "is waited for while the service answers", isHanging: false, outcome: "base" },
  { what: "is given up soon when the service hangs", isHanging: true, outcome: "data is null after remote fetch" },
])("a long document that takes two minutes to arrive $what", async ({ isHanging, outcome }) => {
  const ann = new Ann(createMachine(clock));
  ann.connection.events.on("connected", () => {
    for (const { down } of ann.process.sockets) down.freeAt = clock.now + 120_000;
    if (isHanging) ann.network.fetch = () => new Promise(() => {});
  });
  let shown: unknown;
  ann.doc.fetch().then(
    () => (shown = textOf(ann.doc.data)),
    (error: Error) => (shown = error.message),
  );
  await clock.runFor(isHanging ? 35_000 : 125_000);
  expect(shown).toBe(outcome);
});

describe("a link ends, and another follows when", () => {
  test.each([
    {
      name: "no fresh token was to be had for a while",
      begin: (ann: Ann) => {
        ann.network.tokenGeneration++;
        ann.hasTokens = false;
      },
      end: (ann: Ann) => void (ann.hasTokens = true),
    },
    {
      name: "too many users were there",
      begin: ({ network }: Ann) => void (network.isCrowded = true),
      end: ({ network }: Ann) => void (network.isCrowded = false),
    },
  ])("$name", async ({ begin, end }) => {
    const ann = await open();
    const restart = () => {
      ann.network.killService();
      ann.network.startService();
    };
    begin(ann);
    restart();
    ann.type("1 ");
    await clock.runFor(120_000);
    expect(await ann.outcome()).toMatchObject({ shown: "1 base", served: "base" });
    end(ann);
    restart();
    await clock.runFor(40_000);
    expect(await ann.outcome()).toMatchObject({ shown: "1 base", served: "1 base" });
  });
});

describe("without its offline database a page opens the note from the service and sends what is typed, when", () => {
  test("the database refuses", async () => {
    const machine = createMachine(clock);
    machine.isDiskBroken = true;
    const ann = await open(machine, 10_000);
    ann.type("new ");
    await clock.runFor(3000);
    expect(await ann.outcome()).toMatchObject({ shown: "new base", served: "new base" });
    expect(ann.events).toEqual(["notStored"]);
  });

  test("another page cannot write and keeps the lock", async () => {
    const first = await open();
    first.machine.isDiskFull = true;
    first.type("first ");
    const second = await open(first.machine, 30_000);
    second.type("second ");
    await clock.runFor(3000);
    expect(await second.outcome()).toMatchObject({ shown: "second first base", served: "second first base" });
  });

  test.each([
    { name: "the note", close: (page: Ann) => void page.connection.end(true) },
    { name: "its window", close: (page: Ann) => page.closeWindow() },
  ])("and what it could not send before $name was closed is sent by the next one", async ({ close }) => {
    const machine = createMachine(clock);
    machine.isDiskBroken = true;
    const ann = await open(machine, 10_000);
    machine.setOnline(false);
    ann.type("offline ");
    await clock.runFor(3000);
    close(ann);
    machine.isDiskBroken = false;
    machine.setOnline(true);
    const next = await open(machine, 10_000);
    expect(await next.outcome()).toEqual({ shown: "offline base", served: "offline base", setAside: [] });
    expect(next.process.host.leftSteps.find(next.doc.dbId)).toEqual([]);
  });
});

test.each([15, 20])(
  "a window that closes with a full disk, %i ms after another opens, takes no further part in what others store",
  async (openedForMs) => {
    const closing = await open();
    const { machine } = closing;
    const staying = await open(machine);
    machine.isDiskFull = true;
    closing.type("1 ");
    await clock.runFor(3000);
    staying.type("2 ");
    const next = await open(machine, openedForMs);
    void closing.connection.end(true);
    await clock.runFor(60);
    machine.isDiskFull = false;
    await clock.runFor(10_000);
    expect(textOf(closing.doc.data)).toBe("1 base");
    expect(await next.outcome()).toEqual({ shown: "1 2 base", served: "1 2 base", setAside: [] });
  },
);
