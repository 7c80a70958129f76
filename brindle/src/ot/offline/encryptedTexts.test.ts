import { range } from "es-toolkit";
import { describe, expect, test } from "vitest";
import {
  deleteBlockOp,
  type DocBlock,
  type EmbedData,
  ENCRYPT_TEXT,
  insertBlockOp,
  updateBlockOp,
} from "../../../../commons/index.ts";
import { Service, Writer } from "../testing/Writer.ts";

const title: DocBlock = { id: "_title", type: "text", text: [{ insert: "Bank" }] };

function createNote(): Service {
  const embedData = { id: "own", ownerId: "ann", realText: "pin" };
  return new Service({
    blocks: [title, { id: "_0", type: "embed", embedType: ENCRYPT_TEXT, embedData }],
    comments: {},
  });
}

const readData = (blocks: readonly DocBlock[]) =>
  blocks.find(({ embedData }) => embedData)?.embedData as EmbedData | undefined;

/** One of the owner's devices. */
class Device extends Writer {
  get data(): EmbedData {
    return readData(this.doc.blocks) ?? {};
  }

  /** The texts that this device has kept in notes of their own. */
  get kept(): unknown[] {
    return this.setAside.map(({ blocks }) => readData(blocks)?.realText);
  }

  change(fields: EmbedData): void {
    const index = this.doc.blocks.findIndex(({ embedData }) => embedData);
    const block = this.doc.blocks[index] as DocBlock;
    this.submit(updateBlockOp("blocks", index, block, { ...block, embedData: { ...this.data, ...fields } }));
  }

  write(word: string): void {
    this.change({ realText: `${String(this.data.realText)} ${word}` });
  }

  protect(name: string): void {
    if (!this.data.hasPassword) this.change({ hasPassword: true, realText: `${name}(${String(this.data.realText)}` });
  }

  move(): void {
    const index = this.doc.blocks.findIndex(({ embedData }) => embedData);
    const copy = { ...(this.doc.blocks[index] as DocBlock), id: `_${Math.random()}` };
    this.submit(deleteBlockOp("blocks", index));
    this.submit(insertBlockOp("blocks", 1 - index, copy));
  }
}

function exchange(...devices: Device[]): void {
  for (let times = 0; times < 3; times++) {
    for (const device of devices) {
      device.receive();
      device.send();
    }
  }
}

describe("an encrypted text that two devices change without a network", () => {
  test.each<[string, (one: Device) => void, (other: Device) => void, object, string[]]>([
    ["a password and a text", (one) => one.protect("a"), (other) => other.write("!"), { realText: "a(pin" }, ["pin !"]],
    [
      "a password, and a text before it",
      (one) => one.write("!"),
      (other) => other.protect("b"),
      { realText: "b(pin" },
      ["pin !"],
    ],
    ["two passwords", (one) => one.protect("a"), (other) => other.protect("b"), { realText: "a(pin" }, ["b(pin"]],
    [
      "a password and a height",
      (one) => one.protect("a"),
      (other) => other.change({ height: 99 }),
      { realText: "a(pin", height: 99 },
      [],
    ],
    ["a password and a move", (one) => one.protect("a"), (other) => other.move(), { realText: "a(pin" }, []],
  ])("%s", (_, changeOne, changeOther, expected, kept) => {
    const note = createNote();
    const [one, other] = [new Device(note, "one"), new Device(note, "other")];
    changeOne(one);
    changeOther(other);
    exchange(one, other);
    for (const device of [one, other]) expect(device.data).toMatchObject({ hasPassword: true, ...expected });
    expect([...one.kept, ...other.kept]).toEqual(kept);
  });
});

test("a password stays on and no word is lost, whatever comes in which order", () => {
  for (const seed of range(1, 200)) {
    let state = seed * 48_271;
    const below = (bound: number) => (state = (state * 48_271) % 0x7fffffff) % bound;
    const note = createNote();
    const devices = ["one", "two", "three"].map((name) => new Device(note, name));
    const words: string[] = [];
    let isProtected = false;
    for (let step = 0; step < 25; step++) {
      const device = devices[below(3)] as Device;
      const kind = below(10);
      if (kind < 3) device.receive();
      else if (kind < 6) device.send();
      else if (kind === 6) device.protect(`key${step}`);
      else if (kind === 7) device.move();
      else device.write(words[words.push(`word${step}.`) - 1] ?? "");
      const { hasPassword } = readData(note.data.blocks) ?? {};
      expect(isProtected && !hasPassword, `seed ${seed}`).toBe(false);
      isProtected ||= Boolean(hasPassword);
    }
    exchange(...devices, ...devices);
    for (const { doc } of devices) expect(doc, `seed ${seed}`).toEqual(note.data);
    const texts = [note.data, ...devices.flatMap(({ setAside }) => setAside)]
      .map((doc) => JSON.stringify(doc))
      .join("");
    expect(
      words.filter((word) => !texts.includes(word)),
      `seed ${seed}`,
    ).toEqual([]);
  }
});
