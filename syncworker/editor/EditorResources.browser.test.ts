import { expect, onTestFinished, test, vi } from "vitest";
import { FILE_REFUSED, isMessageOfType } from "../../sdk/index.ts";
import { signIn } from "../../sdk/testing/TestDevice.ts";
import { createNote, openClient, type TestClient, watchRequests } from "../testing/testClient.ts";
import { TestWorker } from "../testing/TestWorker.ts";

const OFFLINE = () => Promise.reject(new TypeError("Failed to fetch"));

/** The address of a new note's files. */
async function openNote(client: TestClient): Promise<string> {
  const { kbGuid, docGuid } = await createNote(client, "Files");
  await client.worker.syncAll();
  return `${client.page.login.serverUrl}/editor/${kbGuid}/${docGuid}/resources`;
}

async function ask({ worker }: TestClient, url: string, init?: RequestInit): Promise<Response> {
  const answer = worker.worker.resources.editorFetchEventListener(new Request(url, init));
  if (!answer) throw new Error(`left to the network: ${url}`);
  return answer;
}

/** Of bytes that no other test has put into this browser's cache. */
async function upload(client: TestClient, address: string, fileName: string, content: string = crypto.randomUUID()) {
  const digest = new Uint8Array(await crypto.subtle.digest("SHA-256", new TextEncoder().encode(content)));
  const hash = btoa(String.fromCharCode(...digest))
    .replaceAll("+", "-")
    .replaceAll("/", "_")
    .replace("=", "");
  const body = new FormData();
  body.append("file-hash", hash);
  body.append("file", new File([content], fileName));
  // The worker waits only three seconds for the service, which on a busy machine may need more.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const answer = await ask(client, address, { method: "POST", body }).finally(() => vi.useRealTimers());
  return { content, hash, answer };
}

async function readAtServer({ worker }: TestClient, url: string): Promise<string | number> {
  const [, kbGuid = "", docGuid = ""] = new URL(url).pathname.split("/").slice(1);
  const { editorToken } = await worker.worker.getEditorToken(kbGuid, docGuid);
  const response = await fetch(`${url}?token=${editorToken}`, { cache: "no-store" });
  return response.ok ? response.text() : response.status;
}

test("without a network a file is kept, shown and pasted on, and the next worker brings it to both notes", async () => {
  const client = await openClient();
  const [first, second] = [await openNote(client), await openNote(client)];
  const { machine } = client.page;
  const { network } = machine;
  machine.network = OFFLINE;

  // Not the usual extension of its type: the note holds this very name.
  const { content, hash, answer } = await upload(client, first, "Photo.JPEG");
  const name = `${hash}.jpeg`;
  expect(await answer.json()).toEqual([name]);
  expect(await (await ask(client, `${first}/${name}`)).text()).toBe(content);
  expect(await (await ask(client, `${second}/${name}`, { method: "POST" })).json()).toEqual([name]);

  client.worker.stop();
  machine.network = network;
  const next = { ...client, worker: new TestWorker(machine) };
  onTestFinished(() => next.worker.stop());
  expect(await readAtServer(next, `${first}/${name}`)).toBe(404);
  await next.worker.worker.resources.queue.processResQueue();
  for (const address of [first, second]) expect(await readAtServer(next, `${address}/${name}`)).toBe(content);
});

test("a file that waits goes to the server's new address", async () => {
  const client = await openClient();
  const address = await openNote(client);
  const { machine, login } = client.page;
  const { network } = machine;
  machine.network = OFFLINE;
  const { content, hash } = await upload(client, address, "a.png");
  machine.network = network;
  await signIn({ ...login, serverUrl: login.serverUrl.replace("localhost", "127.0.0.1") }, machine);
  await client.worker.syncAll();
  await client.worker.worker.resources.queue.processResQueue();
  expect(await readAtServer(client, `${address}/${hash}.png`)).toBe(content);
});

test("a co-edited note that is deleted here takes its unsent files to the trash and back", async () => {
  const client = await openClient();
  const { machine, kb, login } = client.page;
  await client.page.control("seed", { notes: 1, coEdited: 1, teams: false });
  await client.worker.syncKb(client.page.kbGuid);
  const [note] = await kb.docApi.getCategoryDocs();
  if (!note) throw new Error("no note");
  const address = `${login.serverUrl}/editor/${note.kbGuid}/${note.docGuid}/resources`;
  const { network } = machine;
  machine.network = OFFLINE;
  const { content, hash } = await upload(client, address, "a.png");
  await kb.docApi.deleteDoc(note);
  machine.network = network;
  await client.worker.syncKb(client.page.kbGuid);
  await kb.deletedApi.recoverDeleted(note.docGuid);
  expect(await readAtServer(client, `${address}/${hash}.png`)).toBe(content);
});

test("a file that its note doesn't take now is not offered all the time", async () => {
  const client = await openClient();
  const address = await openNote(client);
  const { machine } = client.page;
  const { network } = machine;
  machine.network = OFFLINE;
  await upload(client, address, "a.png");
  machine.network = network;
  const [, , kbGuid = "", docGuid = ""] = new URL(address).pathname.split("/");
  const elsewhere = await openClient(client);
  await elsewhere.page.kb.docApi.getDoc(docGuid, "remote");
  await elsewhere.page.kb.docApi.deleteDoc({ kbGuid, docGuid });
  await elsewhere.worker.syncKb(kbGuid);

  const { queue } = client.worker.worker.resources;
  await queue.processResQueue();
  const requests = watchRequests(client);
  await queue.processResQueue();
  expect(requests).toEqual([]);
});

test("a file that was read once is at hand offline, in ranges too, and never runs as a page", async () => {
  const author = await openClient();
  const address = await openNote(author);
  const { content, hash } = await upload(author, address, "page.html");
  const reader = await openClient(author);
  await reader.worker.syncAll();
  const url = `${address}/${hash}.html`;
  expect((await ask(reader, url)).headers.get("Content-Security-Policy")).toContain("sandbox");

  reader.page.machine.network = OFFLINE;
  const part = await ask(reader, url, { headers: { Range: "bytes=4-7" } });
  expect([part.status, part.headers.get("Content-Range"), await part.text()]).toEqual([
    206,
    "bytes 4-7/36",
    content.slice(4, 8),
  ]);
});

test("pictures that a note has got elsewhere are fetched once each, by the next worker if need be", async () => {
  const author = await openClient();
  const address = await openNote(author);
  const [sea, coast] = [await upload(author, address, "sea.png"), await upload(author, address, "coast.png")];
  const reader = await openClient(author);
  await reader.worker.syncAll();
  const { machine } = reader.page;
  const { network } = machine;
  const [, , appId, docId] = new URL(address).pathname.split("/");
  const pictures = ["lost", sea.hash, coast.hash].map((hash) => `${hash}.png`);
  machine.network = OFFLINE;
  const answer = { type: "orv-ds-editor-sync-doc", ksURL: address, appId, docId, success: true, pictures };
  await reader.worker.worker.onMessage(answer);
  await reader.worker.worker.resources.wanted.fetch();
  // Each connection is lost on the way.
  const pull = (controller: ReadableStreamDefaultController) => controller.error(new TypeError("network error"));
  machine.network = (url, init) =>
    url.includes("/resources/") ? Promise.resolve(new Response(new ReadableStream({ pull }))) : network(url, init);
  await reader.worker.worker.resources.wanted.fetch();
  reader.worker.stop();

  machine.network = network;
  const next = { ...reader, worker: new TestWorker(machine) };
  onTestFinished(() => next.worker.stop());
  const { wanted } = next.worker.worker.resources;
  const requests = watchRequests(next);
  const fetched = () => requests.filter((url) => url.includes("/resources/")).length;
  machine.usedBytes = 1e12;
  await wanted.fetch();
  machine.usedBytes = 1.9e8;
  const agent = vi.spyOn(navigator, "userAgent", "get");
  for (const phone of ["iPhone", "Android"]) {
    agent.mockReturnValue(phone);
    await wanted.fetch();
  }
  agent.mockRestore();
  expect(fetched()).toBe(0);
  await wanted.fetch();
  await wanted.fetch();
  expect(fetched()).toBe(pictures.length);
  machine.network = OFFLINE;
  for (const { hash, content } of [sea, coast])
    expect(await (await ask(next, `${address}/${hash}.png`)).text()).toBe(content);
});

test.each([".png", ".html"])("a %s that is first read behind a hotel's login page comes later", async (extension) => {
  const author = await openClient();
  const address = await openNote(author);
  const { content, hash } = await upload(author, address, `a${extension}`);
  const reader = await openClient(author);
  await reader.worker.syncAll();
  const { machine } = reader.page;
  const { network } = machine;
  const show = async () => (await ask(reader, `${address}/${hash}${extension}`)).text();
  machine.network = (url, init) =>
    url.includes("/resources/")
      ? Promise.resolve(new Response("<h1>Our hotel</h1>", { headers: { "Content-Type": "text/html" } }))
      : network(url, init);
  await show();
  machine.network = network;
  expect(await show()).toBe(content);
});

test("the rest of a picture whose connection falls silent comes by another, and it is kept", async () => {
  const author = await openClient();
  const address = await openNote(author);
  const { content, hash } = await upload(author, address, "a.png");
  const reader = await openClient(author);
  await reader.worker.syncAll();
  const { machine } = reader.page;
  const { network } = machine;
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  machine.network = (url, init) => {
    if (!url.includes("/resources/")) return network(url, init);
    machine.network = network;
    const start = (controller: ReadableStreamDefaultController) => {
      controller.enqueue(new TextEncoder().encode(content.slice(0, 9)));
      init.signal?.addEventListener("abort", () => controller.error(new TypeError("Failed to fetch")));
    };
    const pull = () => void vi.advanceTimersByTime(60_000);
    return Promise.resolve(new Response(new ReadableStream({ start, pull }, { highWaterMark: 0 })));
  };
  const show = async () => (await ask(reader, `${address}/${hash}.png`)).text();
  expect(await show()).toBe(content);
  machine.network = OFFLINE;
  expect(await show()).toBe(content);
});

test("where an upload takes long, the next ones don't go side by side", async () => {
  const client = await openClient();
  const address = await openNote(client);
  const { machine } = client.page;
  const { network } = machine;
  const clock = vi.spyOn(Date, "now");
  onTestFinished(() => clock.mockRestore());
  let [running, most] = [0, 0];
  machine.network = async (url, init) => {
    if (!(init.body instanceof FormData)) return network(url, init);
    most = Math.max(most, ++running);
    const answer = await network(url, init);
    running--;
    clock.mockReturnValue(Date.now() + 60_000);
    return answer;
  };
  await upload(client, address, "a.png");
  await Promise.all(["b.png", "c.png"].map((name) => upload(client, address, name)));
  expect(most).toBe(1);
});

test("an attached script is a download, and none of the application's own", async () => {
  const client = await openClient();
  const address = await openNote(client);
  const { hash } = await upload(client, address, "page.js");
  const file = await ask(client, `${address}/${hash}.js`);
  expect([file.status, file.headers.get("Content-Type")]).toEqual([200, "application/octet-stream"]);
});

test("a large drawing shows at once where it is first read", async () => {
  const author = await openClient();
  const address = await openNote(author);
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg"><!--${crypto.randomUUID()}${" ".repeat(5_000_000)}--></svg>`;
  const { hash } = await upload(author, address, "plan.svg", drawing);
  const reader = await openClient(author);
  await reader.worker.syncAll();
  expect((await ask(reader, `${address}/${hash}.svg`)).headers.get("Content-Type")).toBe("image/svg+xml");
});

test("a large file may come without a form", async () => {
  const client = await openClient();
  const address = await openNote(client);
  client.page.machine.network = OFFLINE;
  const hash = crypto.randomUUID();
  const answer = await ask(client, `${address}?file-hash=${hash}&file-name=Film.MP4`, {
    method: "POST",
    body: "frames",
  });
  expect(await answer.json()).toEqual([`${hash}.mp4`]);
  expect(await (await ask(client, `${address}/${hash}.mp4`)).text()).toBe("frames");
});

test("a refusal reaches the editor with its reason, and nothing is kept", async () => {
  const client = await openClient();
  const address = await openNote(client);
  const { hash, answer } = await upload(client, address, "setup.exe");
  expect([answer.status, await answer.json()]).toMatchObject([415, { code: 1028 }]);
  expect((await ask(client, `${address}/${hash}.exe`)).status).toBe(404);
  expect(client.worker.posted).not.toContainEqual(expect.objectContaining({ type: FILE_REFUSED }));
});

test("a refusal that comes when the network is back goes to the pages once, and the file stays at hand", async () => {
  const client = await openClient();
  const address = await openNote(client);
  const { machine } = client.page;
  const { network } = machine;
  machine.network = OFFLINE;
  const { content, hash } = await upload(client, address, "setup.exe");
  machine.network = network;

  const { queue } = client.worker.worker.resources;
  await queue.processResQueue();
  await queue.processResQueue();
  const [, , kbGuid, docGuid] = new URL(address).pathname.split("/");
  expect(client.worker.posted.filter((message) => isMessageOfType(message, FILE_REFUSED))).toEqual([
    { type: FILE_REFUSED, kbGuid, docGuid, isTooLarge: false },
  ]);
  expect(await (await ask(client, `${address}/${hash}.exe`)).text()).toBe(content);
});

test("no token goes to another server that a note names", async () => {
  const client = await openClient();
  const address = await openNote(client);
  const sent: string[] = [];
  client.page.machine.network = (url) => (sent.push(url), OFFLINE());
  await expect(ask(client, `http://localhost:1${new URL(address).pathname}/a.png`)).rejects.toThrow("fetch");
  expect(sent).toEqual([]);
});

test("a diagram is fetched again only when its text has changed", async () => {
  const client = await openClient();
  let fetches = 0;
  client.page.machine.network = async () => new Response(`drawing ${++fetches}`);
  const id = crypto.randomUUID();
  const draw = async (text: string) =>
    (await ask(client, `https://www.plantuml.com/plantuml/svg/${text}?id=${id}`)).text();
  expect([await draw("one"), await draw("one"), await draw("two")]).toEqual(["drawing 1", "drawing 1", "drawing 2"]);
});
