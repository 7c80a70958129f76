import { copyFile, mkdir, open, readdir, readFile, rm, truncate, utimes } from "node:fs/promises";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { startServer } from "../startServer.ts";
import { Client } from "../testing/Client.ts";
import { TestNote } from "../testing/TestNote.ts";
import { TestServer } from "../testing/TestServer.ts";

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

test("a server that starts on yesterday's database keeps today's files, and has them when today's comes back", async () => {
  const { server, ann, database, path, listFiles } = await start();
  await (await TestNote.create(ann)).attach("yesterday");
  await server.restart(() => copyFile(database, path("yesterday.db")));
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
