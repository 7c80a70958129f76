import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { TestProject } from "vitest/node";
import { startServer } from "../server/index.ts";
import { distDir } from "./folders.mjs";

/** Global set-up of the tests that need a server: an empty one, with its test controls. */
export default async function serveForTests(project: TestProject): Promise<() => Promise<void>> {
  const dataDir = await mkdtemp(join(tmpdir(), "orvella-server-"));
  const server = await startServer({ port: 0, dataDir, testControls: true, webRoot: distDir });
  project.provide("serverUrl", server.url);
  return async () => {
    await server.close();
    await rm(dataDir, { recursive: true, force: true });
  };
}
