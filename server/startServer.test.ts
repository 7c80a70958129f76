import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { get } from "node:http";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { text } from "node:stream/consumers";
import { afterAll, describe, expect, onTestFinished, test } from "vitest";
import type { Seeded } from "./index.ts";
import { Client } from "./testing/Client.ts";
import { TestNote } from "./testing/TestNote.ts";
import { TestServer } from "./testing/TestServer.ts";
import { serveThisFile } from "./testing/serveThisFile.ts";

const webRoot = await mkdtemp(join(tmpdir(), "orvella-web-"));
afterAll(() => rm(webRoot, { recursive: true }));
for (const name of ["pages/index.html", "pages/app.js", "orvres/images/a b.svg", "server/main.js"]) {
  await mkdir(dirname(join(webRoot, name)), { recursive: true });
  await writeFile(join(webRoot, name), name);
}
const server = await serveThisFile({ webRoot });

/** Unlike `fetch`, this sends the path and the Host header as they are given. */
function rawGet(path: string, headers = {}): Promise<{ status?: number; type?: string; body: string }> {
  return new Promise((resolve, reject) => {
    get(server.url, { path, headers }, (response) => {
      const head = { status: response.statusCode, type: response.headers["content-type"] };
      resolve(text(response).then((body) => ({ ...head, body })));
    }).on("error", reject);
  });
}

describe("the browser deployment", () => {
  test.each([
    ["/?tokenId=1", { body: "pages/index.html", type: "text/html; charset=utf-8" }],
    ["/app.js", { body: "pages/app.js", type: "text/javascript; charset=utf-8" }],
    ["/images/a%20b.svg", { body: "orvres/images/a b.svg", type: "image/svg+xml" }],
    ["/images/", { status: 404 }],
    ["/../server/main.js", { status: 404 }],
    ["/images/..%2f..%2fserver%2fmain.js", { status: 404 }],
    ["/%00", { status: 404 }],
  ])("answers %s", async (path, expected) => {
    expect(await rawGet(path)).toMatchObject(expected);
  });

  test("has browsers ask again for every file, and answers ranges", async () => {
    const { headers } = await fetch(`${server.url}/app.js`);
    expect(headers.get("cache-control")).toBe("no-cache");
    expect(await rawGet("/app.js", { "if-none-match": headers.get("etag") })).toMatchObject({ status: 304 });
    expect(await rawGet("/app.js", { range: "bytes=6-8" })).toMatchObject({ status: 206, body: "app" });
    expect(await rawGet("/app.js", { range: "bytes=99-" })).toMatchObject({ status: 416 });
  });

  test("sends a long script compressed to whoever takes it whole, as it is now", async () => {
    for (const script of ["old;".repeat(1000), "newer;".repeat(1000)]) {
      await writeFile(join(webRoot, "pages", "long.js"), script);
      for (const [accepted, encoding] of [
        ["gzip, deflate, br", "br"],
        ["gzip, br;q=0", "gzip"],
      ] as const) {
        const response = await fetch(`${server.url}/long.js`, { headers: { "accept-encoding": accepted } });
        expect(response.headers.get("content-encoding")).toBe(encoding);
        expect(await response.text()).toBe(script);
      }
      expect(await rawGet("/long.js")).toMatchObject({ body: script });
      expect(await rawGet("/long.js", { "accept-encoding": "gzip;q=0" })).toMatchObject({ body: script });
      const part = { range: "bytes=0-2", "accept-encoding": "gzip" };
      expect(await rawGet("/long.js", part)).toMatchObject({ status: 206, body: script.slice(0, 3) });
    }
  });
});

test("addresses are handed out under the host that was asked", async () => {
  const ann = await server.signUp();
  const headers = { host: "as.orvella.localhost:4711", "x-orv-token": ann.token };
  const answer = async (path: string): Promise<unknown> => JSON.parse((await rawGet(path, headers)).body);
  const origin = "http://as.orvella.localhost:4711";
  expect(await answer(`/as/user/groups/${ann.kbGuid}`)).toMatchObject({ result: { kbServer: origin } });
  expect(await answer("/api/?p=orv&c=endpoints&l=en")).toMatchObject({ www: origin });
});

test("only the desktop's pages may read across origins, and without their flag there are no test controls", async () => {
  const plain = await TestServer.start({ testControls: false });
  onTestFinished(() => plain.close());
  const preflight = await plain.visitor.fetch("OPTIONS", "/as/user/login", undefined, { origin: "http://localhost:1" });
  expect(preflight.status).toBe(200);
  expect(preflight.headers.get("access-control-allow-origin")).toBe("http://orvella.localhost");
  expect((await plain.visitor.fetch("POST", "/test/seed", {})).status).toBe(404);
});

test("no other web site can speak through somebody's browser, nor lead a name of its own here", async () => {
  const local = await TestServer.start({ onlyHere: true });
  onTestFinished(() => local.close());
  const post = async (origin: string) =>
    (await local.visitor.fetch("POST", "/as/user/register", {}, { origin })).status;
  const origins = ["https://example.com", "null", "http://orvella.localhost", local.url];
  expect(await Promise.all(origins.map(post))).toEqual([403, 403, 200, 200]);
  // A proxy that hides our name, and what only a browser can say.
  const proxied = { origin: "https://notes.example", "sec-fetch-site": "same-origin" };
  expect((await server.visitor.fetch("POST", "/as/user/register", {}, proxied)).status).toBe(200);
  const asked = (host: string) =>
    new Promise((resolve) => get(`${local.url}/api/?c=endpoints`, { headers: { host } }, (r) => resolve(r.statusCode)));
  expect([await asked("example.com"), await asked("as.orvella.localhost:1"), await asked("[::1]:1")]).toEqual([
    403, 200, 200,
  ]);
});

describe("test controls", () => {
  test("trouble one account, as often as ordered", async () => {
    const [ann, bob] = await Promise.all([server.signUp(), server.signUp()]);
    await server.control("fail", {
      userId: ann.userId,
      path: "/as/user/bizs",
      code: 2000,
      extern: "OrvErrorServerNotMatch",
    });
    await bob.get("/as/user/bizs");
    await expect(ann.get("/as/user/bizs")).rejects.toMatchObject({ code: 2000, extern: "OrvErrorServerNotMatch" });
    await ann.get("/as/user/bizs");

    await server.control("drop", { userId: ann.userId, path: "/ks/note/upload", handled: true });
    await expect(TestNote.create(ann)).rejects.toThrow("fetch failed");
    expect(await ann.changes("note")).toHaveLength(1);
  });

  test("a delayed answer does not keep the server from closing", async () => {
    const { userId } = await server.signUp();
    await server.control("delay", { userId, path: "/as/user/login", ms: 3_600_000 });
    await server.control("requests", { userId });
    const signingIn = Client.signIn(server.url, userId).catch(() => "cut off");
    await expect
      .poll(() => server.control("requests", { userId }))
      .toEqual([{ method: "POST", path: "/as/user/login" }]);
    await server.restart();
    expect(await signingIn).toBe("cut off");
  });

  test("seed an account with as much as was asked for", async () => {
    const seeded = await server.control<Seeded>("seed", { notes: 40, folders: 25, tags: 30, coEdited: 3 });
    const user = await Client.signIn(server.url, seeded.userId, seeded.password);
    const notes = await user.changes("note");
    const folders = (await user.get<{ value: string }>(`/ks/kv/value/${user.kbGuid}?key=folders`)).value.split("*");

    expect([notes.length, folders.length, (await user.changes("tag")).length]).toEqual([40, 25, 30]);
    expect(notes.filter((note) => note.type === "collaboration")).toHaveLength(3);
    expect(notes.filter((note) => !note.abstractText || !folders.includes(String(note.category)))).toEqual([]);
    const groups = await user.get<{ type: string; share: number; userGroup: number }[]>("/as/user/groups");
    expect(groups.filter((group) => group.type === "biz")).toHaveLength(5);
    expect(groups.filter((group) => group.type === "group")).toMatchObject([
      { share: 0 },
      { share: 100 },
      { userGroup: 1000 },
    ]);
  });
});
