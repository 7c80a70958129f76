import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { TestProject } from "vitest/node";
import { startServer } from "../server/index.ts";
import { distDir } from "./folders.mjs";

/** An empty server with its test controls, whose address the project's tests get. The answer stops it. */
export async function startTestServer(project: TestProject, webRoot: string): Promise<() => Promise<void>> {
  const dataDir = await mkdtemp(join(tmpdir(), "orvella-server-"));
  const server = await startServer({ port: 0, dataDir, testControls: true, webRoot });
  project.provide("serverUrl", server.url);
  return async () => {
    await server.close();
    await rm(dataDir, { recursive: true, force: true });
  };
}

/** Global set-up of the tests that need a server. */
export default function serveForTests(project: TestProject): Promise<() => Promise<void>> {
  return startTestServer(project, distDir);
}
