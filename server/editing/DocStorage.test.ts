import { createRequire } from "node:module";
import * as vitest from "vitest";
import { DocType, editTextOp, type DocData, type DocOp } from "../../commons/index.ts";
import { Database } from "../store/Database.ts";
import { DocStorage } from "./DocStorage.ts";

const { expect, test } = vitest;
const require = createRequire(import.meta.url);

/** The library's suite is written for a runner whose steps share a `this` and may take a callback. */
function provideSuiteGlobals(): void {
  type Step = (this: object, done?: (error?: unknown) => void) => unknown;
  const shared = {};
  const adapt = (step: Step) => async () => {
    if (step.length === 0) await step.call(shared);
    else
      await new Promise<void>((resolve, reject) => step.call(shared, (error) => (error ? reject(error) : resolve())));
  };
  Object.assign(globalThis, {
    describe: vitest.describe,
    it: (name: string, step: Step) => test(name, adapt(step)),
    beforeEach: (step: Step) => vitest.beforeEach(adapt(step)),
    afterEach: (step: Step) => vitest.afterEach(adapt(step)),
  });
}

vitest.describe("the library's suite for storage adapters", () => {
  provideSuiteGlobals();
  require("sharedb/test/setup.js");
  const runSuite = require("sharedb/test/db.js") as (options: object) => void;
  runSuite({
    create: (done: (error: null, db: DocStorage) => void) => done(null, new DocStorage(new Database(":memory:"))),
  });
});

test("a document is the same after a restart, and at each earlier version, near a stored state or far", async () => {
  const db = new Database(":memory:");
  const storage = new DocStorage(db);
  const note = { kbGuid: "kb", docGuid: "a-note" };
  let data: DocData = { blocks: [{ id: "_1", type: "text", text: [] }], comments: {} };
  const ops = storage.replace(note, data, { userId: "ann", displayName: "Ann" });

  const earlier = new Map([[1, data]]);

  for (let v = 1; v <= 510; v++) {
    const op = editTextOp("blocks", 0, [{ insert: `${v}\0` }]);
    data = DocType.apply(data, op);
    const snapshot = { id: note.docGuid, v: v + 1, type: DocType.uri, data, m: null };
    await new Promise((resolve) => storage.commit(note.kbGuid, note.docGuid, { v, op }, snapshot, null, resolve));
    ops.push({ v, op });
    if (v === 300) await storage.pack(note);
    if ([250, 498, 499, 500].includes(v)) earlier.set(v + 1, data);
    if ([1, 498, 499, 500, 510].includes(v)) expect(new DocStorage(db).read(note)).toEqual(snapshot);
  }
  for (let packs = 0; packs < 4; packs++) {
    for (const [v, then] of earlier)
      for (const each of [storage, new DocStorage(db)]) expect(each.dataAt(note, v)).toEqual(then);
    for (const [from, to] of [
      [0, Infinity],
      [0, 1],
      [3, 3],
      [250, 301],
      [299, 499],
      [510, 511],
      [511, Infinity],
    ] as const)
      expect(storage.readOps(note, from, to)).toEqual(ops.slice(from, to));
    await storage.pack(note);
  }
});

test("a document can't grow without a bound, and can be made smaller when it is too large", async () => {
  const storage = new DocStorage(new Database(":memory:"));
  const note = { kbGuid: "kb", docGuid: "a-note" };
  const text = (length: number) => ({ id: "_1", type: "text", text: [{ insert: "x".repeat(length) }] });
  storage.replace(note, { blocks: [text(9)], comments: {} }, { userId: "ann", displayName: "Ann" });
  const write = (op: DocOp) => {
    const { v, data, ...head } = storage.read(note);
    const snapshot = { ...head, v: v + 1, data: DocType.apply(data as DocData, op) };
    return new Promise((resolve) => storage.commit(note.kbGuid, note.docGuid, { v, op }, snapshot, null, resolve));
  };
  const insert: DocOp = ["blocks", 1, { i: text(9_000_000) }];
  for (let lines = 0; lines < 3; lines++) expect(await write(insert)).toBeNull();
  for (let tries = 0; tries < 2; tries++) expect(await write(insert)).toMatchObject({ code: "ERR_OT_OP_NOT_APPLIED" });
  expect(await write(["blocks", 1, { r: true }])).toBeNull();
  expect(await write(insert)).toBeNull();
});
