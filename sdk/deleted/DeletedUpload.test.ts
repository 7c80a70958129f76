import { expect, inject, test } from "vitest";
import { addNote, newDevice, upload } from "../testing/notes.ts";

test("a deletion that the server fails to take stays, and holds up none of the later batches", async () => {
  const device = await newDevice(inject("serverUrl"));
  const { kb, machine, container } = device;
  const notes = [];
  for (const title of ["a", "b", "c", "d", "e"]) notes.push(await addNote(device, { title }));
  await upload(device);
  for (const note of notes) await kb.docApi.deleteDoc(note);
  const refused = notes.filter(({ title }) => title === "b" || title === "d").map(({ docGuid }) => docGuid);
  machine.network = (url, init) =>
    refused.some((guid) => JSON.stringify([url, init.body]).includes(guid))
      ? Promise.resolve(Response.json({ returnCode: 500, returnMessage: "A fault" }))
      : fetch(url, init);

  const told: unknown[] = [];
  const relays = {
    onDocDeleted: () => {},
    send: ({ message }: { message: { title?: string | undefined } }) => void told.push(message.title),
    syncEditorDoc: () => Promise.resolve(false),
    sendFiles: () => Promise.resolve(),
  };
  await container.get("deleted.service").uploadDeleted(2, relays);
  expect(new Set(told)).toEqual(new Set(["b", "d"]));
  const inTrash = async () => (await kb.deletedApi.getDeletedDocs()).map(({ title }) => title).sort();
  expect(await inTrash()).toEqual(["a", "c", "e"]);

  machine.network = fetch;
  await container.get("deleted.service").uploadDeleted(2, relays);
  expect(await inTrash()).toEqual(["a", "b", "c", "d", "e"]);
});
