import { createHash } from "node:crypto";
import { existsSync } from "node:fs";
import { readdir, readFile, writeFile } from "node:fs/promises";
import { join, relative, sep } from "node:path";

const LIST_NAME = "files.json";

/** No page asks for these: the browser fetches the worker itself, and packages bring texts and readable twins. */
function isAskedFor(path: string, all: ReadonlySet<string>): boolean {
  if (path === `/${LIST_NAME}` || path === "/sw.js" || !/\.\w+$/.test(path) || /\.(?:map|md|txt)$/.test(path))
    return false;
  return !path.endsWith(".js") || !all.has(path.replace(/js$/, "min.js"));
}

const sha256 = (content: string | Uint8Array) => createHash("sha256").update(content).digest("hex");

/** Lists every file that pages may load, with its digest, for the offline cache of a browser (syncworker/appCache). */
export async function writeFileList(distDir: string, version: string): Promise<void> {
  if (!existsSync(join(distDir, "pages"))) return;
  const sources = new Map<string, string>();
  for (const folder of [join(distDir, "pages"), join(distDir, "orvres")].filter((path) => existsSync(path))) {
    for (const entry of await readdir(folder, { recursive: true, withFileTypes: true })) {
      const source = join(entry.parentPath, entry.name);
      if (entry.isFile()) sources.set(`/${relative(folder, source).replaceAll(sep, "/")}`, source);
    }
  }

  const all = new Set(sources.keys());
  const files: Record<string, string> = {};
  for (const [path, source] of [...sources].toSorted(([a], [b]) => (a < b ? -1 : 1))) {
    if (isAskedFor(path, all)) files[encodeURI(path)] = sha256(await readFile(source));
  }
  const build = sha256(JSON.stringify(files)).slice(0, 12);
  await writeFile(join(distDir, "pages", LIST_NAME), JSON.stringify({ version, build, files }));
}
