import { afterEach, describe, expect, test, vi } from "vitest";
import { SYNCING_KEY } from "../sdk/index.ts";
import { signIn } from "../sdk/testing/TestDevice.ts";
import { DocRelays } from "./editor/DocRelays.ts";
import { LruCache } from "./editor/LruCache.ts";
import { createNote, duringRequest, openClient, type TestClient, watchRequests } from "./testing/testClient.ts";

const PATIENCE_MS = 60_000;

afterEach(() => void vi.useRealTimers());

function request({ page, worker }: TestClient, action: string, data: object = {}, userId = page.login.userId) {
  const { userGuid } = page.user.account;
  return worker.worker.onMessage({ sender: userGuid, receiver: userGuid, action, account: { userGuid, userId }, data });
}

function actionsOf({ worker }: TestClient): string[] {
  return worker.notices.map(({ action }) => action);
}

describe("a page's request", () => {
  test("becomes one task that is due after the last delay asked for", async () => {
    const client = await openClient();
    const { kbGuid } = client.page;
    const executor = (await client.worker.worker.session.ensureUser()).get("common.executor");
    vi.useFakeTimers({ toFake: ["Date"], now: 0 });
    await request(client, "startSync", { delay: 9000 });
    await request(client, "startSync", { delay: 5000 });
    await request(client, "startSync", { delay: 7000 }, "somebody else");
    await request(client, "startSyncKb", { kbGuid });
    await request(client, "startSyncKb");
    expect(["sync", kbGuid].map((id) => executor.getTask(id)?.executeAt)).toEqual([5000, 3000]);
  });

  test("is ignored after sign-out, and an unsent note arrives after the next sign-in", async () => {
    const client = await openClient();
    const { page, worker } = client;
    worker.listen();
    await createNote(client, "Unsent");
    duringRequest(client, "/as/user/bizs", () => page.sdk.accountApi.logout(page.account));
    page.user.sync();
    await expect.poll(() => page.context.getAccount()).toBeUndefined();
    await request(client, "startSync");
    expect(worker.worker.session.currentUser).toBeUndefined();

    (await signIn(page.login, page.machine)).user.sync();
    await expect.poll(() => actionsOf(client)).toContain("syncEnd");
    const elsewhere = await page.signInElsewhere();
    expect(await elsewhere.kb.docApi.getCategoryDocs()).toMatchObject([{ title: "Unsent" }]);
    expect(actionsOf(client).filter((action) => action === "syncEnd")).toHaveLength(1);
  });
});

test("what was changed a moment before a sign-out is sent first, in every knowledge base", async () => {
  const client = await openClient();
  const { user, machine } = client.page;
  const { bizGuid } = await user.bizApi.createBiz("Team", "", "");
  await user.bizApi.createKb(bizGuid, "Group", true, false);
  await client.worker.syncAll();
  client.worker.listen();
  const requests = watchRequests(client);
  await user.sendUnsent(PATIENCE_MS);
  expect(requests).toEqual([]);

  const kbs = (await user.kbApi.getKbs()).map((kb) => user.getKbService(kb));
  const written = kbs.map(({ kb: { kbGuid } }) => expect.stringMatching(`^/ks/note/upload/${kbGuid}`));
  expect(written).toHaveLength(2);
  const fields = { title: "Last words", category: "", html: "" };
  for (const { kb, docApi } of kbs) await docApi.createDoc({ kbGuid: kb.kbGuid, ...fields });
  await kbs[0]?.tagApi.createTag("last");
  await user.sendUnsent(PATIENCE_MS);
  expect(requests).toEqual(expect.arrayContaining([...written, expect.stringMatching("^/ks/tag")]));

  machine.online = false;
  await kbs[0]?.tagApi.createTag("later");
  const start = Date.now();
  await user.sendUnsent(PATIENCE_MS);
  expect(Date.now() - start).toBeLessThan(PATIENCE_MS);
});

test("a new worker clears the flag of the one that was stopped, and syncs unasked", async () => {
  const client = await openClient();
  const flags = client.page.context.getAccountSettings();
  await flags.saveSettings(SYNCING_KEY, "true", "sdk", 0);
  await client.worker.worker.resume();
  expect(await flags.getSettings(SYNCING_KEY)).toBeUndefined();
  await expect.poll(() => actionsOf(client)).toContain("syncEnd");
});

test("editor tokens are fetched once for all pages, and a page may put in its own", async () => {
  const client = await openClient();
  const { kbGuid: appId, docGuid: docId } = await createNote(client, "Shared");
  const requests = watchRequests(client);
  const type = "orv-editor-ot-msg";
  const ask = (id: number) =>
    new Promise((reply) => void client.worker.worker.onMessage({ type, action: "get-token", appId, docId, id }, reply));

  const auth = { appId, docId, permission: "w", token: expect.any(String) };
  expect([...(await Promise.all([ask(1), ask(2)])), await ask(3)]).toMatchObject(
    [1, 2, 3].map((id) => ({ type, id, auth })),
  );
  await client.worker.worker.onMessage({ type, action: "set-token", auth: { ...auth, token: "own" } });
  expect(await ask(4)).toMatchObject({ auth: { token: "own" } });
  expect(requests.filter((path) => path.endsWith("/tokens"))).toHaveLength(1);
});

test("the token cache drops what is least used and what is too old", () => {
  vi.useFakeTimers();
  const cache = new LruCache<number>(2, 1000);
  cache.set("a", 1);
  cache.set("b", 2);
  vi.advanceTimersByTime(999);
  cache.get("a");
  cache.set("c", 3);
  expect(["a", "b"].map((key) => cache.get(key))).toEqual([1, undefined]);
  vi.advanceTimersByTime(1);
  expect(["a", "c"].map((key) => cache.get(key))).toEqual([undefined, 3]);
});

test("relays for one note share one message and one time-out, which spares the next relay", async () => {
  const { worker } = await openClient();
  const relays = worker.worker.session.context.getGlobalContainer().get(DocRelays);
  const outcomes: string[] = [];
  const relay = () =>
    void relays.syncEditorDoc("http://ks", "kb", "note", true).then((ok) => outcomes.push(`${Date.now()} ${ok}`));
  const answer = () =>
    relays.syncEditorDocMessageEventListener({
      type: "orv-ds-editor-sync-doc",
      appId: "kb",
      docId: "note",
      success: true,
    });

  vi.useFakeTimers({ now: 0 });
  for (const [act, waitMs] of [
    [relay, 5000],
    [relay, 16_000],
    [answer, 0],
    [relay, 1000],
    [answer, 1000],
    [relay, 30_000],
  ] as const) {
    void act();
    await vi.advanceTimersByTimeAsync(waitMs);
  }
  expect(outcomes).toEqual(["20000 false", "20000 false", "22000 true", "43000 false"]);
  const message = {
    type: "orv-ds-editor-sync-doc",
    ksURL: "http://ks",
    appId: "kb",
    docId: "note",
    upload: true,
    timeout: 20_000,
  };
  expect(worker.posted).toEqual([message, message, message]);
});

test("note addresses are answered from the store, and every failure as a text", async () => {
  const client = await openClient();
  const resources = ["bare", "style.css"].map((name) => ({ name, buffer: new TextEncoder().encode(name) }));
  const { kbGuid, docGuid } = await createNote(client, "Page", { resources });
  const unknown = "12345678-9abc-4ef0-9234-56789abcdef0";
  const note = `/ks/note/view/${kbGuid}/${docGuid}`;
  const get = async (path: string, method = "GET") => {
    const answer = await client.worker.worker.onFetch(new Request(`http://app.test${path}`, { method }));
    if (answer) expect(answer.headers.get("content-security-policy")).toContain("script-src");
    return answer && `${answer.status} ${answer.headers.get("content-type")} ${await answer.text()}`;
  };

  const text = "text/plain; charset=utf-8";
  for (const [path, expected] of [
    [`/xapp${note}/index.html`, /^200 text\/html; charset=utf-8 .*<p>Page<\/p>/s],
    [`${note}/index_files/bare`, "200 image/* bare"],
    [`${note}/index_files/style.css`, "200 text/css; charset=utf-8 style.css"],
    [`${note}/index_files/none.png`, `404 ${text} no file`],
    [`${note}/index_files/index.html`, `404 ${text} no file`],
    [`${note}/cover`, `404 ${text} no file`],
    [`${note}/other`, `400 ${text} intercepted by sdk, invalid url: http://app.test${note}/other`],
    [`/ks/note/view/${kbGuid}/${unknown}/index.html`, /^404 .* no doc, msg: /],
    [`/ks/note/view/${unknown}/${docGuid}/index.html`, /^500 .* sdk internal error: .*, logger: false$/],
  ] as const) {
    expect(await get(path), path).toMatch(expected);
  }
  expect([await get(`${note}/index.html`, "POST"), await get("/index.html")]).toEqual([undefined, undefined]);
  await client.page.sdk.accountApi.logout(client.page.account);
  expect(await get(`${note}/index.html`)).toBe(`500 ${text} no user`);
});
