import { createHash } from "node:crypto";
import { cp, mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { signUp } from "../sdk/testing/TestDevice.ts";
import { type RunningServer, startServer } from "../server/index.ts";
import { createNote, duringRequest, type TestClient } from "../syncworker/testing/testClient.ts";
import { TestWorker } from "../syncworker/testing/TestWorker.ts";

const PASSWORD = "open sesame";

function withWorker(page: TestClient["page"]): TestClient {
  const worker = new TestWorker(page.machine);
  onTestFinished(() => worker.stop());
  return { page, worker };
}

async function contentOf({ page }: TestClient) {
  const docs = await page.container.get("doc.service").getDocs(page.kbGuid);
  const notes = await Promise.all(docs.map(({ docGuid }) => page.kb.docApi.getHtml(docGuid)));
  const folders = await page.container.get("folder.service").getFolders(page.kbGuid);
  const tags = await page.container.get("tag.service").getTags(page.kbGuid);
  return {
    notes: notes.toSorted(),
    folders: folders.map(({ location }) => location).toSorted(),
    tags: tags.map(({ name }) => name).toSorted(),
  };
}

test("after the server was put back to an older backup, all devices have what any of them knew", async () => {
  const folder = await mkdtemp(join(tmpdir(), "orvella-restored-"));
  const [dataDir, backup] = [join(folder, "data"), join(folder, "backup")];
  let server: RunningServer | undefined;
  const start = async () => (server = await startServer({ port: server?.port ?? 0, dataDir, testControls: true }));
  onTestFinished(async () => {
    await server?.close();
    await rm(folder, { recursive: true });
  });

  const desk = withWorker(await signUp((await start()).url));
  const laptop = withWorker(await desk.page.signInElsewhere());
  const phone = withWorker(await desk.page.signInElsewhere());
  const sync = async (...clients: TestClient[]) => {
    for (const { worker } of clients) await worker.syncAll();
  };
  const { bizApi } = desk.page.user;
  await bizApi.createKb((await bizApi.createBiz("Bakers", "", "")).bizGuid, "Recipes", true, false);
  const recipesOf = async ({ page }: TestClient) => {
    const group = (await page.user.kbApi.getKbs(true)).find(({ name }) => name === "Recipes");
    if (!group) throw new Error("the group is missing");
    return { kbGuid: group.kbGuid, docs: page.context.getKbContainer(page.account, group).get("doc.service") };
  };
  const plan = await createNote(desk, "Plan");
  const { docGuid: letter } = await createNote(desk, "Letter", { html: "<p>Dear Ann</p>" });
  const { docGuid: list } = await createNote(desk, "List", { html: "<p>Milk</p>" });
  const { docGuid: walk } = await createNote(desk, "Walk", { html: "<p>Lake</p>" });
  const { docGuid: trip } = await createNote(desk, "Trip", { html: "<p>Rome</p>" });
  const { docGuid: hike } = await createNote(desk, "Hike", { html: "<p>Alps</p>" });
  await desk.page.kb.certApi.initCert(PASSWORD);
  const { docGuid: diary } = await createNote(desk, "Diary");
  await desk.page.kb.docApi.updateDocInfo(diary, { protected: 1, password: PASSWORD });
  const { attachmentApi } = desk.page.kb;
  const replaceFile = (text: string, attGuid?: string) =>
    attachmentApi.saveAttachment({ docGuid: plan.docGuid, attGuid }, new File([text], "f.txt"));
  const { attGuid } = await replaceFile("one");
  await sync(desk, laptop);
  await server?.close();
  await cp(dataDir, backup, { recursive: true });
  await start();

  await desk.page.kb.docApi.saveHtml(list, "<p>Milk</p><p>Bread</p>", "", []);
  await desk.page.kb.docApi.saveHtml(walk, "<p>Lake</p><p>Ann</p>", "", []);
  await desk.page.kb.docApi.saveResource(hike, "a.png", new Blob(["the peak"]));
  await desk.page.kb.docApi.saveHtml(hike, '<p>Alps</p><img src="index_files/a.png">', "", ["a.png"]);
  await sync(desk, laptop, phone);
  // Without the picture, which it would only fetch to show it.
  for (const docGuid of [walk, hike]) await phone.page.kb.docApi.getHtml(docGuid);
  await desk.page.kb.docApi.saveHtml(walk, "<p>Lake</p><p>Ann</p><p>Tom</p>", "", []);
  await desk.page.kb.docApi.saveHtml(trip, "<p>Rome</p><p>by train</p>", "", []);
  await desk.page.kb.docApi.saveHtml(plan.docGuid, "<p>Plan, changed after the backup</p>", "", []);
  await desk.page.kb.docApi.saveHtml(letter, "<p>Dear Ann</p><p>sent</p>", "", []);
  await desk.page.kb.docApi.decryptDoc(diary, PASSWORD);
  await desk.page.kb.docApi.saveHtml(diary, "<p>Diary of today</p>", "", [], { password: PASSWORD });
  await createNote(desk, "Only on the desk");
  await createNote(desk, "Bread", { kbGuid: (await recipesOf(desk)).kbGuid });
  await desk.page.kb.tagApi.createTag("Work");
  await desk.page.kb.folderApi.createFolder("Later", 2);
  const picture = new File(["a picture"], "a.png");
  const files = `${server?.url}/editor/${desk.page.kbGuid}/a-new-note/resources`;
  const hash = createHash("sha256").update("a picture").digest("base64url");
  const form = new FormData();
  for (const [name, value] of Object.entries({ "file-hash": hash, "file-size": "9", file: picture }))
    form.set(name, value);
  const ask = (url: string, init?: RequestInit) =>
    desk.worker.worker.resources.editorFetchEventListener(new Request(url, init));
  expect(await (await ask(files, { method: "POST", body: form }))?.json()).toEqual([`${hash}.png`]);
  await replaceFile("two", attGuid);
  await sync(desk);
  await replaceFile("three", attGuid);
  await desk.page.kb.docApi.saveHtml(letter, "<p>Dear Ann</p><p>sent</p><p>unsent</p>", "", []);
  await server?.close();
  await rm(dataDir, { recursive: true });
  await cp(backup, dataDir, { recursive: true });
  await desk.page.kb.docApi.updateDocInfo(plan.docGuid, { title: "Renamed meanwhile" });
  await desk.page.kb.docApi.updateDocInfo(diary, { protected: 0, password: PASSWORD });
  await start();

  await createNote(laptop, "Written since");
  await laptop.page.kb.docApi.saveHtml(letter, "<p>Dear Ann, hello</p>", "", []);
  // It knows of the newer texts, and gets the older ones.
  expect(await laptop.page.kb.docApi.getHtml(list)).toBe("<p>Milk</p>");
  expect(await laptop.page.kb.docApi.getHtml(hike)).toBe("<p>Alps</p>");
  await laptop.page.kb.docApi.saveHtml(hike, "<p>Alps</p><p>in May</p>", "", []);
  await laptop.page.kb.docApi.saveHtml(list, "<p>Milk</p><p>Salt</p>", "", []);
  await laptop.page.kb.docApi.saveHtml(trip, "<p>Rome</p><p>in June</p>", "", []);
  await sync(laptop);
  duringRequest(desk, "/ks/kv/value/", () =>
    desk.page.kb.docApi.saveHtml(trip, "<p>Rome</p><p>by train</p><p>typed meanwhile</p>", "", []),
  );
  // The other knowledge base must not be forgotten over this one.
  duringRequest(phone, `/ks/note/download/${phone.page.kbGuid}/${walk}`, () => desk.worker.syncKb(desk.page.kbGuid));
  await sync(phone);
  await sync(laptop, desk, laptop, desk, phone, laptop);
  expect(await contentOf(desk)).toEqual({
    notes: [
      '<p>Alps</p><p>in May</p><img src="index_files/a.png">',
      "<p>Dear Ann, hello</p><p>sent</p><p>unsent</p>",
      "<p>Diary of today</p>",
      "<p>Lake</p><p>Ann</p><p>Tom</p>",
      "<p>Milk</p><p>Salt</p><p>Bread</p>",
      "<p>Only on the desk</p>",
      "<p>Plan, changed after the backup</p>",
      "<p>Rome</p><p>in June</p><p>by train</p><p>typed meanwhile</p>",
      "<p>Written since</p>",
    ],
    folders: expect.arrayContaining(["/Later/"]),
    tags: ["Work"],
  });
  for (const other of [laptop, phone]) expect(await contentOf(other)).toEqual(await contentOf(desk));
  const { buffer } = await laptop.page.kb.docApi.getResource(hike, "a.png");
  expect(new TextDecoder().decode(buffer)).toBe("the peak");
  const attached = await laptop.page.kb.attachmentApi.getDocAttachments(plan.docGuid);
  const bytes = attached.map((file) => laptop.page.kb.attachmentApi.getAttachmentData(plan.docGuid, file.attGuid));
  expect((await Promise.all(bytes)).map(({ data }) => new TextDecoder().decode(data))).toEqual(["three"]);
  const recipes = await recipesOf(laptop);
  expect((await recipes.docs.getDocs(recipes.kbGuid)).map(({ title }) => title)).toEqual(["Bread"]);

  // The desk's editor shows the picture from its cache; that brings it back for the others.
  expect((await ask(`${files}/${hash}.png`))?.status).toBe(200);
  const { editorToken } = await laptop.page.container
    .get("doc.service")
    .getEditorToken(laptop.page.kbGuid, "a-new-note");
  await expect.poll(async () => (await fetch(`${files}/${hash}.png?token=${editorToken}`)).status).toBe(200);
});
