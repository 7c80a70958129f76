import { existsSync, readFileSync } from "node:fs";
import { readdir, stat } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, dirname, join, resolve } from "node:path";
import type { FolderListing, PathFacts } from "./pageProtocol.ts";

/** A folder such as "Downloads", under the name that the person's desktop has given it. */
export function findUserFolder(name: "Desktop" | "Documents" | "Downloads"): string | undefined {
  const variable = `XDG_${name === "Downloads" ? "DOWNLOAD" : name.toUpperCase()}_DIR`;
  const settingsFile = join(process.env.XDG_CONFIG_HOME ?? join(homedir(), ".config"), "user-dirs.dirs");
  const settings = existsSync(settingsFile) ? readFileSync(settingsFile, "utf8") : "";
  const configured = new RegExp(`^${variable}="(.*)"`, "m").exec(settings)?.[1]?.replace("$HOME", homedir());
  return [process.env[variable], configured, join(homedir(), name)].find((path) => path && existsSync(path));
}

/** What a name typed in the file dialog stands for: it may be a whole path, or begin with "~". */
export async function describePath(folder: string, typed: string): Promise<PathFacts> {
  const path = resolve(folder, typed.replace(/^~(?=$|[/\\])/, homedir()));
  const [own, parent] = await Promise.all([path, dirname(path)].map((each) => stat(each).catch(() => undefined)));
  if (own) return { path, kind: own.isDirectory() ? "folder" : "file" };
  return { path, kind: parent?.isDirectory() ? "new" : "nowhere" };
}

/** What the file dialog shows of a folder: folders first, no hidden entries. */
export async function listFolder(path: string): Promise<FolderListing> {
  const visible = (await readdir(path, { withFileTypes: true })).filter(({ name }) => !name.startsWith("."));
  const entries = await Promise.all(
    visible.map(async (entry) => ({
      name: entry.name,
      isFolder: entry.isSymbolicLink()
        ? (await describePath(path, `./${entry.name}`)).kind === "folder"
        : entry.isDirectory(),
    })),
  );
  const { compare } = new Intl.Collator(undefined, { numeric: true });
  entries.sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || compare(a.name, b.name));
  const folders = [
    homedir(),
    ...(["Desktop", "Documents", "Downloads"] as const).flatMap((name) => findUserFolder(name) ?? []),
  ];
  return {
    path,
    entries,
    places: [...new Set(folders)].map((place) => ({ name: basename(place) || place, path: place })),
  };
}
