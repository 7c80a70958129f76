import { existsSync } from "node:fs";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Readable } from "node:stream";
import { setImmediate as nextTurn } from "node:timers/promises";
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { provideDocuments } from "./editing/mountEditing.ts";
import { outputLog } from "./Log.ts";
import { attachmentFields } from "./notes/Attachments.ts";
import { noteFields } from "./notes/noteFields.ts";
import { Services } from "./Services.ts";

const HOUR_MS = 3_600_000;
const writer = { editorGuid: "", clientType: "", clientVersion: "" };

async function openServices() {
  const dataDir = await mkdtemp(join(tmpdir(), "orvella-services-"));
  const services = new Services(dataDir, outputLog);
  const { service } = provideDocuments(services);
  onTestFinished(async () => {
    vi.useRealTimers();
    await service.close();
    await services.close();
    await rm(dataDir, { recursive: true });
  });
  return { services, user: await services.users.register("ann@example.com", "password") };
}

function letTimePass(ms: number): void {
  vi.setSystemTime(Date.now() + ms);
}

test("tidying removes the files that nothing uses, and no other", async () => {
  const { services, user } = await openServices();
  const { files, uploads, users, notes } = services;
  const { kbGuid } = user;
  const target = (docGuid: string) => ({ user, kbGuid, docGuid });
  const stored = new Map<string, string>();
  const put = async (name: string) => {
    const { hash } = await files.put(Buffer.from(name));
    stored.set(name, files.path(hash));
    return hash;
  };
  const send = async (docGuid: string, key: string, objType: string, name: string, partCount = 1) => {
    await put(name);
    await uploads.part(target(docGuid), { key, objType, objId: name, partIndex: 0, partCount }, Buffer.from(name));
  };
  const announce = (docGuid: string, names: string[], isProtected = false) => {
    const fields = noteFields.parse({ title: "", protected: isProtected });
    const resources = names.map((name) => ({ name, size: name.length }));
    return uploads.note(target(docGuid), { fields, writer, html: "", resources, withPackage: true }).key;
  };

  users.setAvatar(user, await put("avatar"), "image/png");
  await send("plain", announce("plain", ["in history"]), "resource", "in history");
  announce("plain", []);
  notes.setCover(services.access.read(user, kbGuid, "plain"), await put("cover"));
  const file = attachmentFields.parse({ name: "", dataSize: 1 });
  await send("plain", uploads.attachment(target("plain"), "attached", file, true).key, "attachment", "attached");
  await send("package", announce("package", [], true), "document", "package");
  const waiting = announce("waiting", ["whole", "part"]);
  await send("waiting", waiting, "resource", "whole");
  await send("waiting", waiting, "resource", "part", 2);
  await send("gone", announce("gone", ["deleted"]), "resource", "deleted");
  notes.remove(services.access.read(user, kbGuid, "gone"));
  await put("never named");
  const slowUpload = new Readable({ read: () => {} });
  const arriving = files.put(slowUpload);

  const removedAfter = async (ms: number) => {
    letTimePass(ms);
    await services.tidy();
    return [...stored].filter(([, path]) => !existsSync(path)).map(([name]) => name);
  };
  expect(await removedAfter(0)).toEqual([]);
  expect(await removedAfter(2 * HOUR_MS)).toEqual(["deleted", "never named"]);
  expect(await removedAfter(24 * HOUR_MS)).toEqual(["whole", "part", "deleted", "never named"]);
  slowUpload.push(null);
  expect(files.has((await arriving).hash)).toBe(true);
});

test("the history of a note that is written for years keeps the last page of each sitting", async () => {
  const { services, user } = await openServices();
  const save = (html: string) => {
    const fields = noteFields.parse({ title: "", dataMd5: html });
    services.uploads.note(
      { user, kbGuid: user.kbGuid, docGuid: "diary" },
      { fields, writer, html, resources: [], withPackage: false },
    );
  };
  vi.setSystemTime(Math.ceil(Date.now() / HOUR_MS) * HOUR_MS);
  for (let day = 0; day < 60; day++) {
    for (const page of ["begun", "more", "done"]) save(`${day} ${page}`);
    letTimePass(24 * HOUR_MS);
  }
  const { revisions } = services;
  const { id } = services.access.read(user, user.kbGuid, "diary");
  const pages = revisions.list(id).map(({ version }) => revisions.get(id, version)?.html);
  expect(pages.filter((page) => page?.endsWith("done"))).toHaveLength(60);
  expect(pages.filter((page) => page?.endsWith("begun"))).toHaveLength(33);
});

test.each([
  { megabytes: 10, count: 10, ages: ["0-0.1", "1-4", "4-15", "20-21"] },
  { megabytes: 60, count: 5, ages: ["0-0.1", "1-4", "20-21"] },
])("an encrypted note with $megabytes MB of photos keeps $count versions, of all times", async (each) => {
  const { services, user } = await openServices();
  const { files, notes, revisions } = services;
  // A file of this size takes no room.
  vi.spyOn(files, "size").mockReturnValue(each.megabytes * 1024 * 1024);
  const fields = noteFields.parse({ title: "", protected: 1 });
  const { id } = notes.save(user, user.kbGuid, "diary", fields, (noteId) => {
    for (let i = 0; i < 400; i++) {
      const packageHash = i.toString(16).padStart(64, "0");
      revisions.add(noteId, packageHash, writer, { type: "", html: null, resources: [], packageHash });
      letTimePass(i % 20 ? 60_000 : 24 * HOUR_MS);
    }
  });
  const versions = revisions.list(id);
  expect(versions).toHaveLength(each.count);
  expect(parseInt(versions[0]?.packageHash ?? "", 16)).toBe(399);
  const daysAgo = versions.slice(1).map(({ version }) => (Date.now() - version) / (24 * HOUR_MS));
  for (const age of each.ages) {
    const [from = 0, to = 0] = age.split("-").map(Number);
    expect(daysAgo.filter((days) => days >= from && days < to)).not.toHaveLength(0);
  }
});

test("a note token is good for its note, its time, and no more than its user may do now", async () => {
  const { services, user } = await openServices();
  const { kbs, noteTokens, notes, users } = services;
  const bob = await users.register("bob@example.com", "password");
  const { kbGuid } = kbs.createGroup(user, { name: "Group" });
  notes.createCoEdited(user, kbGuid, { docGuid: "note", title: "" });
  const withRole = (role: number) => kbs.setRole(kbGuid, bob.userGuid, role);
  const issue = () => noteTokens.issue(users.ensure(bob.userGuid), kbGuid, "note").token;
  const gives = (token: string, docGuid = "note") => noteTokens.verify(token, kbGuid, docGuid)?.permission;

  withRole(1000);
  const reading = issue();
  withRole(50);
  const writing = issue();
  const forged = `${writing.split(".")[0]}.${reading.split(".")[1]}`;
  expect([gives(reading), gives(writing), gives(writing, "other"), gives(forged)]).toEqual([
    "r",
    "w",
    undefined,
    undefined,
  ]);
  withRole(1000);
  expect(gives(writing)).toBe("r");
  withRole(10_000);
  expect(gives(writing)).toBeUndefined();

  withRole(50);
  await users.setPassword(bob, "another one");
  const fresh = issue();
  letTimePass(25 * HOUR_MS);
  expect([gives(writing), gives(fresh)]).toEqual([undefined, "w"]);
  letTimePass(25 * HOUR_MS);
  expect(gives(fresh)).toBeUndefined();
});

test("a note that is changed while others are read for the search has its turn after them", async () => {
  const { services, user } = await openServices();
  const { notes, texts, db } = services;
  const countStale = () => db.number("SELECT count(*) AS n FROM notes WHERE textStale = 1");
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  for (const docGuid of ["first", "second"]) {
    notes.save(user, user.kbGuid, docGuid, noteFields.parse({ title: docGuid }));
    texts.documentChanged(user.kbGuid, docGuid);
  }
  await vi.advanceTimersByTimeAsync(10_000);
  await vi.waitUntil(() => countStale() < 2);
  texts.documentChanged(user.kbGuid, "first");
  await vi.waitUntil(() => countStale() < 2);
  await vi.advanceTimersByTimeAsync(10_000);
  await vi.waitUntil(() => countStale() === 0);
});

test("a new title waits for its writer's edit of the text, though others have the notes read meanwhile", async () => {
  const { services, user } = await openServices();
  const { notes, texts, documents } = services;
  const title = { id: "_title", type: "text", heading: 1, text: [{ insert: "Trip" }] };
  await documents.create(user.kbGuid, "note", { blocks: [title], comments: {} }, user.userGuid);
  notes.createCoEdited(user, user.kbGuid, { docGuid: "note", title: "Trip to Bergen" });
  for (const expected of ["Trip to Bergen", "Trip"]) {
    await texts.readStale();
    expect(notes.find(user.kbGuid, "note")?.fields.title).toBe(expected);
  }
});

test("a damaged note doesn't keep the others from being read after an update", async () => {
  const { services, user } = await openServices();
  const { notes, texts, documents, db } = services;
  for (const docGuid of ["damaged", "sound"]) {
    await documents.create(
      user.kbGuid,
      docGuid,
      { blocks: [{ id: "_line", type: "text" }], comments: {} },
      user.userGuid,
    );
    notes.createCoEdited(user, user.kbGuid, { docGuid, title: docGuid });
  }
  db.run("UPDATE notes SET textStale = 2");
  vi.spyOn(documents, "read").mockImplementationOnce(() => JSON.parse("{") as unknown);
  await texts.readStale();
  expect(db.number("SELECT count(*) AS n FROM notes WHERE textStale")).toBe(0);
});

describe("a record whose note somebody writes in", () => {
  const NOW = Date.now();

  test.each([
    { name: "gets the words' date once no device sends one", isRenewed: true },
    {
      name: "gets it also when another device only marks the note meanwhile",
      sent: { markers: "red" },
      isRenewed: true,
    },
    {
      name: "keeps its writer's date, though their clock is slow",
      sent: { dataMd5: "new", dataModified: NOW - 120_000 },
    },
    { name: "stays as it is in the trash", isTrashed: true },
  ])("$name", async ({ sent, isTrashed = false, isRenewed = false }) => {
    const { services, user } = await openServices();
    const { notes, documents } = services;
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date"], now: NOW });
    const write = () => documents.create(user.kbGuid, "note", { blocks: [], comments: {} }, user.userGuid);
    const read = () => notes.find(user.kbGuid, "note");
    const letPass = async (seconds: number) => {
      for (let passed = 0; passed < seconds; passed++) {
        await vi.advanceTimersByTimeAsync(1000);
        await nextTurn();
      }
    };

    await write();
    const { fields } = notes.createCoEdited(user, user.kbGuid, { docGuid: "note", title: "Plan", dataModified: 1000 });
    await letPass(60);
    expect(read()?.fields).toEqual(fields);
    const written = Date.now();
    await write();
    await letPass(5);
    const before = sent ? notes.save(user, user.kbGuid, "note", { ...fields, ...sent }) : read();
    if (before && isTrashed) notes.setTrashed(before, true);
    await letPass(15);
    expect(read()?.fields).toEqual(before?.fields);
    await letPass(40);
    const after = read();
    expect(after?.fields.dataModified).toBe(isRenewed ? written : before?.fields.dataModified);
    expect(after?.fields.dataMd5 !== before?.fields.dataMd5).toBe(isRenewed);
    await letPass(600);
    expect(read()?.version).toBe(after?.version);
  });
});
