import { expect, test } from "vitest";
import { RawEditor } from "../editing/testing/RawEditor.ts";
import { TestNote } from "../testing/TestNote.ts";
import { serveThisFile } from "../testing/serveThisFile.ts";
import { drawPreview } from "./drawPreview.ts";

const server = await serveThisFile();
const [ann, bob] = await Promise.all([server.signUp(), server.signUp()]);

const templateData = JSON.stringify({ blocks: [{ id: "_12345678", type: "text", text: [] }], comments: {}, meta: {} });

function addTemplate(kbGuid: string, title: string): Promise<{ templateGuid: string }> {
  const record = { docGuid: null, bizGuid: null, kbGuid, title, isTeam: false, isPublish: true, templateData };
  return ann.post("/as/template_plus/kb?kbGuid=:kbGuid&isPublish=false", record);
}

test("a template is made from a note, by those who may write in its knowledge base", async () => {
  const { kbGuid, docGuid } = new TestNote(ann);
  const editor = await (await RawEditor.of(ann, kbGuid, docGuid)).connect();
  await editor.write(0, { create: { type: "ot-json1", data: JSON.parse(templateData) as unknown } });
  const draft = { kbGuid, docGuid, title: "Copy", templateData: null };
  await expect(bob.post("/as/template_plus/kb", draft)).rejects.toMatchObject({ code: 2005 });

  const { templateGuid } = await ann.post<{ templateGuid: string }>("/as/template_plus/kb", draft);
  const template = await RawEditor.of(ann, kbGuid, templateGuid);
  expect(await template.json("/versions/latest")).toMatchObject({ data: expect.stringContaining("_12345678") });
});

test("a template is made, renamed, found and deleted by whoever may edit it", async () => {
  const kbGuid = await ann.createGroup([[bob, 100]]);
  const { templateGuid } = await addTemplate(kbGuid, "Untitled");
  await addTemplate(kbGuid, "Other");
  await ann.put("/as/template_plus/kb", { templateGuid, title: "Weekly Report" });

  expect(await bob.get(`/as/template_plus/kb/common?ss=report&&kbGuid=${kbGuid}`)).toMatchObject({
    customTemplates: [{ templateGuid, docGuid: templateGuid, title: "Weekly Report", isPublish: 1, version: 2 }],
  });
  const document = new TestNote(ann, kbGuid, templateGuid);
  expect([await document.token(), await document.as(bob).token()]).toMatchObject([
    { editorPermission: "w" },
    { editorPermission: "r" },
  ]);
  // A note under the template's guid would be a way to its document.
  await expect(document.as(bob).upload({ type: "collaboration" })).rejects.toMatchObject({ code: 2005 });
  await expect(bob.delete(`/as/template_plus/kb/${templateGuid}`)).rejects.toMatchObject({ code: 2005 });

  await ann.delete(`/as/template_plus/kb/${templateGuid}`);
  expect(await bob.get(`/as/template_plus/kb?kbGuid=${kbGuid}`)).toMatchObject([{ title: "Other" }]);
});

test("a star and the time of last use are each user's own, and come back as numbers", async () => {
  const mark = { kbGuid: ann.kbGuid, templateGuid: (await addTemplate(ann.kbGuid, "Diary")).templateGuid };
  await ann.put("/as/template_plus/user?kbGuid=:kbGuid", { ...mark, isStar: true });
  await ann.post(`/as/template_plus/user?kbGuid=${ann.kbGuid}`, { ...mark, lastUsed: 1234 });

  expect(await ann.get(`/as/template_plus/user?kbGuid=${ann.kbGuid}`)).toMatchObject([
    { ...mark, isStar: 1, lastUsed: 1234 },
  ]);
  expect(await bob.get(`/as/template_plus/user?kbGuid=${ann.kbGuid}`)).toEqual([]);
});

test("a built-in template is read, starred and used by anybody, and changed by nobody", async () => {
  type Found = { templates: Record<string, { templateGuid: string; kbGuid: string; docGuid: string }[]> };
  const { templates } = await bob.get<Found>("/as/template_plus/kb/common?ss=MINUTES&&kbGuid=");
  expect(Object.values(templates).flat()).toMatchObject([{ title: "Meeting Minutes", lang: "en" }]);
  const { templateGuid, kbGuid, docGuid } = templates.Work?.[0] ?? expect.unreachable();

  expect(await new TestNote(bob, kbGuid, docGuid).token()).toMatchObject({ editorPermission: "r" });
  await expect(bob.delete(`/as/template_plus/kb/${templateGuid}`)).rejects.toThrow("template");
  await expect(bob.post(`/ks/template/${kbGuid}`, { templateGuid, doc: { docGuid } })).rejects.toMatchObject({
    code: 2005,
  });

  const note = new TestNote(bob);
  await bob.put("/as/template_plus/user", { kbGuid, templateGuid, docGuid, isStar: true });
  await bob.post(`/ks/template/${note.kbGuid}`, { templateGuid, doc: { docGuid: note.docGuid }, title: "With Ann" });
  const editor = await RawEditor.of(bob, note.kbGuid, note.docGuid);
  expect(await editor.json("/versions/latest")).toMatchObject({
    data: expect.toSatisfy((data: string) => data.includes("By when") && data.includes("With Ann")),
  });
  expect(await bob.get("/as/template_plus/user?kbGuid=")).toMatchObject([
    { templateGuid, isStar: 1, lastUsed: expect.toSatisfy((time: number) => time > 0) },
  ]);
});

test("a preview shows a template's words as text, never as markup", () => {
  const svg = drawPreview({
    blocks: [{ id: "_1", type: "text", text: [{ insert: "<script>a\u0001&" }] }],
    comments: {},
  });
  expect(svg).toContain("&#60;script&#62;a &#38;");
});
