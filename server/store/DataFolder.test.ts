import { randomBytes } from "node:crypto";
import { copyFile, mkdir, open, readdir, readFile, rm, stat, truncate, utimes, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { startServer } from "../startServer.ts";
import { Client } from "../testing/Client.ts";
import { TestNote } from "../testing/TestNote.ts";
import { TestServer } from "../testing/TestServer.ts";
import { Database } from "./Database.ts";
import { FORGET_FORMER_INDEX, SCHEMA_STEPS } from "./schema.ts";

async function start() {
  const server = await TestServer.start();
  onTestFinished(() => server.close());
  const path = (name: string) => join(server.dataDir, name);
  const listFiles = async () => (await readdir(path("files"), { recursive: true })).toSorted();
  return { server, ann: await server.signUp(), database: path("orvella.db"), path, listFiles };
}

/** As if everything in the folder of files had been there for a day. */
async function age(folder: string): Promise<void> {
  const yesterday = Date.now() / 1000 - 86_400;
  for (const name of await readdir(folder, { recursive: true })) await utimes(join(folder, name), yesterday, yesterday);
}

async function spoilPages(folder: string): Promise<void> {
  for (const name of await readdir(folder)) {
    const { size } = await stat(join(folder, name));
    if (name.endsWith(".db4")) await writeFile(join(folder, name), randomBytes(size));
  }
}

test("a server that starts on yesterday's database keeps today's files, and has them when today's comes back", async () => {
  const { server, ann, database, path, listFiles } = await start();
  const changed = await TestNote.create(ann);
  await changed.attach("yesterday");
  await server.restart(() => copyFile(database, path("yesterday.db")));
  await changed.upload({ title: "Walrus" });
  const note = await TestNote.create(ann);
  const attGuid = await note.attach("today", "today's words");
  const files = await listFiles();

  await server.restart(async () => {
    await copyFile(database, path("today.db"));
    await copyFile(path("yesterday.db"), database);
    await age(path("files"));
  });
  await expect.poll(() => server.output.join("\n")).toContain("1 files");
  expect(await listFiles()).toEqual(files);
  expect(await ann.get(`/ks/note/search/${ann.kbGuid}?ss=walrus`)).toEqual([]);
  await server.restart(() => copyFile(path("today.db"), database));
  expect(await note.objectText("attachment", attGuid)).toBe("today's words");
});

test("a copy of the stopped server's database file and files is a whole server", async () => {
  const { server, ann, database, path } = await start();
  const note = await TestNote.create(ann, { html: "whole" });
  await mkdir(path("copy"));
  await server.restart(() => copyFile(database, path("copy/orvella.db")));
  const copy = await startServer({ port: 0, dataDir: path("copy") });
  onTestFinished(() => copy.close());
  const there = await Client.signIn(copy.url, ann.userId);
  expect((await note.as(there).download()).html).toBe("whole");
});

test.each([
  { state: "missing", reason: "empty or missing", spoil: (database: string) => rm(database) },
  { state: "cut to nothing", reason: "empty or missing", spoil: (database: string) => truncate(database) },
  {
    state: "damaged",
    reason: "damaged",
    async spoil(database: string) {
      const file = await open(database, "r+");
      await file.write(Buffer.alloc(40_000, 7), 0, 40_000, 8192);
      await file.close();
    },
  },
])("a database that is $state stops the start with one line, and no file is touched", async ({ reason, spoil }) => {
  const { server, ann, database, path, listFiles } = await start();
  await (await TestNote.create(ann)).attach("file");
  const files = await listFiles();
  await server.restart(() => copyFile(database, path("sound.db")));
  await expect(server.restart(() => spoil(database))).rejects.toThrow(
    new RegExp(`^The server can't use .*${reason}.*\\.$`),
  );
  expect(await listFiles()).toEqual(files);
  await server.restart(async () => copyFile(path("sound.db"), database));
  expect(await ann.changes("note")).toHaveLength(1);
  expect(await readFile(database)).not.toHaveLength(0);
});

/** With the search's index in it, which SQLite itself damaged when a long note was changed and deleted. */
async function writeFormerDatabase(path: string): Promise<void> {
  const db = new Database(path);
  db.migrate("server", SCHEMA_STEPS.slice(0, SCHEMA_STEPS.indexOf(FORGET_FORMER_INDEX)));
  const times = { created: 0, modified: 0 };
  db.insert("users", { userGuid: "u", userId: "u", displayName: "", passwordHash: "", kbGuid: "kb", created: 0 });
  const flags = { isEncrypt: 0, offlineRead: 0, share: 0 };
  db.insert("kbs", { kbGuid: "kb", ownerGuid: "u", type: "person", name: "", note: "", ...flags, ...times });
  db.insert("notes", { kbGuid: "kb", docGuid: "note", ownerGuid: "u", version: 1, fields: "{}" });
  db.insert("noteTexts", { noteId: 1, title: "Walrus", text: "" });

  const long = { rowid: 2, title: "long", text: "word ".repeat(1056) };
  db.insert("noteWords", long);
  db.transaction(() => {
    db.run("DELETE FROM noteWords");
    db.insert("noteWords", { ...long, text: `${long.text} more` });
  });
  await db.committed();
  db.run("DELETE FROM noteWords WHERE rowid = 2");
  expect(db.get("PRAGMA quick_check(1)")).not.toEqual({ quick_check: "ok" });
  await db.close();
}

test.each([
  { how: "by SQLite", spoil: () => {} },
  {
    how: "on the disk",
    async spoil(path: string) {
      const db = new Database(path);
      const page = db.number("SELECT max(pageno) AS n FROM dbstat WHERE name = 'noteWords_data'");
      await db.close();
      const file = await open(path, "r+");
      await file.write(Buffer.alloc(4096, 7), 0, 4096, (page - 1) * 4096);
      await file.close();
    },
  },
])("a former index of the search that was damaged $how keeps nobody from the notes", async ({ spoil }) => {
  const { server, database } = await start();
  await server.restart(async () => {
    await rm(database);
    await writeFormerDatabase(database);
    await spoil(database);
  });
  const db = new Database(database);
  onTestFinished(() => db.close());
  await expect.poll(() => db.all("SELECT * FROM sqlite_schema WHERE name LIKE 'noteWords%'")).toEqual([]);
  expect(db.get("SELECT title FROM notes JOIN noteTexts ON noteId = id")).toEqual({ title: "Walrus" });
  expect(db.get("PRAGMA quick_check(1)")).toEqual({ quick_check: "ok" });
});

test.each([
  { state: "missing", spoil: (folder: string) => rm(folder, { recursive: true }) },
  { state: "full of noise", spoil: spoilPages },
  {
    state: "without its tables",
    async spoil(folder: string) {
      const db = new Database(join(folder, (await readdir(folder)).find((name) => name.endsWith(".db4")) ?? ""));
      db.run("DELETE FROM noteWords_data");
      await db.close();
    },
  },
])("a search index that is $state is made anew, also while the server runs", async ({ spoil }) => {
  const { server, ann, path } = await start();
  const note = await TestNote.create(ann, { title: "Café" });
  const search = (words: string) => ann.get<{ title: string }[]>(`/ks/note/search/${ann.kbGuid}?ss=${words}`);
  expect(await search("cafe")).toHaveLength(1);
  await server.restart(() => spoil(path("search")));
  await expect.poll(() => search("cafe")).toHaveLength(1);
  await spoil(path("search"));
  await note.upload({ title: "Olé" });
  expect(await search("olé")).toHaveLength(1);
  await expect.poll(() => search("ole")).toHaveLength(1);
});

test("a note that was deleted for good is found again once the database is put back", async () => {
  const { server, ann, database, path } = await start();
  const [note] = await Promise.all(["a", "b"].map((title) => TestNote.create(ann, { title, html: "walrus" })));
  const search = () => ann.get<{ title: string }[]>(`/ks/note/search/${ann.kbGuid}?ss=walrus`);
  expect(await search()).toHaveLength(2);
  await server.restart(() => copyFile(database, path("before.db")));
  await note?.delete();
  await ann.delete(`/ks/deleted/${ann.kbGuid}`, [note?.docGuid]);
  await server.restart(() => copyFile(path("before.db"), database));
  expect(await search()).toHaveLength(2);
});

test("a stopped server has no word of a deleted or encrypted note in any file", async () => {
  const { server, ann, path } = await start();
  const note = await TestNote.create(ann, { html: "<p>Feed the walrus</p>" });
  const sealed = await TestNote.create(ann, { html: "<p>Feed the otter</p>" });
  await TestNote.create(ann, { html: "<p>Feed the zebra</p>" });
  expect(await ann.get(`/ks/note/search/${ann.kbGuid}?ss=feed`)).toHaveLength(3);
  await note.delete();
  await ann.delete(`/ks/deleted/${ann.kbGuid}`, [note.docGuid]);
  const { key } = await sealed.upload({ protected: 1, withData: true, status: "localDataModified" });
  await sealed.sendPart(key, "document", sealed.docGuid, "QMZR");
  await server.restart(async () => {
    const files = await readdir(path(""), { recursive: true, withFileTypes: true });
    const paths = files.filter((file) => file.isFile()).map((file) => join(file.parentPath, file.name));
    const holders = async (word: string) => {
      // The driver may only now remove what it had beside a database.
      const contents = await Promise.all(paths.map((name) => readFile(name, "latin1").catch(() => "")));
      return contents.filter((content) => content.includes(word)).length;
    };
    expect([await holders("walrus"), await holders("otter"), await holders("zebra")]).toEqual([0, 0, 2]);
  });
});

test("a second server on the same folder refuses to start", async () => {
  const { server } = await start();
  await expect(startServer({ port: 0, dataDir: server.dataDir })).rejects.toThrow("Another server is using");
});

test.each([0, 4096])("a lock file that is damaged from byte %i on keeps nobody from the notes", async (damagedFrom) => {
  const { server, ann, path } = await start();
  await TestNote.create(ann);
  await server.restart(async () => {
    const file = await open(path("server.lock"), "r+");
    await file.write(Buffer.alloc(4096, 7), 0, 4096, damagedFrom);
    await file.close();
  });
  expect(await ann.changes("note")).toHaveLength(1);
  await expect(startServer({ port: 0, dataDir: server.dataDir })).rejects.toThrow("Another server is using");
});
