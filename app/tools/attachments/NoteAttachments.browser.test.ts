import { expect, inject, onTestFinished, test, vi } from "vitest";
import {
  addNote,
  bytesOf,
  carry,
  download,
  newDevice,
  textOf,
  twoDevices,
  upload,
} from "../../../sdk/testing/notes.ts";
import type { TestDevice } from "../../../sdk/testing/TestDevice.ts";
import { closeFilePreview, outsideEdits, shownPreview } from "../../editorext/files/fileRequests.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { NoteAttachments } from "./NoteAttachments.ts";

/** Another program, with which each file is edited. @returns what saves the file there. */
function openProgram() {
  const stat = { size: 1, mtime: new Date() };
  const editFile = (_bytes: Uint8Array, _ext: string, fileName: string) => Promise.resolve({ fileName, stat });
  let content = "";
  const loadWatchedFile = () => Promise.resolve(bytesOf(content));
  const watchFile = { watchFile: () => Promise.resolve("key"), unwatchFile: () => Promise.resolve(), loadWatchedFile };
  vi.stubGlobal("orvApp", { utils: { shell: { editFile }, watchFile } });
  onTestFinished(() => void vi.unstubAllGlobals());
  return (text: string) => (content = text);
}

type Change = (device: TestDevice, file: { docGuid: string; attGuid: string }) => Promise<unknown>;

const saveAnew: Change = ({ kb }, file) => kb.attachmentApi.saveAttachment(file, new File(["theirs"], "plan.txt"));

test.each<{ name: string; change: Change; isHeardOf?: false; files: string[] }>([
  { name: "left alone", change: () => Promise.resolve(), files: ["plan.txt: third"] },
  {
    name: "renamed",
    change: ({ kb }, file) => kb.attachmentApi.saveAttachment({ ...file, name: "map.txt" }),
    files: ["map.txt: third"],
  },
  {
    name: "saved anew",
    change: saveAnew,
    files: ["plan (2).txt: third", "plan.txt: theirs"],
  },
  {
    name: "saved anew since the last sync",
    change: saveAnew,
    isHeardOf: false,
    files: ["plan (2).txt: third", "plan.txt: theirs"],
  },
  {
    name: "deleted",
    change: ({ kb, kbGuid }, file) => kb.attachmentApi.deleteAttachment({ kbGuid, ...file }),
    files: ["plan.txt: third"],
  },
])(
  "an attachment that is $name elsewhere while it is out for its third edit",
  async ({ change, isHeardOf = true, files }) => {
    const [here, elsewhere] = await twoDevices(inject("serverUrl"));
    const { docGuid } = await addNote(here);
    const { attachmentApi } = here.kb;
    const original = await attachmentApi.saveAttachment({ docGuid }, new File(["original"], "plan.txt"));
    await carry(here, elsewhere);

    const write = openProgram();
    const store = { noteList: { updateNote: () => {} } } as unknown as AppStore;
    const attachments = new NoteAttachments(store, here.kb, docGuid);
    for (const text of ["first", "second", "third"]) {
      // As the panel has listed it before the edits.
      await attachments.editOutside(original);
      if (text === "third") {
        await carry(here, elsewhere);
        await change(elsewhere, { docGuid, attGuid: original.attGuid });
        await upload(elsewhere);
        if (isHeardOf) await download(here);
      }
      write(text);
      await outsideEdits[0]?.finish();
    }

    await carry(here, elsewhere);
    const stored = await elsewhere.kb.attachmentApi.getDocAttachments(docGuid);
    const read = async ({ attGuid, name }: (typeof stored)[0]) =>
      `${name}: ${textOf((await elsewhere.kb.attachmentApi.getAttachmentData(docGuid, attGuid)).data)}`;
    expect((await Promise.all(stored.map(read))).toSorted()).toEqual(files);
  },
);

test("an attachment is edited and comes back also while the server gives no answer", async () => {
  const device = await newDevice(inject("serverUrl"));
  const { docGuid } = await addNote(device);
  const original = await device.kb.attachmentApi.saveAttachment({ docGuid }, new File(["original"], "plan.txt"));
  device.machine.network = () => new Promise(() => {});

  const write = openProgram();
  const store = { noteList: { updateNote: () => {} } } as unknown as AppStore;
  await new NoteAttachments(store, device.kb, docGuid).editOutside(original);
  write("edited");
  await outsideEdits[0]?.finish();
  expect(textOf((await device.kb.attachmentApi.getAttachmentData(docGuid, original.attGuid)).data)).toBe("edited");
}, 50_000);

test.each([
  { name: "Minutes.DOCX", isWanted: true, isShownHere: true },
  { name: "Minutes.docx", isWanted: false, isShownHere: false },
  { name: "plan.txt", isWanted: true, isShownHere: false },
])("$name is previewed, and previews are wanted: $isWanted", async ({ name, isWanted, isShownHere }) => {
  const device = await newDevice(inject("serverUrl"));
  const { docGuid } = await addNote(device);
  const attachment = await device.kb.attachmentApi.saveAttachment({ docGuid }, new File(["text"], name));
  const openFile = vi.fn(() => Promise.resolve(""));
  vi.stubGlobal("orvApp", { utils: { shell: { openFile } } });
  onTestFinished(() => void vi.unstubAllGlobals());
  const store = { requireSettings: () => ({ getBool: () => Promise.resolve(isWanted) }) } as unknown as AppStore;

  await new NoteAttachments(store, device.kb, docGuid).preview(attachment);
  const shown = shownPreview.get();
  expect(shown && (await (await fetch(shown.resourceUrl)).text())).toBe(isShownHere ? "text" : undefined);
  expect(openFile).toHaveBeenCalledTimes(isShownHere ? 0 : 1);
  closeFilePreview();
});
