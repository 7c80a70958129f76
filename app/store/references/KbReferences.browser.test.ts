import { expect, test, vi } from "vitest";
import { createTextBlockData, type DocBlock, type DocData } from "../../../commons/index.ts";
import { analyzeBlock } from "./analyzeBlock.ts";
import { getMindMapDataOfNote } from "./getMindMapDataOfNote.ts";
import { getKbReferences, KbReferences } from "./KbReferences.ts";
import { loadDatumFromDb } from "./referenceStorage.ts";

const link = (name: string, linkId: string, blockId?: string) => ({
  insert: " ",
  attributes: { box: true, type: "wiki-link", name, linkId, blockId },
});
const block = (id: string, ...ops: ReturnType<typeof link>[]): DocBlock => ({
  id,
  type: "text",
  text: [{ insert: "See " }, ...ops],
});
const noteOf = (title: string, ...blocks: DocBlock[]): DocData => ({
  blocks: [{ ...createTextBlockData(title), heading: 1 }, ...blocks],
  comments: {},
});
const snapshot = (doc: string): DocBlock => ({ id: "s", type: "embed", embedType: "snapshot", embedData: { doc } });

function openIndex(appId: string = crypto.randomUUID(), references = new KbReferences(appId)) {
  const update = (docId: string, ver: number, data: DocData, syncVer = ver) =>
    references.updateDatumByDoc({ appId, docId, data, ver, syncVer });
  const backlinks = (docGuid: string) => references.index.findRefedByWithDetail(docGuid).map(({ blockId }) => blockId);
  return { appId, references, update, backlinks };
}

test.each<[DocBlock, unknown]>([
  [
    block("b", link("Plan", "G"), link("Plan", "G")),
    { text: "See  [[Plan]] [[Plan]]", docLinks: ["G"], blockLinks: [] },
  ],
  [block("b", link("Step", "G", "B")), { docLinks: [], blockLinks: ["G:B"], docTargets: [] }],
  [
    snapshot(JSON.stringify({ blocks: [block("F")], meta: { docId: "S", firstBlockId: "F" } })),
    { text: "See", blockLinks: ["S:F"] },
  ],
  [snapshot("{"), undefined],
  [{ id: "c", type: "code" }, undefined],
])("the analysis of %j", (analysed, expected) => {
  expect({ found: analyzeBlock(analysed) }).toMatchObject({ found: expected });
});

test("backlinks list a block once, links to the note first, and follow edits", async () => {
  const { update, backlinks } = openIndex();
  await update("A", 1, noteOf("A", block("1", link("x", "G", "B")), block("2", link("G", "G"), link("x", "G", "B"))));
  expect(backlinks("G")).toEqual(["A:2", "A:1"]);
  await update("G", 1, noteOf("Plan"));
  expect(backlinks("G")).toEqual(["A:2", "A:1"]);

  await update("A", 1, noteOf("The same version is not read again"));
  expect(backlinks("G")).toHaveLength(2);
  await update("A", 2, noteOf("Not sent yet"), 1);
  await update("A", 2, noteOf("A", block("1", link("x", "G", "B"))), 1);
  expect(backlinks("G")).toEqual(["A:1"]);
});

test("a keyword, and a deleted note, are targets by title but no notes; this is stored", async () => {
  const { appId, references, update, backlinks } = openIndex();
  await update("A", 1, noteOf("Alpha", block("1", link("Alps", "K"), link("old name", "B"))));
  await update("B", 1, noteOf("Also", block("1", link("Alpha", "A"))));
  const map = () =>
    getMindMapDataOfNote(references.index, "A", "Alpha").children.map((node) => [node.id, node.label, node.docExists]);
  expect(map()).toEqual([
    ["K:right", "Alps", false],
    ["B:right", "Also", true],
    ["B:left", "Also", true],
  ]);

  await references.onDeleteDoc("B");
  expect(backlinks("A")).toEqual([]);
  expect(map()).toEqual([
    ["K:right", "Alps", false],
    ["B:right", "Also", false],
  ]);
  await vi.waitFor(async () => {
    const stored = await loadDatumFromDb(appId);
    expect(stored.findDocByTitle([/Al/]).map(({ id }) => id)).toEqual(["A"]);
    expect(stored.findDocRefsBy("B").map(({ id }) => id)).toEqual(["A"]);
  }, 60_000);
});

test("two windows keep each other's backlinks, in their own index and in the stored one", async () => {
  const appId = crypto.randomUUID();
  const here = openIndex(appId, getKbReferences(appId));
  // Another window runs a copy of the module.
  vi.resetModules();
  const copy = await import("./KbReferences.ts");
  const there = openIndex(appId, copy.getKbReferences(appId));
  await there.update("Z", 1, noteOf("Loaded before"));
  await here.update("A", 1, noteOf("A", block("1", link("Vault", "V"))));
  await expect.poll(() => there.backlinks("V")).toEqual(["A:1"]);
  await there.update("B", 1, noteOf("B", block("2", link("Vault", "V"))));
  await expect.poll(() => here.backlinks("V")).toEqual(["A:1", "B:2"]);
  await expect.poll(async () => (await loadDatumFromDb(appId)).findDocRefsBy("V").length).toBe(2);
});

test("an index that an earlier release stored as a whole is read, and divided", async () => {
  const { appId, backlinks } = openIndex();
  const database = await new Promise<IDBDatabase>((resolve) => {
    const opening = indexedDB.open("orv-editor-db-store");
    opening.onsuccess = () => resolve(opening.result);
  });
  const notes = [{ id: "A", title: "A", ver: 1, syncVer: 0, blocks: [{ id: "1", text: "See", docLinks: ["V"] }] }];
  const write = database.transaction("store", "readwrite");
  write.objectStore("store").put({ key: `${appId}-datum`, value: JSON.stringify({ dbVersion: 3, notes }) });
  await new Promise((resolve) => (write.oncomplete = resolve));
  database.close();
  expect(backlinks("V")).toEqual([]);

  for (let opened = 0; opened < 2; opened++) {
    const index = await loadDatumFromDb(appId);
    expect([index.dbVersion, index.findRefedByWithDetail("V").map(({ blockId }) => blockId)]).toEqual([3, ["A:1"]]);
  }
});
