import { mkdir, mkdtemp, rm, symlink, writeFile } from "node:fs/promises";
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
  await mkdir(join(folder, "lu26w5.tmp"));
  for (const [name, bytes] of Object.entries({
    "msohtmlclip1/01/a.gif": PIXEL,
    "msohtmlclip1/01/b.gif": "secret",
    "lu26w5.tmp/lu26w9_tmp_3196dd416c08cbb1.gif": PIXEL,
    "lu26w5.tmp/lu26w6.tmp": PIXEL,
    "c.gif": PIXEL,
  }))
    await writeFile(join(folder, name), bytes);
  await symlink(join(folder, "c.gif"), join(folder, "lu26w5.tmp", "lu26w9_tmp_c.gif"));
});
afterAll(() => rm(folder, { recursive: true }));

test.each(["msohtmlclip1/01/a.gif", "lu26w5.tmp/lu26w9_tmp_3196dd416c08cbb1.gif"])("reads %s", async (name) => {
  expect(await readClipboardPicture(pathToFileURL(join(folder, name)))).toEqual(PIXEL);
});

test.each([
  "msohtmlclip1/01/b.gif",
  "c.gif",
  "msohtmlclip1/../c.gif",
  "msohtmlclip1/01/gone.gif",
  "lu26w5.tmp/lu26w6.tmp",
  "lu26w5.tmp/lu26w9_tmp_c.gif",
])("refuses %s", async (name) => {
  await expect(readClipboardPicture(new URL(`${pathToFileURL(folder).href}/${name}`))).rejects.toThrow();
});

test("asks no other computer", async () => {
  await expect(readClipboardPicture(new URL("file://host/msohtmlclip1/01/a.gif"))).rejects.toThrow("another computer");
});
