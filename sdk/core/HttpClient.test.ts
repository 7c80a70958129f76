import { afterEach, describe, expect, test, vi } from "vitest";
import { fakeAccount, fakeKb } from "../testing/fakeAccount.ts";
import { type Network, TestMachine } from "../testing/TestMachine.ts";
import type { RequestConfig } from "./RequestConfig.ts";

const GET: RequestConfig = { url: "/as/thing", method: "GET" };

/** The client of a group's container, before a scripted server. */
function setUp(answer: (url: URL, init: RequestInit) => object | Promise<Response>) {
  const machine = new TestMachine();
  const sent: { url: URL; headers: Headers }[] = [];
  const network: Network = async (url, init) => {
    sent.push({ url: new URL(url), headers: new Headers(init.headers) });
    const content = await answer(new URL(url), init);
    return content instanceof Response ? content : Response.json(content);
  };
  machine.network = network;
  const context = machine.openPage();
  const account = fakeAccount("ann");
  context.getUserContainer(account);
  return { sent, http: context.getKbContainer(account, fakeKb("kb")).get("common.http") };
}

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test.each<[string, Partial<RequestConfig>, string]>([
  ["a path without a slash", { url: "as/groups/quit" }, "http://accounts.test/as/groups/quit?"],
  ["a knowledge server's path", { url: "/ks/a/:kbGuid", urlParams: { kbGuid: "kb" } }, "http://group.test/ks/a/kb?"],
  ["the personal server", { url: "/ks/a", urlParams: {}, useDefaultKbServer: true }, "http://personal.test/ks/a?"],
  [
    "a repeated placeholder",
    { url: "/a?x=:x&y=:x", urlParams: { x: "$& /" } },
    "http://accounts.test/a?x=%24%26%20%2F&y=:x&",
  ],
])("the address of %s", async (_, config, start) => {
  const { http, sent } = setUp(() => ({ returnCode: 200 }));
  await http.request({ ...GET, ...config });
  const [address, query] = sent[0]?.url.href.split(/(?=clientType)/) ?? [];
  expect(address).toBe(start);
  expect(query).toMatch(/^clientType=(Desktop-\w+)&plat=\1&clientVersion=[\d.]+$/);
  expect(sent[0]?.headers.get("x-orv-token")).toBe("ann-token");
});

describe("an answer", () => {
  test.each<[string, object, Partial<RequestConfig>, unknown]>([
    ["with a null result", { returnCode: 200, result: null }, {}, null],
    ["without a result", { returnCode: 200, key: "k", version: 3, other: 1 }, {}, { key: "k", version: 3 }],
    ["without a return code", [1, 2], {}, [1, 2]],
    ["asked for whole", { returnCode: 2005 }, { returnData: true }, { returnCode: 2005 }],
    ["in plain text", new Response("hello"), {}, "hello"],
    [
      "in bytes",
      new Response('{"returnCode":1}'),
      { responseType: "arraybuffer" },
      new TextEncoder().encode('{"returnCode":1}').buffer,
    ],
  ])("%s is handed on", async (_, answer, config, expected) => {
    expect(await setUp(() => answer).http.request({ ...GET, ...config })).toEqual(expected);
  });

  const loginPage = (status = 200) =>
    new Response("<h1>Our hotel</h1>", { status, headers: { "content-type": "text/html; charset=utf-8" } });
  const unverified = { returnCode: 200, externCode: "OrvErrorLoginDeviceNoVerified", result: { userGuid: "g" } };
  test.each<[string, object, Partial<RequestConfig>, object]>([
    ["with an HTTP error", new Response("", { status: 404 }), {}, { code: 404, extern: "network", server: true }],
    ["of a proxy without its server", new Response("", { status: 502 }), {}, { code: 600, server: false }],
    ["with an error code", { returnCode: 2005, returnMessage: "no" }, {}, { code: 2005, msg: "no", server: true }],
    ["that refuses bytes", { returnCode: 2004 }, { responseType: "blob" }, { code: 2004 }],
    ["that is the network's login page", loginPage(), {}, { code: 600, server: false }],
    ["that is such a page with an error", loginPage(404), {}, { code: 600, server: false }],
    ["of a proxy that takes nothing so large", loginPage(413), {}, { code: 413, server: true }],
    ["that is such a page in place of a picture", loginPage(), { responseType: "blob" }, { code: 600 }],
    ["of a filter to a change", new Response("blocked"), { method: "POST" }, { code: 600, server: false }],
    ["of a filter in JSON to a change", { status: "ok" }, { method: "PUT" }, { code: 600, server: false }],
    ["that is empty, to a change", new Response(""), { method: "DELETE" }, { code: 600, server: false }],
    ["that wants the device verified", unverified, {}, { extern: unverified.externCode, data: { userGuid: "g" } }],
  ])("%s fails the call", async (_, answer, config, expected) => {
    await expect(setUp(() => answer).http.request({ ...GET, ...config })).rejects.toMatchObject(expected);
  });
});

test("a request that never gets an answer fails as a network error", async () => {
  vi.useFakeTimers();
  const { http } = setUp((_, { signal }) => new Promise((_, reject) => signal?.addEventListener("abort", reject)));
  const outcome = http.request(GET).catch((failure: unknown) => failure);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await outcome).toMatchObject({ code: 600, server: false });
});

test("a knowledge base that has moved is followed, once for each request", async () => {
  const moved = { returnCode: 2000, externCode: "OrvErrorServerNotMatch" };
  const { http, sent } = setUp(({ host, pathname }) => {
    if (host === "accounts.test") return { returnCode: 200, result: fakeKb("kb", { kbServer: "http://new.test" }) };
    return host === "new.test" && pathname === "/ks/here" ? { returnCode: 200, result: "found" } : moved;
  });
  expect(await http.request({ ...GET, url: "/ks/here", urlParams: {} })).toBe("found");
  await expect(http.request({ ...GET, url: "/ks/nowhere", urlParams: {} })).rejects.toMatchObject({ code: 2000 });
  expect(sent.map(({ url }) => url.host.replace(".test", "")).join()).toBe("group,accounts,new,new,accounts,new");
});

test.each([true, false])("a failed call leaves its secrets out of the log: %s", async (noLog) => {
  const printed = vi.spyOn(console, "error").mockImplementation(() => {});
  const config = { url: "/a?t=:t", method: "POST", urlParams: { t: "secret" }, data: { p: "secret" }, noLog } as const;
  await expect(setUp(() => ({ returnCode: 2005 })).http.request(config)).rejects.toThrow();
  expect(printed.mock.calls.join()).toContain("server error");
  expect(printed.mock.calls.join().includes("secret")).toBe(!noLog);
});
