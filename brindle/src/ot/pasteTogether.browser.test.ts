// The clipboard and dragging, in a note that somebody else writes in.
import { expect, test } from "vitest";
import { copy, paste } from "../../testing/clipboard.ts";
import { getAllBlocksInComplexBlock } from "../blocks/container/navigation.ts";
import { moveBlocksAfter } from "../darg/movedBlocks.ts";
import { SharedNote } from "./testing/SharedNote.ts";

const TABLE = "<table><tr><td>c</td><td>d</td></tr></table>";

test("a paste follows what is written while it waits, and its undo takes back nothing else", async () => {
  const note = await SharedNote.create(["one two", "end"]);
  const bob = await note.open("bob");
  const ann = await note.open("ann", {
    callbacks: {
      async onBeforePasteDoc(_editor, doc) {
        bob.editor.insertBlockText(bob.block(0), 0, "zero ");
        bob.editor.insertTextBlock(bob.editor.rootContainer(), 0, "top");
        await expect.poll(() => ann.texts()).toEqual(["top", "zero one two", "end"]);
        return doc;
      },
    },
  });
  await ann.select(0, 4);
  await paste(ann, { "text/html": `<p>A</p>${TABLE}<p>B</p>` });
  await note.expectEverywhere([ann, bob], ["top", "zero one A", "<table>", "Btwo", "end"]);
  ann.editor.undo();
  await note.expectEverywhere([ann, bob], ["top", "zero one two", "end"]);
});

test("a long paste reaches the service as one operation", async () => {
  const note = await SharedNote.create([""]);
  const [ann, bob] = [await note.open("ann"), await note.open("bob")];
  const lines = Array.from({ length: 1000 }, (_, index) => `line ${index}`);
  const version = bob.editor.docVersion() ?? 0;
  await ann.select(0, 0);
  await paste(ann, { "text/html": lines.map((line) => `<p>${line}</p>`).join("") });
  await note.expectEverywhere([ann, bob], lines);
  expect(bob.editor.docVersion()).toBe(version + 1);
});

test("a table that is moved keeps what is typed in it meanwhile", async () => {
  const note = await SharedNote.create(["a", "b"]);
  const [ann, bob] = [await note.open("ann"), await note.open("bob")];
  await ann.select(0, -1);
  await paste(ann, { "text/html": TABLE });
  await note.expectEverywhere([ann, bob], ["a", "<table>", "b"]);
  for (const cell of getAllBlocksInComplexBlock(bob.block(1))) bob.editor.insertBlockText(cell, -1, "!");
  moveBlocksAfter(ann.editor, ann.block(1), ann.block(2));
  await note.expectEverywhere([ann, bob], ["a", "b", "<table>"]);
  expect(ann.block(2).querySelector("td")?.textContent).toContain("c!");
});

test("a picture copied to another note is served there, and no token travels", async () => {
  const [first, second] = [await SharedNote.create(["a"]), await SharedNote.create([""])];
  const source = await first.open("ann");
  const src = await source.editor.uploadResource(new File([crypto.randomUUID()], "a.png", { type: "image/png" }));
  await source.select(0, -1);
  await source.editor.insertMarkdown(`![](${src})\n\nb`);
  await source.select(0, 0, -1, -1);
  const clip = copy();
  expect(JSON.stringify(clip)).not.toContain(source.editor.getResourceToken());

  const target = await second.open("ann");
  await target.select(0, 0);
  await paste(target, clip);
  expect(target.stored(1).embedData).toEqual({ src });
  // A paste waits only so long for the service.
  const address = target.editor.buildResourceUrl(src, null, { withToken: true });
  await expect.poll(async () => (await fetch(address)).status).toBe(200);
});

test("a paste from another note does not wait for ever for a service that never answers", async () => {
  const target = await (await SharedNote.create([""])).open("ann");
  Object.assign(target.editor, { addResources: () => new Promise(() => {}) });
  const doc = {
    blocks: [{ id: "a", type: "embed", embedType: "image", embedData: { src: "picture" } }],
    meta: { apiServer: `${target.editor.editorServer()}/kb/other` },
  };
  await target.select(0, 0);
  await paste(target, { "text/orv-editor-doc": JSON.stringify(doc) });
  expect(target.stored(0).embedData).toEqual({ src: "picture" });
});
