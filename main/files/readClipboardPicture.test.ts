import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { afterAll, beforeAll, expect, test } from "vitest";
import { readClipboardPicture } from "./readClipboardPicture.ts";

const PIXEL = Buffer.from("R0lGODlhAQABAAAAACwAAAAAAQABAAACAkQBADs=", "base64");

let folder: string;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "clipboard-"));
  await mkdir(join(folder, "msohtmlclip1", "01"), { recursive: true });
  for (const [name, bytes] of Object.entries({
    "msohtmlclip1/01/a.gif": PIXEL,
    "msohtmlclip1/01/b.gif": "secret",
    "c.gif": PIXEL,
  }))
    await writeFile(join(folder, name), bytes);
});
afterAll(() => rm(folder, { recursive: true }));

test("reads the clipboard's own pictures", async () => {
  expect(await readClipboardPicture(pathToFileURL(join(folder, "msohtmlclip1/01/a.gif")))).toEqual(PIXEL);
});

test.each(["msohtmlclip1/01/b.gif", "c.gif", "msohtmlclip1/../c.gif", "msohtmlclip1/01/gone.gif"])(
  "refuses %s",
  async (name) => {
    await expect(readClipboardPicture(new URL(`${pathToFileURL(folder).href}/${name}`))).rejects.toThrow();
  },
);

test("asks no other computer", async () => {
  await expect(readClipboardPicture(new URL("file://host/msohtmlclip1/01/a.gif"))).rejects.toThrow("another computer");
});
