import { describe, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { assert, imageKey } from "../../../../../commons/index.ts";
import {
  embedBlock,
  embedDataOf,
  openMediaEditor,
  pictureBlock,
  sources,
  waitForPictures,
} from "../../../../testing/media.ts";
import type { TestEditor } from "../../../../testing/openEditor.ts";
import { clickOn, dragPointer, type Point } from "../../../../testing/pointer.ts";
import { handleBlockInserted } from "../../../blocks/blockEvents.ts";
import { notify } from "../../../blocks/blockHooks.ts";
import { docData2BlockData } from "../../../text/BlockData.ts";
import { fixImagesSizeToContainer } from "./fitImages.ts";

const [A, B, C] = ["a-200x100.svg", "b-100x100.svg", "c-100x50.svg"];

function find({ editor }: TestEditor, selector: string): HTMLElement {
  const element = editor.rootContainer().querySelector<HTMLElement>(selector);
  assert(element, `nothing matches ${selector}`);
  return element;
}

const picture = (note: TestEditor, source: string) => find(note, `img[data-src="${source}"]`);

/** `across` goes from 0 at the left edge to 1 at the right. */
function pointIn(element: Element, across = 0.5, dx = 0): Point {
  const { left, top, width, height } = element.getBoundingClientRect();
  return { x: left + width * across + dx, y: top + height / 2 };
}

async function drag(note: TestEditor, source: string, to: Point): Promise<void> {
  const image = picture(note, source);
  await dragPointer(image, pointIn(image, 0.5, 10), to, to);
  await note.settle();
  await waitForPictures(note);
}

test("a picture that fails to load keeps its fields, and shows when its file has arrived", async () => {
  const fields = { src: `${A}|missing.svg`, [imageKey("missing.svg", "alt")]: "Dusk" };
  const note = await openMediaEditor([embedBlock("image", fields), ""]);
  expect(find(note, ".editor-image-error").textContent).toContain("Failed to load image");
  expect(note.editor.getEmbedBlockEmbedData(note.block(0))).toMatchObject(fields);

  const image = picture(note, "missing.svg");
  image.setAttribute("src", note.editor.buildResourceUrl(B));
  await expect.poll(() => note.block(0).querySelector(".editor-image-error")).toBeNull();
  expect(image.offsetWidth).toBeGreaterThan(0);
});

test("a picture that replaces another one holds its place until it has loaded, and then has its own size", async () => {
  const note = await openMediaEditor([pictureBlock([A]), ""]);
  const { offsetHeight } = note.block(0);
  note.editor.updateEmbedData(note.block(0), { src: "missing.svg" });
  expect(note.block(0).offsetHeight).toBe(offsetHeight);
  note.editor.updateEmbedData(note.block(0), { src: B });
  await waitForPictures(note);
  expect(picture(note, B).offsetWidth).toBe(100);
});

test("a drawing that has proportions but no size can be seen, and undo gives it back its size", async () => {
  const drawing = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 20 10"/>')}`;
  const note = await openMediaEditor([pictureBlock(["logo.svg"]), "‸"], {
    callbacks: { onBuildResourceUrl: () => drawing },
  });
  const image = picture(note, "logo.svg") as HTMLImageElement;
  const width = image.offsetWidth;
  expect(width).toBeGreaterThan(100);
  // Safari tells how large one on the page shows.
  Object.defineProperty(image, "naturalWidth", { get: () => image.width });
  await clickOn(image);
  const knob = find(note, ".image-circular-right-bottom");
  await dragPointer(knob, pointIn(knob, 0.5, -50));
  expect(image.offsetWidth).toBeLessThan(width);
  note.editor.undo();
  expect(image.offsetWidth).toBe(width);
});

test("a photo that no browser shows comes as a file, and one that is stored as a picture says so and opens", async () => {
  const onOpenOffice = vi.fn(() => true);
  const note = await openMediaEditor([pictureBlock(["missing.heic"]), "‸"], { callbacks: { onOpenOffice } });
  await waitForPictures(note);
  expect(find(note, ".editor-image-error").textContent).toContain("This kind of picture");
  await clickOn(find(note, ".editor-image-error button"));
  const file = expect.objectContaining({ src: "missing.heic", fileName: "missing.heic" });
  expect(onOpenOffice).toHaveBeenCalledExactlyOnceWith(note.editor, note.block(0), file, expect.anything());

  const photos = { "IMG_1.HEIC": "", "DSC_1.NEF": "", "DSCF1.RAF": "image/x-fuji-raf", scan: "image/tiff" };
  for (const [fileName, type] of Object.entries(photos)) {
    note.editor.insertMediaFile(null, new File(["photo"], fileName, { type }), 1, "image");
    expect(note.stored(1)).toMatchObject({ embedType: "office", embedData: { fileName } });
  }
});

test("an outside picture is fetched for whoever brings it, and for nobody who finds, moves or restores it", async () => {
  const onDownloadImage = vi.fn((_editor: unknown, _source: string) => null);
  const theirs = "http://localhost:1/camera.png";
  const note = await openMediaEditor([pictureBlock([theirs]), "‸"], { callbacks: { onDownloadImage } });
  handleBlockInserted(note.block(0), { localAction: false });
  note.editor.deleteBlock(note.block(0), { localAction: true });
  note.editor.undo();
  note.editor.moveBlock(note.block(0), { type: "down" });
  expect(sources(note)).toContain(`<${theirs}>`);
  expect(onDownloadImage).not.toHaveBeenCalled();

  const root = note.editor.rootContainer();
  note.editor.insertBlock(root, 0, "embed", docData2BlockData(pictureBlock(["file:///secret.png"])), {
    localAction: true,
  });
  note.editor.insertImage(root, "http://localhost:1/mine.png", 0);
  expect(onDownloadImage.mock.calls.map(([, source]) => source)).toEqual(["http://localhost:1/mine.png"]);
});

test("a picture is saved under the name that it came with, also after a change of its size", async () => {
  const onSaveImage = vi.fn();
  const block = embedBlock("image", { src: A, fileName: "Holiday.svg" });
  const note = await openMediaEditor([block, "‸"], { callbacks: { onSaveImage } });
  await clickOn(picture(note, A));
  const knob = find(note, ".image-circular-right-bottom");
  await dragPointer(knob, pointIn(knob, 0.5, 20));
  await expect.poll(() => embedDataOf(note, 0)).toMatchObject({ [imageKey(A, "width")]: 240 });
  await clickOn(picture(note, A), "right");
  await page.getByText("Save Image...").click();
  // By key the menu is the selected picture's too.
  await clickOn(picture(note, A));
  await note.press("Shift+F10", "ArrowUp", "Enter");
  const saved = [note.editor, picture(note, A), "Holiday.svg"];
  expect(onSaveImage.mock.calls).toEqual([saved, saved]);
});

test("a picture keeps its file's name when it is dragged beside another, and away again", async () => {
  const named = (src: string, fileName: string) => embedBlock("image", { src, fileName });
  const note = await openMediaEditor([named(A, "Sea.svg"), named(B, "Sky.svg"), "‸text"]);
  await drag(note, A, pointIn(picture(note, B), 0.8));
  expect(note.editor.getAllImages().map(({ fileName }) => fileName)).toEqual(["Sky.svg", "Sea.svg"]);
  await drag(note, A, pointIn(note.block(1)));
  expect([embedDataOf(note, 0), embedDataOf(note, 2)]).toMatchObject([
    { src: B, fileName: "Sky.svg" },
    { src: A, fileName: "Sea.svg" },
  ]);
});

describe("resizing", () => {
  test.each([
    { name: "a centred picture grows on both sides", align: "center", dx: 20, width: 240 },
    { name: "one at the left follows the pointer", align: "left", dx: 20, width: 220 },
    { name: "none gets narrower than 50", align: "left", dx: -190, width: 50 },
  ])("$name", async ({ align, dx, width }) => {
    const note = await openMediaEditor([pictureBlock([A], [], { align }), "‸"]);
    await clickOn(picture(note, A));
    const knob = find(note, ".image-circular-right-bottom");
    await dragPointer(knob, pointIn(knob, 0.5, dx));
    await expect
      .poll(() => embedDataOf(note, 0))
      .toMatchObject({ [imageKey(A, "width")]: width, [imageKey(A, "height")]: width / 2 });
    note.editor.undo();
    expect((picture(note, A) as HTMLImageElement).width).toBe(200);
  });
});

test("a size is only stored when it changes: not by a drag back, and as it shows when a column changes", async () => {
  const note = await openMediaEditor([pictureBlock([A]), "‸"]);
  await clickOn(picture(note, A));
  const knob = find(note, ".image-circular-right-bottom");
  const stored = embedDataOf(note, 0);
  await dragPointer(knob, pointIn(knob, 0.5, 30), pointIn(knob));
  expect(embedDataOf(note, 0)).toEqual(stored);
  fixImagesSizeToContainer(note.block(0), note.editor);
  fixImagesSizeToContainer(note.block(0), note.editor);
  expect(embedDataOf(note, 0)).toMatchObject({ [imageKey(A, "width")]: 200, [imageKey(A, "height")]: 100 });
});

describe("in a row", () => {
  const openRow = () => openMediaEditor([pictureBlock([A, B, C], [200, 100, 100]), "‸text"]);

  test("the arrows go from picture to picture, and copy and Backspace mean the selected one", async () => {
    const note = await openRow();
    await clickOn(picture(note, B));
    await note.settle();
    await note.press("ArrowRight");
    expect(note.editor.getFocusedImage()).toBe(picture(note, C));
    await note.press("ArrowLeft");
    expect(note.editor.selectionToDoc().blocks).toMatchObject([{ embedData: { src: B } }]);
    await note.press("Backspace");
    expect(sources(note)).toEqual([`<${A}|${C}>`, "text"]);
    await note.select(1, 0, 1, 2);
    expect(note.editor.getFocusedImage()).toBeNull();
    expect(note.editor.rootContainer().querySelector(".image-resize-tool")).toBeNull();
  });

  test("a comment stays with its picture when that is dragged to another place and out of the row", async () => {
    const note = await openRow();
    notify(note.block(0), "comment", { image: picture(note, A), commentId: "Thread1" });
    await drag(note, A, pointIn(picture(note, B), 0.8));
    expect(sources(note)).toEqual([`<${B}|${A}|${C}>`, "text"]);
    await drag(note, A, pointIn(note.block(1)));
    expect(sources(note)).toEqual([`<${B}|${C}>`, "text", `<${A}>`, ""]);
    expect(embedDataOf(note, 2)[imageKey(A, "comments")]).toEqual(["Thread1"]);
    note.editor.undo();
    expect(sources(note)).toEqual([`<${B}|${A}|${C}>`, "text"]);
  });

  test("alone in its block, it takes along what is said about that, and the alignment", async () => {
    const note = await openMediaEditor([
      pictureBlock([A], [], { align: "right", comments: ["a"] }),
      pictureBlock([B], [], { comments: ["b"] }),
      "‸text",
    ]);
    await drag(note, A, pointIn(note.block(2)));
    expect(sources(note)).toEqual([`<${B}>`, "text", `<${A}>`, ""]);
    expect(note.stored(2)).toMatchObject({ align: "right", comments: ["a"] });
    await drag(note, A, pointIn(picture(note, B), 0.8));
    expect([sources(note)[0], note.stored(0).comments]).toEqual([`<${B}|${A}>`, ["b", "a"]]);
    note.editor.undo();
    expect([note.stored(0).comments, note.stored(2).comments]).toEqual([["b"], ["a"]]);
  });

  test("a picture from another block joins at equal height, unless the row is full", async () => {
    const six = [1, 2, 3, 4, 5, 6].map((index) => `${index}-60x60.svg`);
    const note = await openMediaEditor([
      pictureBlock([A]),
      pictureBlock([B]),
      pictureBlock(
        six,
        six.map(() => 60),
      ),
      "‸",
    ]);
    await drag(note, B, pointIn(picture(note, "3-60x60.svg")));
    expect(sources(note)).toHaveLength(4);
    await drag(note, B, pointIn(picture(note, A), 0.2));
    expect(sources(note).slice(0, 2)).toEqual([`<${B}|${A}>`, `<${six.join("|")}>`]);
    expect(Math.abs(picture(note, A).offsetHeight - picture(note, B).offsetHeight)).toBeLessThan(3);
  });
});

test("a reader's click selects nothing and opens the picture's link", async () => {
  const open = vi.spyOn(window, "open").mockReturnValue(null);
  const block = embedBlock("image", { src: A, [imageKey(A, "link")]: "https://a.test/" });
  const note = await openMediaEditor([block], { readonly: true });
  await clickOn(picture(note, A));
  expect(open.mock.calls.map(([address]) => address)).toEqual(["https://a.test/"]);
  expect(note.editor.getFocusedImage()).toBeNull();
  open.mockRestore();
});
