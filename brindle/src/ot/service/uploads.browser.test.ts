import { describe, expect, onTestFinished, test, vi } from "vitest";
import { toBase64URL } from "../../../../commons/index.ts";
import { SharedNote } from "../testing/SharedNote.ts";
import { request } from "./request.ts";
import { uploadDocThumbnail, uploadFile } from "./uploads.ts";

/** Longer than one slice of the hash, and new to the server. */
const newFile = (name = "photo.png") => new File([crypto.randomUUID().repeat(9000)], name);

describe("an editor's upload", () => {
  test("goes out once, is found by its hash the second time, and is read with a token only", async () => {
    const note = await SharedNote.create(["text"]);
    const { editor } = await note.open("ann");
    const file = newFile();
    const [first, second]: [number[], number[]] = [[], []];
    const name = await editor.uploadResource(file, (_, percent) => first.push(percent));
    expect(name).toBe(
      `${toBase64URL(new Uint8Array(await crypto.subtle.digest("SHA-256", await file.arrayBuffer())))}.png`,
    );
    expect([first.pop(), first.every((percent) => percent >= 0 && percent < 100)]).toEqual([100, true]);
    expect([await editor.uploadResource(file, (_, percent) => second.push(percent)), second]).toEqual([name, [-1]]);
    expect(await editor.addResources([`${name}|unknown`, name])).toEqual([name, ""]);

    const read = (url: string) => fetch(url, { credentials: "omit" });
    expect((await read(editor.buildResourceUrl(name))).status).toBe(403);
    expect(await (await read(editor.buildResourceUrl(name, "a.png", { withToken: true }))).text()).toBe(
      await file.text(),
    );
    const html = editor.addTokenToResources(
      `<img src="${editor.buildResourceUrl(name)}"><img src="https://other/a.png">`,
    );
    expect(html).toBe(
      `<img src="${editor.buildResourceUrl(name, null, { withToken: true })}"><img src="https://other/a.png">`,
    );

    await editor.uploadDocThumbnail(file);
    expect((await read(editor.buildResourceUrl("thumbnail.png", null, { withToken: true }))).status).toBe(200);
  });

  test("that fails tells the host why, without the token", async () => {
    const note = await SharedNote.create(["text"]);
    const onError = vi.fn();
    const { editor } = await note.open("ann", { callbacks: { onError } });
    await expect(editor.uploadResource(new File([], "a.png"))).rejects.toMatchObject({ code: "EmptyFile" });
    const error = await editor.uploadResource(newFile("a.exe")).catch((failure: unknown) => failure);
    expect(error).toMatchObject({ code: "UploadResource", origin: { responseData: { code: 1028 } } });
    expect(JSON.stringify([error, String(error)])).not.toContain(editor.auth.token);
    expect(onError).toHaveBeenCalledTimes(2);
    await expect((await note.open("reader")).editor.uploadResource(newFile())).rejects.toMatchObject({
      code: "AccessDenied",
    });
    await expect(uploadDocThumbnail(note.url, editor.auth, new File([], "a.png"))).rejects.toMatchObject({
      code: "UploadResource",
      origin: { message: "file is empty" },
    });
  });

  test.each([
    { who: "a hotel's login page", answer: "data:text/html,<h1>Our hotel</h1>" },
    { who: "a filter", answer: "data:text/plain,blocked" },
  ])("that $who answers has failed", async ({ answer }) => {
    const note = await SharedNote.create(["text"]);
    const { editor } = await note.open("ann");
    await expect(uploadFile(answer, editor.auth, newFile(), {}, () => {})).rejects.toThrow("no name");
  });
});

test("a refused request is repeated once with a fresh token, and no more", async () => {
  const note = await SharedNote.create(["text"]);
  const { status } = await request(`${note.url}/versions`, { token: "stale", reAuthFunc: () => note.auth("ann") });
  expect(status).toBe(200);
  const reAuthFunc = vi.fn(() => Promise.resolve({ token: "stale too" }));
  await expect(request(`${note.url}/versions`, { token: "stale", reAuthFunc })).rejects.toMatchObject({ status: 403 });
  expect(reAuthFunc).toHaveBeenCalledTimes(2);
});

test("an upload may take as long as it moves, and is given up once it stands still for five minutes", async () => {
  const note = await SharedNote.create(["text"]);
  const auth = await note.auth("ann");
  const send = (onUploadProgress: () => void) =>
    request(`${note.url}/resources/none`, auth, { method: "POST", body: { name: "a.png" }, onUploadProgress });
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const moving = send(() => vi.advanceTimersByTime(200_000));
  vi.advanceTimersByTime(200_000);
  expect((await moving).status).toBe(200);
  const still = send(() => {});
  vi.advanceTimersByTime(300_000);
  await expect(still).rejects.toThrow("Network Error");
});
