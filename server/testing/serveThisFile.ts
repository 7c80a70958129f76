import { afterAll } from "vitest";
import type { ServerOptions } from "../startServer.ts";
import { TestServer } from "./TestServer.ts";

/** A server for all tests of a file. Call at its top level. */
export async function serveThisFile(options?: Partial<ServerOptions>): Promise<TestServer> {
  const server = await TestServer.start(options);
  afterAll(() => server.close());
  return server;
}
