import { cp, mkdtemp, readFile, rm, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { TestProject } from "vitest/node";
import { distDir } from "./folders.mjs";
import { buildIfStale } from "./prepare.mjs";
import { startTestServer } from "./serveForTests.ts";

/**
 * The build, with only its first page on the list of files that a browser copies for use without a network. That copy
 * costs a client more than most journeys do; the journey that is about it serves the whole list itself.
 */
async function createWebRoot(): Promise<string> {
  const webRoot = await mkdtemp(join(tmpdir(), "orvella-web-"));
  await cp(join(distDir, "pages"), join(webRoot, "pages"), { recursive: true });
  await symlink(join(distDir, "orvres"), join(webRoot, "orvres"), "junction");
  const listFile = join(webRoot, "pages", "files.json");
  const list = JSON.parse(await readFile(listFile, "utf8")) as { files: Record<string, string> };
  await writeFile(listFile, JSON.stringify({ ...list, files: { "/index.html": list.files["/index.html"] } }));
  return webRoot;
}

/** Global set-up of the journeys, which drive the built application. */
export default async function serveForJourneys(project: TestProject): Promise<() => Promise<void>> {
  buildIfStale();
  const webRoot = await createWebRoot();
  const stop = await startTestServer(project, webRoot);
  return async () => {
    await stop();
    await rm(webRoot, { recursive: true, force: true });
  };
}
