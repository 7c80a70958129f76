import { describe, expect, inject, test } from "vitest";
import { constants } from "../core/constants.ts";
import {
  addNote,
  beforeAnswer,
  cachedIds,
  carry,
  download,
  evictCache,
  textOf,
  twoDevices,
  upload,
} from "../testing/notes.ts";
import type { TestDevice } from "../testing/TestDevice.ts";
import type { AttachmentEntity } from "./AttachmentEntity.ts";

type Shared = Awaited<ReturnType<typeof sharedAttachment>>;

async function sharedAttachment(content = "one") {
  const [a, b] = await twoDevices(inject("serverUrl"));
  const { docGuid } = await addNote(a);
  const { attGuid } = await a.kb.attachmentApi.saveAttachment({ docGuid }, new File([content], "f.txt"));
  await carry(a, b);
  return {
    a,
    b,
    docGuid,
    attGuid,
    read: async (device: TestDevice) =>
      textOf((await device.kb.attachmentApi.getAttachmentData(docGuid, attGuid)).data),
    record: (device: TestDevice) => device.kb.attachmentApi.getAttachment(docGuid, attGuid),
    rename: (device: TestDevice, name: string) => device.kb.attachmentApi.saveAttachment({ docGuid, attGuid, name }),
    replace: (device: TestDevice, text: string) =>
      device.kb.attachmentApi.saveAttachment({ docGuid, attGuid }, new File([text], "other.txt")),
  };
}

describe("an attachment", () => {
  test("that is unsent when its note is deleted elsewhere comes back from the trash with the note", async () => {
    const { a, b, docGuid, read, replace } = await sharedAttachment();
    await replace(b, "two");
    const added = await b.kb.attachmentApi.saveAttachment({ docGuid }, new File(["new"], "g.txt"));
    await a.kb.docApi.deleteDoc({ kbGuid: a.kbGuid, docGuid });
    await carry(a, b);
    expect(await b.kb.attachmentApi.getDocAttachments(docGuid)).toEqual([]);

    await a.kb.deletedApi.recoverDeleted(docGuid);
    await download(a);
    const { data } = await a.kb.attachmentApi.getAttachmentData(docGuid, added.attGuid);
    expect([await read(a), textOf(data)]).toEqual(["two", "new"]);
  });

  test("can be read without a network once all of them have been downloaded", async () => {
    const { b, read, record } = await sharedAttachment();
    await b.container.get("attachment.service").downloadData(b.kbGuid);
    b.machine.online = false;
    expect([await read(b), (await record(b)).status]).toEqual(["one", "normal"]);
  });

  test("of several parts is fetched when it is first read, and again when it was evicted", async () => {
    const content = "0123456789".repeat(500_000);
    const { b, read, record } = await sharedAttachment(content);
    expect(await record(b)).toMatchObject({ name: "f.txt", dataSize: 5_000_000, status: "serverDataModified" });
    expect((await read(b)) === content).toBe(true);
    await download(b);
    expect((await record(b)).status).toBe("normal");
    await evictCache(b);
    expect((await read(b)) === content).toBe(true);
  });

  test("that is outdated is fetched anew after a rename, and keeps the rename", async () => {
    const { a, b, read, record, rename, replace } = await sharedAttachment();
    await read(b);
    await replace(a, "two");
    await carry(a, b);
    await rename(b, "renamed.txt");
    await download(b);
    expect(await read(b)).toBe("two");
    await carry(b, a);
    expect([(await record(a)).name, await read(a)]).toEqual(["renamed.txt", "two"]);
  });

  const loseAnswer = (device: TestDevice) =>
    beforeAnswer(device, "/ks/object/upload/", () => Promise.reject(new TypeError("Failed to fetch")));

  test.each<{ name: string; act: (all: Shared) => Promise<unknown>; files: string[] }>([
    {
      name: "one after the other",
      act: ({ a, b, replace }) => replace(a, "two").then(() => replace(b, "three")),
      files: ["f (2).txt: three", "f.txt: two"],
    },
    {
      name: "in the same instant",
      async act({ a, b, replace }) {
        await replace(b, "three");
        beforeAnswer(b, "/ks/attachment/upload/", () => replace(a, "two").then(() => upload(a)));
        await upload(b);
      },
      files: ["f (2).txt: three", "f.txt: two"],
    },
    {
      name: "by the same file",
      act: ({ a, b, replace }) => replace(a, "two").then(() => replace(b, "two")),
      files: ["f.txt: two"],
    },
    {
      name: "in turn, while the answers to the first were lost",
      async act({ a, b, replace }) {
        for (const text of ["two", "three"]) {
          await replace(a, text);
          loseAnswer(a);
          await expect(upload(a)).rejects.toThrow();
        }
        await download(b);
        await replace(b, "four");
        await upload(b);
      },
      files: ["f.txt: four"],
    },
    {
      name: "though one of them had to send twice",
      async act({ a, b, replace }) {
        await replace(a, "two");
        loseAnswer(a);
        await expect(upload(a)).rejects.toThrow();
        await replace(a, "three");
        await upload(a);
        await replace(b, "four");
      },
      files: ["f (2).txt: four", "f.txt: three"],
    },
  ])("that two have replaced $name loses and doubles none: $files", async ({ act, files }) => {
    const shared = await sharedAttachment();
    const { a, b, docGuid } = shared;
    await act(shared);
    await carry(a, b);
    await carry(b, a);
    await download(b);
    for (const { kb } of [a, b]) {
      const read = async ({ name, attGuid }: AttachmentEntity) =>
        `${name}: ${textOf((await kb.attachmentApi.getAttachmentData(docGuid, attGuid)).data)}`;
      const stored = await kb.attachmentApi.getDocAttachments(docGuid);
      expect((await Promise.all(stored.map(read))).toSorted()).toEqual(files);
    }
  });

  test("that is deleted here with an unsent file leaves in the trash also the one that somebody has put there since", async () => {
    const { a, b, docGuid, replace, record } = await sharedAttachment();
    await replace(a, "two");
    await upload(a);
    await replace(b, "three");
    await b.kb.attachmentApi.deleteAttachment(await record(b));
    await upload(b);
    await upload(b);
    const deleted = await a.kb.deletedApi.getDeletedAttachments();
    await a.kb.deletedApi.recoverDeleted(...deleted.map(({ attGuid }) => attGuid));
    await download(a);
    const stored = await a.kb.attachmentApi.getDocAttachments(docGuid);
    const files = stored.map(({ attGuid }) => a.kb.attachmentApi.getAttachmentData(docGuid, attGuid));
    expect((await Promise.all(files)).map(({ data }) => textOf(data)).toSorted()).toEqual(["three", "two"]);
  });

  test("keeps bytes that were saved during its download or its upload", async () => {
    const { a, b, read, replace } = await sharedAttachment();
    beforeAnswer(b, "/ks/object/download/", () => replace(b, "two"));
    expect(await read(b)).toBe("two");
    beforeAnswer(b, "/ks/object/upload/", () => replace(b, "three"));
    await upload(b);
    await carry(b, a);
    expect(await read(a)).toBe("three");
  });

  test("whose unsent bytes are lost is reported and doesn't hold up the next", async () => {
    const { a, b, docGuid, replace } = await sharedAttachment();
    await replace(a, "two");
    await evictCache(a);
    await a.kb.attachmentApi.saveAttachment({ docGuid }, new File(["g"], "g.txt"));
    expect(await upload(a)).toMatchObject([{ docGuid, err: { code: 404 } }]);
    await download(b);
    expect(await b.kb.attachmentApi.getDocAttachments(docGuid)).toHaveLength(2);
  });

  test("is copied from the server's bytes, and deleted everywhere", async () => {
    const { a, b, docGuid, attGuid, record } = await sharedAttachment();
    const target = await addNote(b);
    await b.kb.attachmentApi.copyAttachments(b.kbGuid, docGuid, target.docGuid);
    await b.kb.attachmentApi.deleteAttachment(await record(b));
    await carry(b, a);
    expect(await a.kb.attachmentApi.getDocAttachments(docGuid)).toEqual([]);
    expect([...(await cachedIds(a)), ...(await cachedIds(b))]).not.toContain(attGuid);
    expect(await a.kb.deletedApi.getDeletedAttachments()).toMatchObject([{ attGuid }]);
    const [copy = expect.unreachable()] = await a.kb.attachmentApi.getDocAttachments(target.docGuid);
    expect(textOf((await a.kb.attachmentApi.getAttachmentData(target.docGuid, copy.attGuid)).data)).toBe("one");
  });

  test("above the size limit is refused", async () => {
    const { a, docGuid } = await sharedAttachment();
    const file = Object.defineProperty(new File([], "big"), "size", { value: constants.SizeLimit + 1 });
    await expect(a.kb.attachmentApi.saveAttachment({ docGuid }, file)).rejects.toMatchObject({ extern: "TooLarge" });
  });
});
