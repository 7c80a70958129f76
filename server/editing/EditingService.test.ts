import { expect, test, vi } from "vitest";
import { createEmptyDoc } from "../../commons/index.ts";
import { Database } from "../store/Database.ts";
import { createSeal } from "./createSeal.ts";
import { EditingService } from "./EditingService.ts";

const NOTE = { kbGuid: "kb", docGuid: "a-note" };
const ANN = { userId: "ann", displayName: "Ann" };

function start(): EditingService {
  const verify = (userId: string) => ({ userId, displayName: userId, permission: "w" as const });
  const service = new EditingService({ db: new Database(":memory:"), verify, onChanged() {}, maxUsers: 2 });
  service.replace(NOTE, createEmptyDoc(), ANN);
  return service;
}

/** @returns the error numbers that the user is sent. */
function join(service: EditingService, token: string): number[] {
  const errors: number[] = [];
  const send = (text: string) => void errors.push(...[(JSON.parse(text) as { err?: number }).err ?? []].flat());
  service.connect(NOTE, { send, close() {} }).receive(JSON.stringify({ a: "hs", auth: { token } }));
  return errors;
}

test("a full note turns away a further user, but not a further window", () => {
  const service = start();
  expect(["ann", "bob", "ann", "eve"].map((user) => join(service, user))).toEqual([[], [], [], [1003]]);
});

test("a version is cut once, after ten quiet minutes", async () => {
  const { versions } = start();
  const cutAfter = async (minutes: number) => {
    await versions.cutQuietDocs(Date.now() + minutes * 60_000);
    return versions.list(NOTE);
  };
  expect(await cutAfter(9)).toEqual([]);
  expect(await cutAfter(11)).toMatchObject([{ version: 1, type: "minor", createdBy: ANN, authors: [ANN] }]);
  expect(await cutAfter(30)).toHaveLength(1);
});

test("a long history is read whole, and others come in between", async () => {
  const service = start();
  for (let times = 0; times < 600; times++) service.replace(NOTE, createEmptyDoc(), ANN);
  await service.versions.packQuietDocs(Date.now() + 11 * 60_000);
  const turn = vi.fn();
  setImmediate(turn);
  const versions = (await service.history(NOTE, 1, Infinity)).map(({ v }) => v);
  expect(versions).toEqual(Array.from({ length: 1200 }, (_, i) => i + 1));
  expect(turn).toHaveBeenCalled();
});

test("a note that is deleted for good while it is packed leaves no content, and its editors are told to reload", async () => {
  const service = start();
  const errors = join(service, "ann");
  service.versions.keepPresent(NOTE);
  const packing = service.storage.pack(NOTE);
  service.remove(NOTE);
  await packing;
  expect([
    service.storage.has(NOTE),
    await service.history(NOTE, 0, 9),
    service.versions.dataAt(NOTE, 1),
    errors,
  ]).toEqual([false, [], undefined, [1004]]);
});

test("what an encrypted text held before its password stays hidden once the steps are packed", async () => {
  const service = start();
  const { storage, versions } = service;
  const docWith = (fields: object) => {
    const embedData = { id: "_secret", ownerId: ANN.userId, ...fields };
    return { blocks: [{ id: "_1", type: "embed", embedType: "encrypt-text", embedData }], comments: {} };
  };
  const [open, locked] = [docWith({ realText: "pin" }), docWith({ realText: "0123", hasPassword: true })];
  for (const data of [open, locked]) service.replace(NOTE, data, ANN);
  for (let times = 0; times < 2; times++) {
    expect((await createSeal(storage, NOTE, open))(open)).toEqual(locked);
    await versions.packQuietDocs(Date.now() + 11 * 60_000);
  }
});
