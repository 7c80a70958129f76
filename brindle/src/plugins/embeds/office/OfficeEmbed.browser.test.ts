import { expect, test, vi } from "vitest";
import { assert } from "../../../../../commons/index.ts";
import { embedBlock, embedDataOf, openMediaEditor, sources } from "../../../../testing/media.ts";
import type { TestEditor } from "../../../../testing/openEditor.ts";
import { clickOn, dragPointer, expectNoPopup, findShown } from "../../../../testing/pointer.ts";
import type { PreviewInfo } from "../../../office-files/preview.ts";

const FILE = { src: "old.pdf", fileName: "quarterly-report.pdf", fileSize: 1536, fileType: "application/pdf" };
const previewFiles = ["pdf"];

const fileBlock = (fields: object = {}, blockFields: object = {}) =>
  embedBlock("office", { ...FILE, previewType: "card", ...fields }, blockFields);

function find({ editor }: TestEditor, selector: string): HTMLElement {
  const element = editor.rootContainer().querySelector<HTMLElement>(selector);
  assert(element, `nothing matches ${selector}`);
  return element;
}

test("a card names its file, offers what the host can do, and opens once when it is double-clicked", async () => {
  const onOpenOffice = vi.fn(() => true);
  const note = await openMediaEditor([fileBlock(), "‸"], { callbacks: { onOpenOffice, onEditOffice() {} } });
  const texts = (selector: string, read = (element: Element) => element.textContent) =>
    [...note.block(0).querySelectorAll(selector)].map(read);
  expect(texts(".office-card-name > span, .office-card-size")).toEqual(["quarterly-repo", "rt.pdf", "1.5 KB"]);
  expect(texts("button", (button) => button.ariaLabel ?? "")).toEqual(["Save as", "Edit", "Open"]);
  await clickOn(find(note, ".office-card-icon"), "left", 2);
  expect(onOpenOffice).toHaveBeenCalledExactlyOnceWith(
    note.editor,
    note.block(0),
    expect.objectContaining(FILE),
    expect.anything(),
  );
  note.editor.setReadOnly(true);
  const shown = [...note.block(0).querySelectorAll("button")].filter((button) => button.checkVisibility());
  expect(shown.map(({ ariaLabel }) => ariaLabel)).toEqual(["Save as", "Open"]);
});

test("a dragged card moves with its comments in one step, and does not open", async () => {
  const onOpenOffice = vi.fn(() => true);
  const note = await openMediaEditor([fileBlock({}, { comments: ["c1"] }), "one", "‸two"], {
    callbacks: { onOpenOffice },
  });
  await dragPointer(find(note, ".office-card-icon"), note.block(1), note.block(1));
  expect(sources(note)).toEqual(["one", "<old.pdf>", "two"]);
  expect(note.stored(1).comments).toEqual(["c1"]);
  expect(onOpenOffice).not.toHaveBeenCalled();
  note.editor.undo();
  expect(sources(note)).toEqual(["<old.pdf>", "one", "two"]);
});

test("a file goes from card to link and back without loss of what stands around it", async () => {
  const note = await openMediaEditor([fileBlock(), "‸end"]);
  note.editor.setFileDisplayType(note.block(0), "link");
  await note.type("see ");
  await note.select(0, -1);
  await note.type(" now");
  note.editor.setFileDisplayType(find(note, ".box-file"), "card");
  expect(sources(note)).toEqual(["see ", "<old.pdf>", " now", "end"]);
  expect(embedDataOf(note, 1)).toEqual({ ...FILE, previewType: "card" });
  note.editor.undo();
  expect(note.stored(0).text).toMatchObject([{ insert: "see " }, { attributes: FILE }, { insert: " now" }]);
});

test("a preview keeps its height through being a card, and one that comes too late is dropped", async () => {
  const answers: ((info: PreviewInfo) => void)[] = [];
  const onGetPreviewInfo = () => new Promise<PreviewInfo>((resolve) => answers.push(resolve));
  const block = fileBlock({ previewType: "preview", height: 350 });
  const note = await openMediaEditor([block, "‸"], { previewFiles, callbacks: { onGetPreviewInfo } });
  note.editor.setFileDisplayType(note.block(0), "card");
  const release = vi.fn();
  answers.shift()?.({ html: "<p>late</p>", release });
  await expect.poll(() => release).toHaveBeenCalled();
  expect(note.block(0).querySelector("iframe")).toBeNull();

  note.editor.setFileDisplayType(note.block(0), "preview");
  answers.shift()?.({ html: "<script>parent.hacked = true</script>" });
  expect((await findShown("iframe")).getAttribute("sandbox")).toBe("");
  expect(find(note, ".editor-embed").offsetHeight).toBe(350);
  const grip = find(note, ".editor-preview-drag").getBoundingClientRect();
  await dragPointer({ x: grip.x + 9, y: grip.y + 2 }, { x: grip.x + 9, y: grip.y + 42 });
  await expect.poll(() => embedDataOf(note, 0).height).toBe(390);
});

test("the full-screen preview says when there is none, and Escape gives the page back", async () => {
  const note = await openMediaEditor([fileBlock(), "‸"], { previewFiles });
  await clickOn(find(note, ".office-card-icon"));
  await findShown(".editor-preview-no-support", "Can not preview this file: quarterly-report.pdf");
  await note.press("Escape");
  await expectNoPopup();
  expect(document.body.style.overflow).toBe("");
});

test("the full-screen preview opens at once, and drops what comes after it was closed", async () => {
  const answers: ((info: PreviewInfo) => void)[] = [];
  const onGetPreviewInfo = () => new Promise<PreviewInfo>((resolve) => answers.push(resolve));
  const note = await openMediaEditor([fileBlock(), "‸"], { previewFiles, callbacks: { onGetPreviewInfo } });
  await clickOn(find(note, ".office-card-icon"));
  await findShown(".editor-preview-loading");
  await note.press("Escape");
  await expectNoPopup();
  const release = vi.fn();
  answers.shift()?.({ html: "<p>late</p>", release });
  await expect.poll(() => release).toHaveBeenCalled();

  await clickOn(find(note, ".office-card-icon"));
  await findShown(".editor-preview-loading");
  answers.shift()?.({ html: "<p>here</p>" });
  await findShown(".editor-preview-main > iframe:only-child");
  await note.press("Escape");
  await expectNoPopup();
});

test("new content replaces the file it was made from and no other, and a failed upload isn't hushed up", async () => {
  const note = await openMediaEditor([fileBlock(), "‸"]);
  const update = (name = "new.pdf") =>
    note.editor.updateOffice("block", note.block(0).id, new File(["new"], name), FILE.src);
  const failing = update();
  (await note.nextUpload()).fail();
  await expect(failing).rejects.toThrow("no network");
  expect(note.block(0).querySelector(".upload-loading")).toBeNull();
  expect(embedDataOf(note, 0)).toMatchObject(FILE);

  await Promise.all([update(), note.finishUploads()]);
  expect(embedDataOf(note, 0)).toMatchObject({ ...FILE, src: "new.pdf", fileSize: 3 });

  await Promise.all([update("late.pdf"), note.finishUploads()]);
  expect([0, 1].map((index) => embedDataOf(note, index).src)).toEqual(["new.pdf", "late.pdf"]);
  expect(embedDataOf(note, 1).fileName).toBe(FILE.fileName.replace(".", " (2)."));

  const last = new File(["last"], "last.pdf");
  await Promise.all([note.editor.updateOffice("block", note.block(0).id, last), note.finishUploads()]);
  expect([0, 1].map((index) => embedDataOf(note, index).src)).toEqual(["last.pdf", "late.pdf"]);
});
