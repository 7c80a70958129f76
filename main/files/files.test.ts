import { mkdir, mkdtemp, readdir, readFile, readlink, rm, stat, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { basename, dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { delay } from "../../base/index.ts";
import { appLock } from "../windows/appLock.ts";
import { askWhereToSave } from "./askWhereToSave.ts";
import { FileWatcher } from "./FileWatcher.ts";
import { readOrdinaryFile } from "./readOrdinaryFile.ts";
import { nameCopy, writeTemporaryCopy } from "./writeTemporaryCopy.ts";
import { writeWholeFile } from "./writeWholeFile.ts";

let folder: string;
beforeEach(async () => void (folder = await mkdtemp(join(tmpdir(), "orvella-files-"))));
afterEach(() => rm(folder, { recursive: true }));

test.each([
  ["a.txt", "png", /^a\.txt$/],
  ["../../up.txt", "png", /^up\.txt$/],
  ["C:\\Windows\\up.txt", "png", /^up\.txt$/],
  ["..", "png", /^[\da-f-]{36}\.png$/],
  [undefined, "/../../png", /^[\da-f-]{36}\.png$/],
])("the copy named %s with the ending %s lies in the folder itself", async (name, ext, expected) => {
  const path = await writeTemporaryCopy(folder, "中", nameCopy(ext, name));
  expect(dirname(path)).toBe(folder);
  expect(basename(path)).toMatch(expected);
  expect(await readFile(path, "utf8")).toBe("中");
});

test("nothing asks where to save while the application is locked, nor for a user who was signed out there", async () => {
  const showSaveDialog = vi.fn((_folder: string, name: string) => Promise.resolve(`/chosen/${name}`));
  const ask = (name: string) => askWhereToSave({ getDownloadsDir: () => "/" }, { showSaveDialog }, name);
  appLock.setLocked(true);
  const dismissed = ask("a.pdf");
  appLock.dismissWaiting();
  expect(await dismissed).toBe("");
  const waiting = ask("b.pdf");
  await delay(0);
  expect(showSaveDialog).not.toHaveBeenCalled();
  appLock.setLocked(false);
  expect(await waiting).toBe("/chosen/b.pdf");
});

test("a copy takes another name rather than write through a link that somebody has laid", async () => {
  await symlink(join(folder, "victim"), join(folder, "a.txt"));
  expect(basename(await writeTemporaryCopy(folder, "x", "a.txt"))).toMatch(/^\d{13}-a\.txt$/);
  expect(await readdir(folder)).not.toContain("victim");
});

test("only ordinary files are read, which neither wait nor go on for ever", async () => {
  await writeFile(join(folder, "a"), "中");
  expect(new TextDecoder().decode(await readOrdinaryFile(join(folder, "a")))).toBe("中");
  const endless = process.platform === "win32" ? folder : "/dev/zero";
  for (const path of [endless, folder]) await expect(readOrdinaryFile(path)).rejects.toThrow();
});

test("a write that breaks off leaves the old file and nothing else", async () => {
  const path = join(folder, "a");
  await writeFile(path, "old");
  const breakOff = () => {
    throw new Error("disk full");
  };
  await expect(writeWholeFile(path, new Uint8Array(3 << 20), breakOff)).rejects.toThrow("disk full");
  await mkdir(join(folder, "b"));
  await expect(writeWholeFile(join(folder, "b"), "x")).rejects.toMatchObject({ code: "EISDIR" });
  expect(await readdir(folder)).toEqual(["a", "b"]);
  expect(await readFile(path, "utf8")).toBe("old");
});

test("a replaced file keeps its rights and the link to it", async () => {
  await writeFile(join(folder, "a"), "old", { mode: 0o600 });
  await symlink("a", join(folder, "link"));
  await writeWholeFile(join(folder, "link"), "new");
  expect([await readlink(join(folder, "link")), await readFile(join(folder, "a"), "utf8")]).toEqual(["a", "new"]);
  expect((await stat(join(folder, "a"))).mode & 0o777).toBe(0o600);
});

test("of two watches of one path, one goes on when the other has ended", async () => {
  const path = join(folder, "a");
  await writeFile(path, "");
  const [ended, kept] = [vi.fn<() => void>(), vi.fn<() => void>()];
  const endedKey = FileWatcher.watchFile(path, ended);
  const keptKey = FileWatcher.watchFile(path, kept);
  FileWatcher.getByKey(endedKey)?.unwatch();
  // Again and again: the first poll only notes the state, and may come after the first write.
  await vi.waitFor(
    async () => {
      await writeFile(path, "abc");
      const status: unknown = expect.objectContaining({ size: 3, mtime: expect.any(Date) as Date });
      expect(kept).toHaveBeenCalledWith(path, keptKey, status, expect.anything());
    },
    { timeout: 30_000, interval: 200 },
  );
  FileWatcher.getByKey(keptKey)?.unwatch();
  expect(ended).not.toHaveBeenCalled();
  expect(FileWatcher.getByKey(endedKey)).toBeUndefined();
});
