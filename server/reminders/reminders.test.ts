import { randomUUID } from "node:crypto";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { TEST_COST } from "../accounts/passwords.ts";
import type { User } from "../accounts/Users.ts";
import { provideDocuments } from "../editing/mountEditing.ts";
import { outputLog } from "../Log.ts";
import { Services } from "../Services.ts";
import { REMIND_LATE, REMINDERS } from "../store/schema.ts";
import { findReminders } from "./findReminders.ts";

const HOUR_MS = 3_600_000;
const NOW = Date.now();

const box = (type: string, fields: object) => ({ insert: " ", attributes: { box: true, type, ...fields } });
const date = (hours: number, fields: object = {}) =>
  box("calendar", { id: "_date", date: NOW + hours * HOUR_MS, time: true, reminder: "on-time", ...fields });
const mention = (mentionId: string) => box("mention", { id: `_${mentionId}`, mentionId, text: "" });
const task = (boxes: object[], fields: object = {}) => {
  const text = [{ insert: "Call the dentist " }, ...boxes];
  return { id: "_task", type: "list", checkbox: "unchecked", text, ...fields };
};
const documentOf = (...tasks: object[]) => {
  const title = { id: "_title", type: "text", heading: 1, text: [{ insert: "Plan" }] };
  return { blocks: [title, ...tasks], comments: {}, meta: {} };
};

/** A group's note, and a clock that tests move. */
class GroupNote {
  private constructor(
    private readonly dataDir: string,
    public services: Services,
    private editing: { close(): Promise<void> },
    readonly users: Record<"ann" | "bob" | "eve", User>,
    readonly kbGuid: string,
  ) {}

  /** Ann's, in which Bob may write. */
  static async create(tasks: object[], writer: "ann" | "bob" = "bob"): Promise<GroupNote> {
    vi.setSystemTime(NOW);
    const dataDir = await mkdtemp(join(tmpdir(), "orvella-reminders-"));
    const services = new Services(dataDir, outputLog, TEST_COST);
    const editing = provideDocuments(services).service;
    const register = (name: string) => services.users.register(`${name}@example.com`, "password");
    const users = { ann: await register("ann"), bob: await register("bob"), eve: await register("eve") };
    const { kbGuid } = services.kbs.createGroup(users.ann, { name: "Group" });
    services.kbs.setRole(kbGuid, users.bob.userGuid, 50);
    const note = new GroupNote(dataDir, services, editing, users, kbGuid);
    onTestFinished(async () => {
      vi.useRealTimers();
      await note.stop();
      await rm(dataDir, { recursive: true });
    });
    await note.write(tasks, writer);
    services.notes.createCoEdited(users.ann, kbGuid, { docGuid: "note", title: "Plan" });
    return note;
  }

  async write(tasks: object[], writer: "ann" | "bob" = "ann", cells: object = {}): Promise<void> {
    const { documents, texts } = this.services;
    const document = { ...documentOf(...tasks), ...cells };
    await documents.create(this.kbGuid, "note", document, this.users[writer].userGuid);
    await texts.readStale();
  }

  /** One more note. */
  async add(document: unknown, writer: User): Promise<void> {
    const { kbGuid } = this;
    const { documents, notes } = this.services;
    const docGuid = randomUUID();
    await documents.create(kbGuid, docGuid, document, writer.userGuid);
    notes.createCoEdited(writer, kbGuid, { docGuid, title: "Plan (copy)" });
  }

  setTrashed(trashed: boolean): void {
    const { notes, access } = this.services;
    notes.setTrashed(access.readAlsoInTrash(this.users.ann, this.kbGuid, "note"), trashed);
  }

  async restart(whileStopped = () => {}): Promise<void> {
    await this.stop();
    whileStopped();
    this.services = new Services(this.dataDir, outputLog);
    this.editing = provideDocuments(this.services).service;
  }

  /** Who has been reminded of what by then. */
  async remindedAt(hours: number): Promise<string[]> {
    vi.setSystemTime(NOW + hours * HOUR_MS);
    const { reminders, messages } = this.services;
    await reminders.sendDue();
    return Object.entries(this.users).flatMap(([name, user]) =>
      (messages.after(user, 0, 100) as { title: string }[]).map(({ title }) => `${name}: ${title}`),
    );
  }

  private async stop(): Promise<void> {
    await this.editing.close();
    await this.services.close();
  }
}

describe("a date on 10 March at 14:30 UTC, or only on that day,", () => {
  afterEach(() => vi.unstubAllEnvs());

  test.each([
    ["on-time", "UTC", "2027-03-10T14:30"],
    ["on-time", "Asia/Shanghai", "2027-03-10T14:30"],
    ["15minutes", "UTC", "2027-03-10T14:15"],
    ["2hours", "UTC", "2027-03-10T12:30"],
    ["1week", "UTC", "2027-03-03T14:30"],
    ["no-time-1day", "UTC", "2027-03-09T09:00"],
    ["no-time-1day", "Asia/Shanghai", "2027-03-09T01:00"],
    ["no-time-1day", "America/Los_Angeles", "2027-03-09T17:00"],
    ["no-time-1day", "UTC", "2027-03-09T17:00", -8],
    ["no-time-1day", "America/Los_Angeles", "2027-03-08T20:00", 13],
    ["no-time-1week", "UTC", "2027-03-03T09:00"],
    ["none", "UTC", undefined],
    ["whenever", "UTC", undefined],
  ])("with %s on a server in %s reminds at %s when set at UTC %s", (reminder, zone, moment, utcHours?: number) => {
    vi.stubEnv("TZ", zone);
    const utcOffset = utcHours && utcHours * 60;
    const time = !reminder.startsWith("no-time");
    const due = Date.parse(time ? "2027-03-10T14:30Z" : "2027-03-10T10:00Z");
    const [found] = findReminders(documentOf(task([date(0, { date: due, time, reminder, utcOffset })])));
    expect(found && new Date(found.moment).toISOString().slice(0, 16)).toBe(moment);
  });

  test.each([
    ["no-time-1day", "2027-03-09T08:59", "2027-03-09T09:00"],
    ["no-time-1day", "2027-03-09T09:01", "2027-03-10T09:00"],
    ["no-time-1week", "2027-03-05T12:00", "2027-03-10T09:00"],
    ["1day", "2027-03-10T11:30", "2027-03-10T14:30"],
  ])("with %s reminds once when it was set or moved at %s, at %s", (reminder, moved, moment) => {
    const time = !reminder.startsWith("no-time");
    const due = { date: Date.parse(time ? "2027-03-10T14:30Z" : "2027-03-10T10:00Z"), time, reminder, utcOffset: 0 };
    const set = Date.parse(`${moved}Z`);
    for (const times of [{ created: set }, { created: 0, modified: set }]) {
      const found = findReminders(documentOf(task([date(0, { ...due, ...times })])));
      expect(found.map((one) => new Date(one.moment).toISOString().slice(0, 16))).toEqual([moment]);
    }
  });
});

test("a date that no editor would write reminds nobody, and keeps no note from being read", () => {
  const strange = { toString: 1, valueOf: 1 };
  const dates = [{ id: strange }, { id: "" }, { id: "\0" }, { date: strange }, { date: 1e300 }, { reminder: strange }];
  const boxes = [...dates.map((fields) => date(5, fields)), box("mention", { mentionId: strange })];
  expect(findReminders(documentOf(task(boxes)))).toEqual([]);
});

test.each([
  { name: "who has set the date", boxes: () => [], reminded: ["bob"] },
  {
    name: "those whom the line mentions",
    boxes: ({ ann }: GroupNote["users"]) => [mention(ann.userGuid), mention(ann.userId)],
    reminded: ["ann"],
  },
  {
    name: "nobody who may not read the note",
    boxes: ({ eve }: GroupNote["users"]) => [mention(eve.userGuid)],
    reminded: ["bob"],
  },
  {
    name: "the owner, when who has set the date has left",
    boxes: () => [],
    leaves: true,
    reminded: ["ann"],
  },
])("reminds $name", async ({ boxes, leaves, reminded }) => {
  const note = await GroupNote.create([]);
  await note.write([task([date(5), ...boxes(note.users)])], "bob");
  await note.write([task([date(5), ...boxes(note.users)]), task([], { id: "_other" })], "ann");
  if (leaves) note.services.kbs.setRole(note.kbGuid, note.users.bob.userGuid, 10_000);
  expect(await note.remindedAt(4.9)).toEqual([]);
  expect(await note.remindedAt(5)).toEqual(reminded.map((name) => `${name}: Call the dentist`));
});

test("a reminder leads to its line, and comes in nobody's name, since anybody may have written there", async () => {
  const note = await GroupNote.create([]);
  await note.write([task([date(5), mention(note.users.bob.userGuid)])], "ann");
  await note.remindedAt(5);
  const nobody = { sender_guid: "", sender_id: "", sender_alias: "" };
  expect(note.services.messages.after(note.users.bob, 0, 100)).toMatchObject([
    { ...nobody, note: JSON.stringify({ blockId: "_task" }) },
  ]);
});

test("a line's id of a million letters doesn't come with its reminder", async () => {
  const note = await GroupNote.create([]);
  await note.write([task([date(5)], { id: "a".repeat(1e6) })], "ann");
  await note.remindedAt(5);
  expect(JSON.stringify(note.services.messages.after(note.users.ann, 0, 100)).length).toBeLessThan(2000);
});

test("a date alone in a table's cell reminds of its row", async () => {
  const cells = ["What", "When", "Where", "Dentist", "", "Main Street"].map((words, i) => {
    const text = [{ insert: words }, ...(words ? [] : [date(5)])];
    return [`c${i}`, [{ id: `t${i}`, type: "text", text }]] as const;
  });
  const note = await GroupNote.create([]);
  const table = { id: "_table", type: "table", rows: 2, cols: 3, children: cells.map(([id]) => id) };
  await note.write([table], "bob", Object.fromEntries(cells));
  expect(await note.remindedAt(5)).toEqual(["bob: Dentist, Main Street"]);
});

describe("of a note with two alike lines and its copy,", () => {
  test.each([
    { name: "one reminds", change: (words: string) => words, reminded: ["bob: Call the dentist"] },
    {
      name: "both do when the copy's line was changed",
      change: (words: string) => words.replace("dentist", "bank"),
      reminded: ["bob: Call the dentist", "bob: Call the bank"],
    },
  ])("$name", async ({ change, reminded }) => {
    const note = await GroupNote.create([task([date(5)]), task([date(5, { id: "_alike" })])]);
    const text = JSON.stringify(note.services.documents.read(note.kbGuid, "note"));
    await note.add(JSON.parse(change(text)), note.users.bob);
    expect(await note.remindedAt(5)).toEqual(reminded);
  });
});

test("nobody is flooded by others, whose dates hold back none of one's own", async () => {
  const note = await GroupNote.create([]);
  const { bob } = note.users;
  const datesOf = (writer: string) => Array.from({ length: 30 }, (_, i) => date(4 + i / 60, { id: `_${writer}${i}` }));
  await note.write([task([...datesOf("ann"), mention(bob.userGuid)])], "ann");
  await note.add(documentOf(task(datesOf("bob"))), bob);
  expect(await note.remindedAt(5)).toHaveLength(20 + 30);
});

const ONCE = ["bob: Call the dentist"];
type Change = (note: GroupNote) => unknown;

test.each<{ name: string; change: Change; at5: string[]; at9: string[] }>([
  { name: "done", change: (note) => note.write([task([date(5)], { checkbox: "checked" })]), at5: [], at9: [] },
  { name: "deleted", change: (note) => note.write([]), at5: [], at9: [] },
  { name: "moved", change: (note) => note.write([task([date(8)])]), at5: [], at9: ONCE },
  { name: "moved into the past", change: (note) => note.write([task([date(-1)])]), at5: [], at9: [] },
  { name: "in a deleted note", change: (note) => note.setTrashed(true), at5: [], at9: [] },
  {
    name: "in a restored note",
    change: (note) => [true, false].forEach((trashed) => note.setTrashed(trashed)),
    at5: ONCE,
    at9: ONCE,
  },
  { name: "still there", change: () => {}, at5: ONCE, at9: ONCE },
  {
    name: "in a note whose writer typed on meanwhile",
    change: async (note) => {
      await note.write([]);
      vi.setSystemTime(NOW + 5 * HOUR_MS + 5000);
      await note.write([task([date(5)])]);
    },
    at5: ONCE,
    at9: ONCE,
  },
])("a date that is $name by then", async ({ change, at5, at9 }) => {
  const note = await GroupNote.create([task([date(5)])]);
  await change(note);
  expect(await note.remindedAt(5)).toEqual(at5);
  note.setTrashed(false);
  const { texts, access } = note.services;
  texts.read(access.read(note.users.ann, note.kbGuid, "note"), true);
  await note.restart();
  expect(await note.remindedAt(9)).toEqual(at9);
});

test("a line that is cut out and pasted right after it has reminded does so no more", async () => {
  const note = await GroupNote.create([task([date(5)])]);
  expect(await note.remindedAt(5)).toEqual(ONCE);
  await note.write([task([date(5, { id: "_pasted" })])], "bob");
  expect(await note.remindedAt(5.01)).toEqual(ONCE);
});

test("one that can't be sent holds up no other", async () => {
  const note = await GroupNote.create([task([date(4)])]);
  await note.add(documentOf(task([date(5, { id: "_later" })])), note.users.bob);
  vi.spyOn(note.services.documents, "boxAuthors").mockRejectedValueOnce(new Error("damaged"));
  expect(await note.remindedAt(5)).toEqual(ONCE);
});

test("what fell due in a weekend without the server still comes, and nothing older", async () => {
  const note = await GroupNote.create([task([date(5)]), task([date(40, { id: "_later" })])]);
  // Written in the last moment before it stops.
  const { documents } = note.services;
  const last = [task([date(5)]), task([date(40, { id: "_later" })]), task([date(41, { id: "_last" })])];
  await documents.create(note.kbGuid, "note", documentOf(...last), note.users.bob.userGuid);
  await note.restart(() => vi.setSystemTime(NOW + 100 * HOUR_MS));
  await note.services.texts.readStale();
  expect(await note.remindedAt(100)).toEqual([...ONCE, ...ONCE]);
});

test("after an update, the dates that were there before remind from then on", async () => {
  const note = await GroupNote.create([]);
  vi.setSystemTime(NOW - 48 * HOUR_MS);
  await note.write([task([date(-5)]), task([date(5, { id: "_later" })])], "bob");
  for (const table of ["reminders", "remindedPeople"]) note.services.db.run(`DROP TABLE ${table}`);
  note.services.db.migrate("again", [REMINDERS]);
  expect(await note.remindedAt(1)).toEqual([]);
  expect(await note.remindedAt(5)).toEqual(ONCE);
});

test("after an update, dates that were set too late for an early reminder remind when they are due, and old ones don't", async () => {
  const note = await GroupNote.create([]);
  vi.setSystemTime(NOW - 30 * HOUR_MS);
  const late = { reminder: "1day", created: NOW - 20 * HOUR_MS };
  const missed = date(-2, { id: "_missed" });
  await note.write([task([date(-5, late)]), task([date(3, { ...late, id: "_later" })]), task([missed])], "bob");
  const { db, texts, access } = note.services;
  // As an older version has left them, which was off in the last hours.
  db.run("UPDATE reminders SET moment = moment - 86400000, isSent = 1 WHERE boxId != '_missed'");
  db.migrate("again", [REMIND_LATE]);
  expect(await note.remindedAt(1)).toEqual(ONCE);
  texts.read(access.read(note.users.ann, note.kbGuid, "note"), true);
  expect(await note.remindedAt(2)).toEqual(ONCE);
  expect(await note.remindedAt(5)).toEqual([...ONCE, ...ONCE]);
});
