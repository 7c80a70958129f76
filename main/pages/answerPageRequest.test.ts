import { once } from "node:events";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createServer, get, type IncomingMessage } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { text } from "node:stream/consumers";
import { afterAll, beforeAll, expect, test } from "vitest";
import { Emitter } from "../../base/index.ts";
import type { WindowEvents } from "../shell/Shell.ts";
import { FileLog } from "../start/FileLog.ts";
import { answerPageRequest } from "./answerPageRequest.ts";
import { fetchByRenderer } from "./fetchByRenderer.ts";

const buildDir = mkdtempSync(join(tmpdir(), "orvella-pages-"));

/** A main window whose page answers with the address that it was asked for, the first request last. */
const events = new Emitter<WindowEvents>();
function sendEvent(_event: string, args: unknown[]): void {
  const [address, channel] = args as [string, string];
  const answer = address.includes("broken")
    ? [new Error("no")]
    : [undefined, { buffer: Buffer.from(address), ext: ".html" }];
  setTimeout(() => events.emit("message", channel, answer), address.includes("first") ? 20 : 0);
}
const fetchNotePage = (address: string) => fetchByRenderer({ events, sendEvent }, address);

const source = { buildDir, log: new FileLog(buildDir), fetchNotePage, pageCookie: "ours=1" };
const server = createServer((request, response) => void answerPageRequest(request, response, source));

beforeAll(async () => {
  for (const name of ["pages/index.html", "pages/odd.nothing", "orvres/images/a b.png", "secret.json"]) {
    mkdirSync(dirname(join(buildDir, name)), { recursive: true });
    writeFileSync(join(buildDir, name), name);
  }
  await once(server.listen(0, "127.0.0.1"), "listening");
});

afterAll(() => {
  server.close();
  rmSync(buildDir, { recursive: true });
});

async function ask(path: string, host = "orvella.localhost", more = {}) {
  const { port } = server.address() as AddressInfo;
  const [response] = (await once(get({ host: "127.0.0.1", port, path, headers: { host, ...more } }), "response")) as [
    IncomingMessage,
  ];
  return { status: response.statusCode, headers: response.headers, body: await text(response) };
}

test.each([
  ["/index.html?page=note", "pages/index.html", "text/html; charset=utf-8"],
  ["//index.html/", "pages/index.html", "text/html; charset=utf-8"],
  ["/images/a%20b.png", "orvres/images/a b.png", "image/png"],
  ["/odd.nothing", "pages/odd.nothing", ""],
])("%s is served from %s", async (path, body, type) => {
  expect(await ask(path)).toMatchObject({
    status: 200,
    body,
    headers: {
      "content-type": type,
      "cache-control": "no-cache",
      ...(type.startsWith("text/html") && { "content-security-policy": "frame-ancestors 'none'" }),
    },
  });
});

test("a stored copy is confirmed only while the file is the same", async () => {
  const file = join(buildDir, "pages/script.js");
  writeFileSync(file, "old");
  const stored = { "if-none-match": (await ask("/script.js")).headers.etag };
  expect(await ask("/script.js", undefined, stored)).toMatchObject({ status: 304, body: "" });
  writeFileSync(file, "newer");
  expect(await ask("/script.js", undefined, stored)).toMatchObject({ status: 200, body: "newer" });
});

test.each([
  "/missing.js",
  "/",
  "/images/",
  "/../secret.json",
  "/images/%2e%2e/%2e%2e/secret.json",
  "/..%5csecret.json",
  "/%",
  "/a%00",
])("%s is not found", async (path) => expect(await ask(path)).toMatchObject({ status: 404, body: "" }));

test("a foreign host name gets nothing", async () => {
  expect((await ask("/index.html", "evil.example")).status).toBe(403);
  expect((await ask("/index.html", "localhost:31579")).status).toBe(200);
});

test("another program gets no note", async () => {
  for (const more of [{}, { cookie: "ours=2" }])
    expect(await ask("/ks/note/view/first", undefined, more)).toMatchObject({ status: 403, body: "" });
});

test("note pages come from the main window, each request with its own answer and without a note's scripts", async () => {
  const [first, second, broken] = await Promise.all(
    ["first?a=1", "second", "broken"].map((end) => ask(`/ks/note/view/${end}`, undefined, { cookie: "a=b; ours=1" })),
  );
  expect([first?.body, second?.body, broken?.status]).toEqual(["/ks/note/view/first?a=1", "/ks/note/view/second", 500]);
  expect(first?.headers["content-security-policy"]).toContain("script-src http://orvella.localhost/orvDocument/;");
  await expect(fetchByRenderer(undefined, "/a")).rejects.toThrow("no main window");
});
