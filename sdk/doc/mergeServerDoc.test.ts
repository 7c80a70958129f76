import { describe, expect, test } from "vitest";
import { DocEntity } from "./DocEntity.ts";
import { mergeDownloadedDoc, mergeServerDoc } from "./mergeServerDoc.ts";
import { shouldDownloadData } from "./offlineRange.ts";

const common = {
  kbGuid: "k",
  docGuid: "d",
  category: "/A/",
  created: 1,
  dataModified: 1,
  infoModified: 1,
  attachmentCount: 0,
};
const here = ({ changedFields, ...fields }: Partial<DocEntity>) => {
  const shown = { title: "here", version: 5, dataMd5: "old", abstractText: "", status: "normal" };
  return Object.assign(DocEntity.fromPlain({ ...common, ...shown, ...fields }), { changedFields });
};
const there = (fields: Partial<DocEntity>) =>
  DocEntity.fromPlain({ ...common, title: "there", version: 6, dataMd5: "old", abstractText: "server's", ...fields });

interface Case {
  name: string;
  stored?: Partial<DocEntity>;
  server?: Partial<DocEntity>;
  record?: Partial<DocEntity>;
  bodyOutdated?: boolean;
  coverOutdated?: boolean;
}

describe("a record from the server meets", () => {
  test.each<Case>([
    {
      name: "no note",
      server: { collaborationStatus: "localDataModified" },
      record: { title: "there", status: "serverDataModified", collaborationStatus: "normal" },
    },
    { name: "the same body", stored: {}, record: { title: "there", status: "normal", abstractText: "" } },
    {
      name: "the same body, never fetched",
      stored: { status: "serverDataModified" },
      record: { status: "serverDataModified" },
    },
    {
      name: "an older body",
      stored: { params: { DOCUMENT_FLAGS: "1" } },
      server: { dataMd5: "new" },
      record: { status: "serverDataModified", abstractText: "server's", params: { DOCUMENT_FLAGS: "1" } },
      bodyOutdated: true,
    },
    {
      name: "an open editor with unconfirmed edits",
      stored: { collaborationStatus: "localDataModified" },
      record: { collaborationStatus: "localDataModified" },
    },
    {
      name: "an open editor whose last edits came after that body",
      stored: { collaborationStatus: "localDataModified", abstractText: "typed", dataModified: 2000 },
      server: { dataMd5: "new", dataModified: 1000 },
      record: { abstractText: "typed", dataModified: 2000 },
      bodyOutdated: true,
    },
    {
      name: "an unsent rename and an older body",
      stored: { status: "localInfoModified", changedFields: ["title"], markers: "red" },
      server: { dataMd5: "new", category: "/B/", tags: "t", markers: "" },
      record: { title: "here", category: "/B/", tags: "t", markers: "", dataMd5: "new", status: "localInfoModified" },
      bodyOutdated: true,
    },
    {
      name: "an unsent rename of a note that was encrypted elsewhere",
      stored: { status: "localInfoModified", changedFields: ["title"], abstractText: "secret" },
      server: { dataMd5: "new", protected: 1 },
      record: { title: "here", protected: 1, abstractText: "" },
      bodyOutdated: true,
    },
    {
      name: "an unsent body",
      stored: { status: "localDataModified", changedFields: [] },
      server: { dataMd5: "new" },
      record: { title: "there", dataMd5: "old", status: "localDataModified" },
    },
    {
      name: "a text that the server has lost, and others haven't seen",
      stored: { restoredVersion: 5 },
      server: { dataMd5: "new", restoredVersion: 4 },
      record: { title: "there", version: 6, dataMd5: "old", status: "localDataModified", basedOn: [] },
    },
    {
      name: "a text that the server has lost, in a note that was renamed here meanwhile",
      stored: { restoredVersion: 5, status: "localInfoModified", changedFields: ["title"] },
      server: { dataMd5: "new", category: "/B/" },
      record: { title: "here", category: "/B/", dataMd5: "old", status: "localDataModified", basedOn: [] },
    },
    {
      name: "a text that the server has lost, and others have brought back and changed",
      stored: { restoredVersion: 5 },
      server: { dataMd5: "new", restoredVersion: 5 },
      record: { dataMd5: "new", status: "serverDataModified" },
      bodyOutdated: true,
    },
    {
      name: "a note that no server is known to have",
      stored: { status: "localDataModified", version: 0 },
      record: { title: "here", status: "localDataModified" },
    },
    {
      name: "an unsent rename and an older cover",
      stored: { status: "localInfoModified", changedFields: ["title"] },
      server: { coverImage: 2 },
      record: { title: "here", coverImage: 2 },
      coverOutdated: true,
    },
    { name: "a newer record", stored: { version: 7 }, server: { dataMd5: "other", coverImage: 2 } },
  ])("$name", ({ stored, server = {}, record, bodyOutdated = false, coverOutdated = false }) => {
    const merge = mergeServerDoc(stored && here(stored), there(server));
    expect(merge).toEqual({ record: record && expect.objectContaining(record), bodyOutdated, coverOutdated });
  });
});

describe("a downloaded body meets", () => {
  test.each<Case>([
    {
      name: "an untouched note",
      stored: { status: "serverDataModified" },
      record: { title: "there", status: "normal" },
    },
    {
      name: "an unsent rename",
      stored: { status: "localInfoModified" },
      record: { title: "here", status: "localInfoModified" },
    },
    {
      name: "the record of a text that the server has lost",
      stored: { status: "serverDataModified", version: 7, dataMd5: "lost" },
      record: { version: 6, dataMd5: "old", status: "normal" },
    },
    {
      name: "a newer record",
      stored: { status: "serverDataModified", version: 7 },
      record: { title: "here", status: "normal" },
    },
  ])("$name", ({ stored = {}, record }) => {
    expect(mergeDownloadedDoc(here(stored), there({ dataMd5: "new" }))).toMatchObject({ ...record, dataMd5: "new" });
  });
});

test.each([
  ["oneWeek", 6, "", true],
  ["oneWeek", 7, "", false],
  ["all", 9000, "", true],
  ["title", 0, "", false],
  ["title", 9000, "Collaboration/template", true],
])("with the setting %s a note of %i days and the type %j belongs offline: %s", (setting, days, type, belongs) => {
  expect(shouldDownloadData(here({ type, dataModified: Date.now() - days * 86_400_000 }), setting)).toBe(belongs);
});
