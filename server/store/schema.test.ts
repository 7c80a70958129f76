import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { TestNote } from "../testing/TestNote.ts";
import { TestServer } from "../testing/TestServer.ts";
import { Database } from "./Database.ts";
import { LIMIT_TEXTS } from "./schema.ts";

test("records from before their texts had a limit are cut, and the devices that have a long one get the short", async () => {
  const server = await TestServer.start();
  onTestFinished(() => server.close());
  const [ann, bob] = [await server.signUp(), await server.signUp()];
  const kbGuid = await ann.createGroup([[bob, 1000]]);
  await TestNote.create(ann, { title: "Short" }, kbGuid);
  const note = await TestNote.create(ann, { title: "Plan" }, kbGuid);
  await note.attach("plan.txt");
  await note.setParam("color", "red");
  await ann.post(`/ks/tag/upload/${kbGuid}`, [{ tagGuid: "t1", name: "Tag" }]);
  const version = (await bob.changes("note", kbGuid)).at(-1)?.version;

  const long = "a".repeat(2_000_000);
  await server.restart(async () => {
    const db = new Database(join(server.dataDir, "orvella.db"));
    db.run("UPDATE notes SET fields = json_set(fields, '$.title', ?) WHERE docGuid = ?", long, note.docGuid);
    db.run("UPDATE notes SET fields = json_set(fields, '$.created', 1e300) WHERE docGuid != ?", note.docGuid);
    db.run("UPDATE attachments SET fields = json_set(fields, '$.name', ?)", long);
    db.run("UPDATE messages SET record = json_set(record, '$.title', ?, '$.message_body', ?)", long, long);
    db.run("UPDATE tags SET name = ?", long);
    db.run("UPDATE params SET value = ?", long);
    db.run("UPDATE kbs SET note = ?", long);
    db.migrate("again", [LIMIT_TEXTS]);
    await db.close();
  });
  await bob.get(`/ks/note/search/${kbGuid}?ss=none`); // Reads the notes at once.
  const notes = await bob.changes("note", kbGuid, version);
  expect(notes).toMatchObject([{ title: "Short" }, { title: long.slice(0, 10_000) }]);
  expect(notes[0]?.created).toBeLessThanOrEqual(Date.now());
  const lists = [
    bob.changes("note", kbGuid, notes[0]?.version),
    bob.changes("attachment", kbGuid),
    bob.changes("tag", kbGuid),
    bob.changes("param", kbGuid),
    bob.get<object[]>("/as/user/groups"),
    bob.get<object[]>("/orvmessage/messages?version=0&pageSize=200"),
  ];
  for (const list of await Promise.all(lists)) {
    expect(list).toHaveLength(1);
    expect(JSON.stringify(list).length).toBeLessThan(40_000);
  }
});
