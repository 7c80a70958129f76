import { describe, expect, inject, test, vi } from "vitest";
import { markdownToHtml } from "../../base/index.ts";
import { addNote, beforeAnswer, carry, download, twoDevices, upload } from "../testing/notes.ts";
import type { TestDevice } from "../testing/TestDevice.ts";
import { DocEncryption } from "./DocEncryption.ts";

const serverUrl = inject("serverUrl");
const PASSWORD = "open sesame";

const read = ({ kb }: TestDevice, docGuid: string) => kb.docApi.getHtml(docGuid);
const save = ({ kb }: TestDevice, docGuid: string, html: string, resources: string[] = []) =>
  kb.docApi.saveHtml(docGuid, html, "", resources, { password: PASSWORD });

async function openNote(html = "<p>old</p>", type = "") {
  const [here, there] = await twoDevices(serverUrl);
  const { docGuid } = await addNote(there, { html, type });
  await carry(there, here);
  await read(here, docGuid);
  return { here, there, docGuid };
}

describe("what two devices have written in one note", () => {
  test.each([
    { kind: "an HTML", type: "", write: (...lines: string[]) => lines.map((line) => `<p>${line}</p>`).join("") },
    { kind: "a Markdown", type: "lite/markdown", write: (...lines: string[]) => markdownToHtml(lines.join("\n\n")) },
  ])("without knowing of each other is put together, and isn't mixed: $kind note", async ({ type, write }) => {
    const [monday, tuesday] = ["Monday: walked 5 km by the river", "Tuesday: walked 3 km by the river"];
    const { here, there, docGuid } = await openNote(write("a < b", "old"), type);
    await save(there, docGuid, write("a < b", "old", monday));
    await save(here, docGuid, write("a < b, mine", "old"));
    await save(here, docGuid, write("a < b, mine too", "old", tuesday));
    await upload(there);
    await carry(here, there);
    const merged = write("a < b, mine too", "old", monday, tuesday);
    expect(await read(here, docGuid)).toBe(merged);
    expect(await read(there, docGuid)).toBe(merged);
    await download(here);
    const [ours, theirs] = await Promise.all([here, there].map(({ kb }) => kb.docApi.getDoc(docGuid, "local")));
    expect(ours?.abstractText).toContain("Monday");
    expect(ours?.abstractText).toBe(theirs?.abstractText);
  });

  test("stands once when they write on while they upload, and when an answer is lost", async () => {
    const { here, there, docGuid } = await openNote();
    await save(here, docGuid, "<p>old, one</p>");
    beforeAnswer(here, "/ks/note/upload/", () => save(here, docGuid, "<p>old, one, two</p>"));
    await upload(here);
    beforeAnswer(here, "/ks/note/upload/", () => Promise.reject(new TypeError("Failed to fetch")));
    await expect(upload(here)).rejects.toThrow();
    await save(here, docGuid, "<p>old, one, two, three</p>");
    await carry(here, there);
    expect(await read(there, docGuid)).toBe("<p>old, one, two, three</p>");

    beforeAnswer(here, "/ks/note/upload/", () => save(here, docGuid, "<p>old, one, two, three, four</p>"));
    await save(here, docGuid, "<p>old, one, two, three!</p>");
    await upload(here);
    await save(there, docGuid, "<p>old, one, two, three</p><p>theirs</p>");
    await upload(there);
    await carry(here, there);
    expect(await read(there, docGuid)).toBe("<p>old, one, two, three, four</p><p>theirs</p>");
  });

  test("stands once when the other has gone on from an upload whose answer was lost", async () => {
    const { here, there, docGuid } = await openNote();
    await save(here, docGuid, "<p>old</p><p>eggs butter</p>");
    beforeAnswer(here, "/ks/note/upload/", () => Promise.reject(new TypeError("Failed to fetch")));
    await expect(upload(here)).rejects.toThrow();
    await save(here, docGuid, "<p>old</p><p>eggs and butter</p>");
    await download(there);
    await save(there, docGuid, "<p>old</p><p>bread</p><p>eggs, butter</p>");
    await upload(there);
    await carry(here, there);
    expect(await read(there, docGuid)).toBe("<p>old</p><p>bread</p><p>eggs, and butter</p>");
  });

  test.each([
    { who: "who has sent it writes on", more: "<p>Call him</p>" },
    { who: "who has sent it writes no more", more: "" },
  ])("stands once when the other corrects what has arrived without an answer, and $who", async ({ more }) => {
    const { here, there, docGuid } = await openNote();
    const [sent, corrected] = ["teh roof", "the roof"].map(
      (what) => `<p>We have talked about ${what}</p><p>Plans come</p>`,
    );
    await save(here, docGuid, `<p>old</p>${sent}`);
    beforeAnswer(here, "/ks/note/upload/", () => Promise.reject(new TypeError("Failed to fetch")));
    await expect(upload(here)).rejects.toThrow();
    if (more) await save(here, docGuid, `<p>old</p>${sent}${more}`);
    await download(there);
    await save(there, docGuid, corrected ?? "");
    await upload(there);
    await carry(here, there);
    expect(await read(there, docGuid)).toBe(`${corrected}${more}`);
  });

  test("stands once when the other corrects it after encrypting the note", async () => {
    const { here, there, docGuid } = await openNote();
    await there.kb.certApi.initCert(PASSWORD);
    await save(here, docGuid, "<p>old</p><p>We have talked about teh roof</p>");
    beforeAnswer(here, "/ks/note/upload/", () => Promise.reject(new TypeError("Failed to fetch")));
    await expect(upload(here)).rejects.toThrow();
    await save(here, docGuid, "<p>old</p><p>We have talked about teh roof</p><p>Plans come</p>");
    await download(there);
    await there.kb.docApi.updateDocInfo(docGuid, { protected: 1, password: PASSWORD });
    await upload(there);
    await save(there, docGuid, "<p>old</p><p>We have talked about the roof</p>");
    await upload(there);
    await upload(here);
    await here.kb.docApi.decryptDoc(docGuid, PASSWORD);
    expect(await read(here, docGuid)).toBe("<p>old</p><p>We have talked about the roof</p><p>Plans come</p>");
  });

  test("isn't taken for deleted when it hasn't arrived and the other has used the same signs", async () => {
    const { here, there, docGuid } = await openNote();
    await save(here, docGuid, "<p>old</p><p>明天下午我们要去公司开会</p>");
    const { network } = here.machine;
    here.machine.network = () => Promise.reject(new TypeError("Failed to fetch"));
    await expect(upload(here)).rejects.toThrow();
    here.machine.network = network;
    await save(here, docGuid, "<p>old</p><p>明天下午我们要去公司开会</p><p>带上电脑</p>");
    const theirs = "今天我们公司的会议从下午三点开始。明天要去客户那里，下午回来开一个小会。";
    await save(there, docGuid, `<p>old</p><p>${theirs}</p>`);
    await upload(there);
    await carry(here, there);
    expect(await read(there, docGuid)).toBe(`<p>old</p><p>${theirs}</p><p>明天下午我们要去公司开会</p><p>带上电脑</p>`);
  });

  test("is put together when one writes on while the other fetches, and another sync there has heard of that", async () => {
    const { here, there, docGuid } = await openNote();
    await save(there, docGuid, "<p>old</p><p>theirs</p>");
    await upload(there);
    await save(here, docGuid, "<p>mine</p><p>old</p>");
    beforeAnswer(here, "/ks/note/download/", async () => {
      await save(there, docGuid, "<p>old</p><p>theirs, too</p>");
      await carry(there, here);
    });
    await carry(here, there);
    expect(await read(there, docGuid)).toBe("<p>mine</p><p>old</p><p>theirs, too</p>");
  });

  test("keeps the pictures of both", async () => {
    const { here, there, docGuid } = await openNote();
    const add = async (device: TestDevice, name: string, html: string) => {
      await device.kb.docApi.saveResource(docGuid, name, new Blob([name]));
      await save(device, docGuid, html, [name]);
    };
    await add(there, "theirs.png", '<p>old</p><img src="index_files/theirs.png">');
    await add(here, "mine.png", '<img src="index_files/mine.png"><p>old</p>');
    await upload(there);
    await carry(here, there);
    expect(await read(there, docGuid)).toContain("mine");
    const pictures = await there.kb.docApi.getAllResources(docGuid);
    expect(pictures.map(({ buffer }) => new TextDecoder().decode(buffer)).sort()).toEqual(["mine.png", "theirs.png"]);
  });

  test.each([
    { order: "before", prepare: download },
    { order: "while", prepare: upload },
  ])(
    "stays HTML when one of them learns $order it uploads that the other has made Markdown of it",
    async ({ prepare }) => {
      const { here, there, docGuid } = await openNote();
      await there.kb.docApi.saveHtml(docGuid, markdownToHtml("old"), "", [], { type: "lite/markdown" });
      await save(here, docGuid, "<p>old, mine</p>");
      await upload(there);
      await prepare(here);
      await carry(here, there);
      expect(await read(there, docGuid)).toBe("<p>old, mine</p>");
      expect((await there.kb.docApi.getDoc(docGuid)).type).toBe("");
    },
  );

  test("isn't taken for deleted by a device that has only renamed the note", async () => {
    const { here, there, docGuid } = await openNote();
    const { dataMd5: basedOn } = await here.kb.docApi.getDoc(docGuid);
    await here.kb.docApi.updateDocInfo(docGuid, { title: "renamed" });
    await save(there, docGuid, "<p>old</p><p>theirs</p>");
    await carry(there, here);
    await expect(here.kb.docApi.saveHtml(docGuid, "<p>old, mine</p>", "", [], { basedOn })).rejects.toThrow();
  });
});

describe("encrypting a note", () => {
  test.each([
    { name: "fetches what another device has written", isUploaded: true },
    { name: "joins what another device has written without a network", isUploaded: false },
  ])("$name", async ({ isUploaded }) => {
    const { here, there, docGuid } = await openNote();
    await here.kb.certApi.initCert(PASSWORD);
    await save(there, docGuid, "<p>old</p><p>theirs</p>");
    if (isUploaded) await upload(there);
    await here.kb.docApi.updateDocInfo(docGuid, { protected: 1, password: PASSWORD });
    if (!isUploaded) await upload(there);
    await carry(here, there);
    await there.kb.docApi.decryptDoc(docGuid, PASSWORD);
    expect(await read(there, docGuid)).toBe("<p>old</p><p>theirs</p>");

    await save(there, docGuid, "<p>old</p><p>theirs</p><p>more</p>");
    await upload(there);
    await here.kb.docApi.updateDocInfo(docGuid, { protected: 0, password: PASSWORD });
    expect(await read(here, docGuid)).toBe("<p>old</p><p>theirs</p><p>more</p>");
  });

  test("keeps a picture that another device has added meanwhile, also when one writes on", async () => {
    const { here, there, docGuid } = await openNote();
    await here.kb.certApi.initCert(PASSWORD);
    await here.kb.docApi.updateDocInfo(docGuid, { protected: 1, password: PASSWORD });
    const html = '<p>old</p><img src="index_files/a.png">';
    await there.kb.docApi.saveResource(docGuid, "a.png", new Blob(["a picture"]));
    await save(there, docGuid, html, ["a.png"]);
    await upload(there);
    await upload(here);
    await save(here, docGuid, `${html}<p>more</p>`, ["a.png"]);
    await carry(here, there);
    await there.kb.docApi.decryptDoc(docGuid, PASSWORD);
    const [picture] = await there.kb.docApi.getAllResources(docGuid);
    expect(new TextDecoder().decode(picture?.buffer)).toBe("a picture");
  });

  test("keeps a picture that another device, which writes on, has never fetched", async () => {
    const { here, there, docGuid } = await openNote();
    await there.kb.certApi.initCert(PASSWORD);
    const picture = '<img src="index_files/a.png">';
    await there.kb.docApi.saveResource(docGuid, "a.png", new Blob(["a picture"]));
    await save(there, docGuid, `<p>old</p>${picture}`, ["a.png"]);
    await carry(there, here);
    await read(here, docGuid);
    await there.kb.docApi.updateDocInfo(docGuid, { protected: 1, password: PASSWORD });
    await upload(there);
    await save(here, docGuid, `<p>old, mine</p>${picture}`, ["a.png"]);
    await upload(here);
    await here.kb.docApi.decryptDoc(docGuid, PASSWORD);
    await carry(here, there);
    await there.kb.docApi.decryptDoc(docGuid, PASSWORD);
    expect(await read(there, docGuid)).toBe(`<p>old, mine</p>${picture}`);
    const [stored] = await there.kb.docApi.getAllResources(docGuid);
    expect(new TextDecoder().decode(stored?.buffer)).toBe("a picture");
  });

  const PAGE = "<p>old</p><p>theirs</p>";

  interface Gesture {
    isProtected: 0 | 1;
    /** What is written in the note before it is locked. */
    html?: string;
    isShownAgain?: boolean;
  }

  /** One device changes the note's protection while the other, without knowing of that, writes. */
  async function protectWhileOtherWrites({ isProtected, html, isShownAgain }: Gesture) {
    const { here, there, docGuid } = await openNote();
    const { docApi, certApi } = here.kb;
    await certApi.initCert(PASSWORD);
    if (!isProtected) {
      await docApi.updateDocInfo(docGuid, { protected: 1, password: PASSWORD });
      await carry(here, there);
      await there.kb.docApi.decryptDoc(docGuid, PASSWORD);
    }
    await docApi.updateDocInfo(docGuid, { protected: isProtected, password: PASSWORD });
    if (html) await save(here, docGuid, html);
    if (isProtected) await docApi.encryptDoc(docGuid);
    if (isShownAgain) await docApi.decryptDoc(docGuid, PASSWORD);
    await save(there, docGuid, PAGE);
    await upload(there);
    for (const device of [here, there]) await carry(device, device);
    const readLocked = async (device: TestDevice) => {
      expect(await device.kb.docApi.getDoc(docGuid)).toMatchObject({ protected: 1 });
      await device.kb.docApi.decryptDoc(docGuid, PASSWORD);
      return read(device, docGuid);
    };
    return { here, there, docGuid, readLocked };
  }

  test.each<Gesture>([{ isProtected: 1 }, { isProtected: 1, isShownAgain: true }, { isProtected: 0 }])(
    "or decrypting it leaves the newer text of another device: %j",
    async (gesture) => {
      const { here, there, readLocked } = await protectWhileOtherWrites(gesture);
      expect([await readLocked(here), await readLocked(there)]).toEqual([PAGE, PAGE]);
    },
  );

  test.each<Gesture>([{ isProtected: 1 }, { isProtected: 0 }])(
    "or decrypting it lets two texts be joined once it is unlocked where that was done: %j",
    async (gesture) => {
      const { here, there, readLocked } = await protectWhileOtherWrites({ ...gesture, html: "<p>mine</p><p>old</p>" });
      expect(await readLocked(there)).toBe(PAGE);
      const joined = "<p>mine</p><p>old</p><p>theirs</p>";
      expect(await readLocked(here)).toBe(joined);
      await carry(here, there);
      expect(await readLocked(there)).toBe(joined);
    },
  );
});

describe("what two devices have written in one encrypted note", () => {
  /** Unlocked on both. */
  async function openProtected(html = "<p>old</p><p>gone</p>") {
    const { here, there, docGuid } = await openNote(html);
    await here.kb.certApi.initCert(PASSWORD);
    await here.kb.docApi.updateDocInfo(docGuid, { protected: 1, password: PASSWORD });
    await carry(here, there);
    await there.kb.docApi.decryptDoc(docGuid, PASSWORD);
    const unlock = async (device: TestDevice) => {
      await device.kb.docApi.decryptDoc(docGuid, PASSWORD);
      return read(device, docGuid);
    };
    return { here, there, docGuid, unlock };
  }

  test.each([{ isLocked: false }, { isLocked: true }])(
    "is put together once it is unlocked where the later text lies: %j",
    async ({ isLocked }) => {
      const { here, there, docGuid, unlock } = await openProtected();
      const add = async (device: TestDevice, name: string, html: string) => {
        await device.kb.docApi.saveResource(docGuid, name, new Blob([name]));
        await save(device, docGuid, `${html}<img src="index_files/${name}">`, [name]);
      };
      await add(there, "theirs.png", "<p>old</p><p>gone</p><p>theirs</p>");
      await save(here, docGuid, "<p>mine</p><p>old</p>");
      if (isLocked) await here.kb.docApi.encryptDoc(docGuid);
      await upload(there);
      expect(await upload(here)).toEqual([]);
      await here.kb.docApi.updateDocInfo(docGuid, { title: "renamed" });
      // Nobody has opened it since.
      expect(await upload(here)).toMatchObject([{ docGuid, err: { extern: "encrypt" } }]);
      await download(there);
      expect(await there.kb.docApi.getDoc(docGuid)).toMatchObject({ title: "renamed" });

      const joined = '<p>mine</p><p>old</p><p>theirs</p><img src="index_files/theirs.png">';
      expect(await unlock(here)).toBe(joined);
      await carry(here, there);
      expect(await unlock(there)).toBe(joined);
      const [picture] = await there.kb.docApi.getAllResources(docGuid);
      expect(new TextDecoder().decode(picture?.buffer)).toBe("theirs.png");
    },
  );

  test.each([{ isLocked: false }, { isLocked: true }])(
    "stands once when the other has gone on from an upload whose answer was lost: %j",
    async ({ isLocked }) => {
      const { here, there, docGuid, unlock } = await openProtected("<p>old</p>");
      await save(here, docGuid, "<p>old</p><p>We have talked about teh roof</p>");
      beforeAnswer(here, "/ks/object/upload/", () => Promise.reject(new TypeError("Failed to fetch")));
      await expect(upload(here)).rejects.toThrow();
      await save(here, docGuid, "<p>old</p><p>We have talked about teh roof</p><p>Plans come</p>");
      if (isLocked) await here.kb.docApi.encryptDoc(docGuid);
      await download(there);
      await unlock(there);
      await save(there, docGuid, "<p>old</p><p>We have talked about the roof</p>");
      await upload(there);
      await upload(here);
      expect(await unlock(here)).toBe("<p>old</p><p>We have talked about the roof</p><p>Plans come</p>");
    },
  );

  test.each([
    { name: "has written on, too", isWritten: true },
    { name: "has done nothing else", isWritten: false },
  ])("stays, and encrypted, when one cancels the encryption and $name", async ({ isWritten }) => {
    const { here, there, docGuid, unlock } = await openProtected();
    await save(here, docGuid, "<p>mine</p><p>old</p>");
    await here.kb.docApi.encryptDoc(docGuid);
    await there.kb.docApi.updateDocInfo(docGuid, { protected: 0, password: PASSWORD });
    if (isWritten) await save(there, docGuid, "<p>old</p><p>gone</p><p>theirs</p>");
    await carry(there, here);
    expect(await upload(here)).toEqual([]);
    const joined = isWritten ? "<p>mine</p><p>old</p><p>theirs</p>" : "<p>mine</p><p>old</p>";
    if (isWritten) await unlock(here);
    await carry(here, there);
    expect(await unlock(there)).toBe(joined);
  });

  test.each([{ isFetched: false }, { isFetched: true }])(
    "is put together when one cancels the encryption while a sync brings the other text: %j",
    async ({ isFetched }) => {
      const { here, there, docGuid, unlock } = await openProtected();
      await save(there, docGuid, "<p>old</p><p>gone</p><p>theirs</p>");
      await upload(there);
      await save(here, docGuid, "<p>mine</p><p>old</p>");
      const cancel = () => here.kb.docApi.updateDocInfo(docGuid, { protected: 0, password: PASSWORD });
      if (isFetched) {
        const encryption = here.container.get(DocEncryption);
        const decryptDoc = encryption.decryptDoc.bind(encryption);
        vi.spyOn(encryption, "decryptDoc").mockImplementationOnce(async (...args) => {
          const wasLocked = await decryptDoc(...args);
          await upload(here);
          return wasLocked;
        });
        await cancel();
      } else {
        beforeAnswer(here, "/ks/object/download/", cancel);
        await upload(here);
        // The other has written in an encrypted note.
        await unlock(here);
      }
      await carry(here, there);
      if (!isFetched) await unlock(there);
      for (const device of [here, there])
        expect(await read(device, docGuid)).toBe("<p>mine</p><p>old</p><p>theirs</p>");
    },
  );

  test("leaves nothing readable on a device once the note is locked", async () => {
    const { here, there, docGuid, unlock } = await openProtected();
    await save(there, docGuid, "<p>old</p><p>theirs</p>");
    await save(here, docGuid, "<p>mine</p><p>old</p>");
    // The answer comes when the note is locked already.
    beforeAnswer(here, "/ks/object/upload/", async () => {
      await save(here, docGuid, "<p>mine, too</p><p>old</p>");
      await here.kb.docApi.encryptDoc(docGuid);
    });
    await upload(here);
    await carry(there, here);
    await upload(here);
    for (const device of [here, there]) {
      await unlock(device);
      await device.kb.docApi.encryptDoc(docGuid);
      const rows = await device.container.get("data.service").dataRepository.rows.all();
      expect(rows.filter(({ dataType }) => dataType !== "document")).toEqual([]);
      for (const { dataId } of rows) {
        const stored = await device.container
          .get("data.service")
          .dataRepository.ensure({ kbGuid: device.kbGuid, docGuid }, dataId);
        expect((await stored.data.text()).slice(0, 4)).toBe("QMZR");
      }
    }
  });
});
