import { test } from "vitest";
import type { Seeded } from "./index.ts";
import { Client } from "./testing/Client.ts";
import { TestNote } from "./testing/TestNote.ts";
import { serveThisFile } from "./testing/serveThisFile.ts";

const server = await serveThisFile();

async function report(what: string, runs: number, work: () => Promise<unknown>): Promise<void> {
  const times: number[] = [];
  for (let i = 0; i < runs; i++) {
    const start = performance.now();
    await work();
    times.push(performance.now() - start);
  }
  const median = times.toSorted((a, b) => a - b)[Math.floor(runs / 2)] ?? 0;
  process.stdout.write(`${what}: median ${median.toFixed(1)} ms, worst ${Math.max(...times).toFixed(1)} ms\n`);
}

test("an account of 10,000 notes, 2,000 folders and 5,000 tags", async () => {
  const seeded = await server.control<Seeded>("seed", { notes: 10_000, folders: 2000, tags: 5000, coEdited: 500 });
  const user = await Client.signIn(server.url, seeded.userId, seeded.password);

  const queries = {
    "a common word": "the",
    "two Chinese characters": "步行",
    "the inside of a word": "ourdoug",
    nothing: "zzz",
  };
  for (const [kind, query] of Object.entries(queries)) {
    await report(`search for ${kind}`, 9, () =>
      user.get(`/ks/note/search/${user.kbGuid}?ss=${encodeURIComponent(query)}`),
    );
  }
  await report("all records in pages of 200", 3, async () => {
    for (let page = await user.changes("note"); page.length > 0;) {
      page = await user.changes("note", user.kbGuid, page.at(-1)?.version);
    }
  });
  await report("upload of a note", 101, () => TestNote.create(user));
});
