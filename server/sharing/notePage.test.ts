import { createHash, randomUUID } from "node:crypto";
import { expect, test } from "vitest";
import { RawEditor } from "../editing/testing/RawEditor.ts";
import { toClientHash } from "../editing/Resources.ts";
import { type Client, PASSWORD } from "../testing/Client.ts";
import { serveThisFile } from "../testing/serveThisFile.ts";
import { TestNote } from "../testing/TestNote.ts";

const server = await serveThisFile();
const [ann, bob] = await Promise.all([server.signUp(), server.signUp()]);

async function uploadPicture(note: TestNote, content: string): Promise<string> {
  const form = new FormData();
  form.append("file-hash", toClientHash(createHash("sha256").update(content).digest("hex")));
  form.append("file", new Blob([content]), "picture.png");
  const headers = { "x-brindle-token": (await note.token()).editorToken };
  const [name = ""] = (await (
    await ann.fetch("POST", `/editor/${note.path}/resources`, form, headers)
  ).json()) as string[];
  return name;
}

/** A collaborative note with a picture, a lock, a comment, and a cell and a file that it no longer shows. */
async function createNote() {
  const note = new TestNote(ann, ann.kbGuid, randomUUID());
  const [shown, removed] = [await uploadPicture(note, "shown"), await uploadPicture(note, "removed")];
  const blocks = [
    { id: "_1", type: "code", children: ["_lines"] },
    { id: "_2", type: "embed", embedType: "image", embedData: { src: shown } },
  ];
  const lock = { locked: 1, userId: ann.userGuid, displayName: "Ann", password: "a digest" };
  const containers = {
    _lines: [{ id: "_4", type: "code-line", text: [{ insert: "Two eggs" }], lock }],
    _lost: [{ id: "_5", type: "text", text: [{ insert: "a deleted cell" }] }],
  };
  const comments = { c: { id: "c", blocks: [{ id: "_3", type: "text", text: [{ insert: "a remark" }] }] } };
  const editor = await (await RawEditor.of(ann, note.kbGuid, note.docGuid)).connect();
  await editor.write(0, { create: { type: "ot-json1", data: { blocks, comments, ...containers } } });
  await ann.post(`/ks/note/upload/${note.path}`, { title: "Recipe", type: "collaboration" });

  const path = `/share-plus/note/${note.path}`;
  const visit = async (visitor?: Client) => {
    const form = visitor && new URLSearchParams({ userId: visitor.userId, password: PASSWORD });
    return (await server.visitor.fetch(form ? "POST" : "GET", path, form)).text();
  };
  const load = (name: string) => server.visitor.fetch("GET", `${path}/resources/${name}`);
  const fileStatuses = () => Promise.all([shown, removed].map(async (name) => (await load(name)).status));
  const savedNameOf = async (fileName: string) =>
    (await load(`${shown}?fileName=${fileName}`)).headers.get("content-disposition");
  return { note, path, visit, fileStatuses, savedNameOf };
}

test("a public note shows its present content and files, and nothing else, for as long as it is public", async () => {
  const { note, visit, fileStatuses, savedNameOf } = await createNote();
  expect(await visit()).not.toMatch(/Recipe|Two eggs/);
  expect(await visit(bob)).toContain(`value="${bob.userId}"`);

  await note.setParam("DOCUMENT_PUBLIC", "1");
  for (const page of [await visit(), await visit(bob)]) {
    expect(page).toContain("Two eggs");
    expect(page).not.toMatch(/a remark|a deleted cell|a digest|permission/);
  }
  expect(await fileStatuses()).toEqual([200, 404]);
  expect([await savedNameOf("Cake.png"), await savedNameOf("Cake.exe")]).toEqual([
    "inline; filename*=UTF-8''Cake.png",
    null,
  ]);
  for (const attempt of [
    () => bob.get(`/ks/note/${note.path}/members`),
    () => bob.get(`/ks/history/list/${note.path}`),
    () => note.as(bob).token(),
  ]) {
    await expect(attempt()).rejects.toMatchObject({ code: 2005 });
  }

  await note.delete();
  expect(await visit()).not.toMatch(/Recipe|Two eggs/);
  expect(await fileStatuses()).toEqual([404, 404]);
});

test("a collaborator is told once, and the page gives them their permission until they are removed", async () => {
  const { note, path, visit } = await createNote();
  const members = `/ks/note/${note.path}/members`;
  const permission = async () => /permission&#34;:&#34;(\w)/.exec(await visit(bob))?.[1];
  expect(await permission()).toBeUndefined();

  await ann.post(members, { permission: "r", members: [bob.userId] });
  expect(await permission()).toBe("r");
  await ann.post(`${members}/update`, { permission: "w", members: [bob.userId] });
  expect(await permission()).toBe("w");
  const messages = await bob.get<{ note: string }[]>("/orvmessage/messages?version=0");
  expect(messages.map((message) => JSON.parse(message.note) as unknown)).toEqual([
    { code: 2100, link: `${path}?tokenId={tokenId}` },
  ]);

  await ann.post(`${members}/delete`, [bob.userId]);
  expect(await permission()).toBeUndefined();
});

test("a guest learns the names of those who work on the note, and what they write there changes its date", async () => {
  const { note, visit } = await createNote();
  const cat = await server.signUp();
  const members = `/ks/note/${note.path}/members`;
  await ann.post(members, { permission: "w", members: [bob.userId, "nobody@example.com"] });
  const start = /data-start="([^"]*)"/.exec(await visit(bob))?.[1]?.replaceAll("&#34;", '"') ?? "";
  const { auth, people } = JSON.parse(start) as { auth: { token: string }; people: { userGuid: string }[] };
  expect(people.map(({ userGuid }) => userGuid)).toEqual([ann.userGuid, bob.userGuid]);
  expect(start).not.toContain("@");

  const before = Date.now();
  const mentions = [ann, ann, cat].map(({ userGuid }) => ({ receiverId: userGuid, inComment: false }));
  const report = async () =>
    (
      await server.visitor.fetch(
        "POST",
        `/share-plus/note/${note.path}/written`,
        { mentions },
        { "x-brindle-token": auth.token },
      )
    ).json();
  expect(await report()).toMatchObject({ returnCode: 200 });
  const [record] = (await ann.changes("note")).filter(({ docGuid }) => docGuid === note.docGuid);
  expect(record?.dataModified).toBeGreaterThanOrEqual(before);
  const told = async (user: Client) =>
    (await user.get<{ document_guid: string }[]>("/orvmessage/messages?version=0")).filter(
      (message) => message.document_guid === note.docGuid,
    );
  expect([await told(ann), await told(cat)].map((messages) => messages.length)).toEqual([1, 0]);

  await ann.post(`${members}/update`, { permission: "r", members: [bob.userId] });
  expect(await report()).toMatchObject({ returnCode: 2005 });
});
