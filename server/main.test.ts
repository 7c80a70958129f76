import { type ChildProcess, fork } from "node:child_process";
import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { chmod, mkdtemp, readdir, rm, stat } from "node:fs/promises";
import { request } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { Client } from "./testing/Client.ts";
import { TestNote } from "./testing/TestNote.ts";

async function dataFolder(): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), "orvella-main-"));
  onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 5 }));
  return folder;
}

async function run(...args: string[]): Promise<{ child: ChildProcess; line: string }> {
  const child = fork(join(import.meta.dirname, "main.ts"), args, {
    execArgv: ["--import", "tsx"],
    stdio: ["ignore", "pipe", "inherit", "ipc"],
  });
  onTestFinished(() => void child.kill("SIGKILL"));
  const line = await new Promise<string>((resolve, reject) => {
    child.stdout?.once("data", (chunk) => resolve(String(chunk)));
    child.once("close", (code) => reject(new Error(`The server ended with ${code}.`)));
  });
  return { child, line };
}

async function serve(dataDir: string): Promise<{ child: ChildProcess; url: string }> {
  const { child, line } = await run("--port", "0", "--data", dataDir);
  const [, url = ""] = /^\S+Z listening on (http:\/\/localhost:\d+)\n$/.exec(line) ?? [];
  expect(url).not.toBe("");
  return { child, url };
}

test("a server killed in the middle of uploads keeps all that it answered and shows nothing by halves", async () => {
  const dataDir = await dataFolder();
  const { child, url } = await serve(dataDir);
  const ann = await Client.signUp(url, "ann@example.com");
  const note = await TestNote.create(ann, { html: "old" });
  const [first, second] = [randomBytes(2_000_000), randomBytes(1000)];
  const { key } = await note.upload({ html: "new", resources: [{ name: "a.bin", size: 2_001_000 }] });
  await note.sendPart(key, "resource", "a.bin", first, 0, 2);

  // One request hangs in the middle of its body, and eight writers are at work when the kill comes.
  const headers = { "x-orv-token": ann.token, "content-length": 5000 };
  const halfSent = request(`${url}/ks/object/upload/${note.path}`, { method: "POST", headers });
  const cutOff = once(halfSent, "error");
  halfSent.write(second);
  const answered: string[] = [];
  const writers = Array.from({ length: 8 }, async () => {
    for (;;) {
      const other = new TestNote(ann);
      const receipt = await other.upload({ html: "page", resources: [{ name: "id", size: 36 }] });
      await other.sendPart(receipt.key, "resource", "id", other.docGuid);
      if (answered.push(other.docGuid) === 30) child.kill("SIGKILL");
    }
  });
  await Promise.allSettled([...writers, cutOff]);
  expect(answered.length).toBeGreaterThanOrEqual(30);

  ann.url = (await serve(dataDir)).url;
  const listed = (await ann.changes("note"))
    .map((record) => String(record.docGuid))
    .filter((guid) => guid !== note.docGuid);
  expect(listed).toEqual(expect.arrayContaining(answered));
  for (const docGuid of listed)
    expect(await new TestNote(ann, ann.kbGuid, docGuid).objectText("resource", "id")).toBe(docGuid);

  expect((await note.download()).html).toBe("old");
  await note.sendPart(key, "resource", "a.bin", second, 1, 2);
  expect((await note.download()).html).toBe("new");
  const stored = Buffer.from(await (await note.fetchObject("resource", "a.bin")).arrayBuffer());
  expect(stored.equals(Buffer.concat([first, second]))).toBe(true);
}, 60_000);

test.each([
  { cause: "SIGTERM", end: (child: ChildProcess) => child.kill("SIGTERM") },
  {
    cause: "Ctrl+C, which npm passes on",
    end(child: ChildProcess) {
      child.kill("SIGINT");
      setTimeout(() => child.kill("SIGINT"), 5);
    },
  },
  { cause: "the end of its parent", end: (child: ChildProcess) => child.disconnect() },
])(
  "the server ends cleanly on $cause, with a connection open",
  async ({ end }) => {
    const { child, url } = await serve(await dataFolder());
    await (await fetch(`${url}/api/?c=endpoints`)).json();
    end(child);
    expect(await once(child, "exit")).toEqual([0, null]);
  },
  60_000,
);

test("the server goes on when its output has gone, as with the terminal in which it was started", async () => {
  const { child, url } = await serve(await dataFolder());
  child.stdout?.destroy();
  // Each prints a line.
  const refused = () => fetch(url, { method: "POST", headers: { origin: "https://evil.example" } });
  for (let line = 0; line < 3; line++) expect((await refused()).status).toBe(403);
}, 60_000);

test("other users of the machine can read nothing in a folder that they can enter, whatever an older server left", async () => {
  const dataDir = await dataFolder();
  await chmod(dataDir, 0o755);
  const expectClosed = async () => {
    for (const name of await readdir(dataDir)) {
      const openTo = (await stat(join(dataDir, name))).mode & 0o077;
      // The lock holds nothing of the notes.
      if (name !== "server.lock") expect([name, openTo]).toEqual([name, 0]);
    }
  };
  await run("seed", "--data", dataDir, "--notes", "1");
  await expectClosed();

  for (const name of await readdir(dataDir)) await chmod(join(dataDir, name), 0o755);
  await serve(dataDir);
  await expectClosed();
}, 60_000);

test("the seed command fills a data folder, also beside a running server", async () => {
  const dataDir = await dataFolder();
  const { url } = await serve(dataDir);
  const { line } = await run("seed", "--data", dataDir, "--user", "demo@example.com", "--notes", "3");
  const user = await Client.signIn(url, "demo@example.com", line.trim().split(" ").at(-1));
  expect(await user.get(`/ks/note/search/${user.kbGuid}?ss=alfama`)).toMatchObject([{ type: "collaboration" }]);
}, 60_000);
