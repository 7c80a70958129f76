import { Dexie } from "dexie";
import { expect, test } from "vitest";
import { moveOldUserDatabase } from "../account/moveOldUserDatabase.ts";
import { DocRepository } from "../doc/DocRepository.ts";
import { KbRepository } from "../kb/KbRepository.ts";
import { fakeAccount, fakeKb } from "../testing/fakeAccount.ts";
import { TestMachine } from "../testing/TestMachine.ts";
import type { Container } from "./Container.ts";

const ann = fakeAccount("ann");

/** A machine on which an earlier release has left a database of version 1. */
async function machineWith(name: string): Promise<TestMachine> {
  const machine = new TestMachine();
  const old = new Dexie(name, machine.storage);
  old.version(1).stores({ kbVersions: "kbGuid", settings: "[userGuid+key]", docs: "[kbGuid+docGuid]" });
  await old.table("docs").put({ kbGuid: "kb", docGuid: "doc", title: "From the start" });
  await old.table("kbVersions").put({ kbGuid: "kb", docVersion: 7, paramVersion: 9 });
  await old.table("settings").put({ userGuid: "ann", key: "old" });
  old.close();
  return machine;
}

const readNote = (user: Container) => user.get(DocRepository).ensure("kb", "doc");

test("a database of version 1 loses its old settings table, fetches its parameters again and lists its notes", async () => {
  const user = (await machineWith("orv-ann")).openPage().getUserContainer(ann);
  expect(await user.get("kb.version.service").getLocalKbVersion("kb")).toMatchObject({
    docVersion: 7,
    paramVersion: 0,
  });
  expect(await readNote(user)).toMatchObject({ top: false, isCollaboration: false, markers: "" });
  const tables = Array.from(user.get("common.repository").connection.backendDB().objectStoreNames);
  expect(tables.filter((name) => name.startsWith("settings"))).toEqual(["settings2"]);
});

test("a database under the old name is moved once", async () => {
  const machine = await machineWith("ann@example.com-ann");
  const context = machine.openPage();
  const progress: number[] = [];
  await moveOldUserDatabase(context, ann, (percent) => progress.push(percent));
  await moveOldUserDatabase(context, ann, (percent) => progress.push(percent));
  expect(progress).toEqual([1, 100]);
  const user = context.getUserContainer(ann);
  const versions = user.get("kb.version.service");
  expect(await versions.getLocalKbVersion("kb")).toMatchObject({ docVersion: 7, paramVersion: 0 });
  expect((await readNote(user)).top).toBe(false);
  expect((await machine.storage.indexedDB.databases()).map(({ name }) => name)).toEqual(["orv-ann"]);
});

test("a replaced list keeps what only this device knows of the rows that stay", async () => {
  const kbs = new TestMachine().openPage().getUserContainer(ann).get(KbRepository);
  await kbs.putDirect([fakeKb("kept", { noteCount: 3, lastSync: 5, dataProgress: 40 }), fakeKb("left")]);
  await kbs.reset([fakeKb("kept", { name: "renamed", userGroup: 100 }), fakeKb("new")]);
  expect(await kbs.all()).toMatchObject([
    { kbGuid: "kept", name: "renamed", noteCount: 3, lastSync: 5, dataProgress: 40, canCreate: true, canEdit: false },
    { kbGuid: "new", noteCount: 0, lastSync: 0, dataProgress: 0, canCreate: false },
  ]);
});

test("a malformed record is refused by field, without its values", () => {
  const refusal = {
    code: 400,
    extern: "Validator",
    msg: expect.stringMatching(/^class: KbEntity, constraints: created [^,]+,[^,]+$/),
  };
  expect(() => fakeKb("kb", { created: "yesterday" })).toThrow(expect.objectContaining(refusal));
});
