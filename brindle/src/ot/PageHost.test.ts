import { expect, test, vi } from "vitest";
import { browserHost } from "./PageHost.ts";

test("without any network only a server on this machine is reachable", () => {
  vi.stubGlobal("navigator", { onLine: false });
  const hosts = [
    "as.orvella.localhost:31578",
    "localhost",
    "127.0.0.1:80",
    "[::1]",
    "localhost.example.com",
    "10.0.0.2",
  ];
  const isOnline = hosts.map((host) => browserHost.isOnline(`ws://${host}/editor/kb/note`));
  vi.unstubAllGlobals();
  expect(isOnline).toEqual([true, true, true, true, false, false]);
});
