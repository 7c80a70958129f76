import { createHash, randomBytes, randomUUID } from "node:crypto";
import { type FileHandle, open } from "node:fs/promises";
import { expect, onTestFinished, test, vi } from "vitest";
import { RawEditor } from "../editing/testing/RawEditor.ts";
import { serveThisFile } from "../testing/serveThisFile.ts";
import { TestNote } from "../testing/TestNote.ts";

const server = await serveThisFile();

/** @returns what makes room again. */
async function fillDisk(): Promise<() => void> {
  const file = await open(import.meta.filename);
  const append = vi.spyOn(Object.getPrototypeOf(file) as FileHandle, "appendFile");
  await file.close();
  append.mockRejectedValue(Object.assign(new Error("no space left on device"), { code: "ENOSPC" }));
  onTestFinished(() => append.mockRestore());
  return () => append.mockRestore();
}

test("uploads of all kinds, side by side, are told of a full disk, and arrive when there is room", async () => {
  const ann = await server.signUp();
  const note = await TestNote.create(ann);
  const coEdited = await RawEditor.of(ann, ann.kbGuid, randomUUID());
  const { key } = await note.announceAttachment("file");

  const picture = (bytes: number) => {
    const [form, content] = [new FormData(), randomBytes(bytes)];
    form.append("file-hash", createHash("sha256").update(content).digest("base64url"));
    form.append("file", new Blob([content]), "a.png");
    return form;
  };
  const uploads = () => [
    coEdited.http("/resources", picture(1000)),
    // Its sender is still at it when the disk refuses the first bytes.
    coEdited.http("/resources", picture(20_000_000)),
    coEdited.http("/resources/thumbnail", picture(1_000_000)),
    ann.fetch("POST", `/ks/note/cover/image/${note.path}`, picture(1000)),
    note.sendPart(key, "attachment", "file", "data").then(
      () => new Response("stored"),
      (error: Error) => new Response(error.message),
    ),
  ];
  const answers = () => Promise.all(uploads().map(async (answer) => (await answer).text()));

  const makeRoom = await fillDisk();
  for (const answer of await answers()) expect(answer).toContain("the disk is full");
  makeRoom();
  for (const answer of await answers()) expect(answer).toMatch(/^\["|"returnCode":200|^stored/);
});
