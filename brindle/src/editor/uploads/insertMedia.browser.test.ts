import { describe, expect, onTestFinished, test, vi } from "vitest";
import { imageKey } from "../../../../commons/index.ts";
import { copy, paste as pasteClip } from "../../../testing/clipboard.ts";
import { embedDataOf, openMediaEditor, pictureBlock, pictureFile, sources } from "../../../testing/media.ts";
import type { TestEditor } from "../../../testing/openEditor.ts";
import { clickOn, findShown, movePointer, type Point, pointAt } from "../../../testing/pointer.ts";
import { moveBlocksAfter } from "../../darg/movedBlocks.ts";
import { uploadRemoteImage } from "../../plugins/embeds/image/uploadRemoteImage.ts";

function carry(files: File[], html = ""): DataTransfer {
  const data = new DataTransfer();
  for (const file of files) data.items.add(file);
  if (html) data.setData("text/html", html);
  return data;
}

function paste({ editor }: TestEditor, clipboardData: DataTransfer): void {
  editor.rootContainer().dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
}

const song = () => new File(["la"], "song.mp3", { type: "audio/mpeg" });
const report = () => new File(["text"], "report.txt", { type: "text/plain" });

describe("files that are pasted", () => {
  test("split the paragraph once, keep their order, and undo as one step", async () => {
    const note = await openMediaEditor(["be‸fore"]);
    paste(note, carry([pictureFile("a.svg"), song(), report()]));
    await note.finishUploads(3);
    expect(sources(note)).toEqual(["be", "<a.svg>", "<song.mp3>", "<report.txt>", "fore"]);
    expect(note.editor.getSelectionDetail().startBlock).toBe(note.block(4));
    note.editor.undo();
    expect(sources(note)).toEqual(["before"]);
    note.editor.redo();
    expect(sources(note)).toEqual(["be", "<a.svg>", "<song.mp3>", "<report.txt>", "fore"]);
  });

  test.each([
    {
      name: "win over markup that is only their picture",
      html: '<img src="https://a.test/b.png">',
      lines: ["<a.svg>", ""],
    },
    { name: "lose against markup with text", html: "<p>cells</p>", lines: ["cells"] },
  ])("$name", async ({ html, lines }) => {
    const note = await openMediaEditor(["‸"]);
    paste(note, carry([pictureFile("a.svg")], html));
    if (lines.length > 1) await note.finishUploads();
    await expect.poll(() => sources(note)).toEqual(lines);
  });

  test("keep the line in view in which their writer goes on", async () => {
    const note = await openMediaEditor([...Array.from({ length: 60 }, () => "line"), "‸"]);
    note.block(60).scrollIntoView({ block: "end" });
    paste(note, carry([pictureFile("a-300x300.svg")]));
    await expect.poll(() => note.block(60).offsetHeight).toBeGreaterThan(300);
    const { startBlock } = note.editor.getSelectionDetail();
    await expect.poll(() => startBlock?.getBoundingClientRect().bottom).toBeLessThanOrEqual(innerHeight);
  });

  test("leave those in place who scroll away meanwhile", async () => {
    const note = await openMediaEditor([...Array.from({ length: 60 }, () => "line"), "‸"]);
    note.block(60).scrollIntoView({ block: "end" });
    paste(note, carry([pictureFile("a-300x300.svg")]));
    note.block(0).dispatchEvent(new WheelEvent("wheel", { bubbles: true }));
    note.block(0).scrollIntoView();
    await expect.poll(() => note.block(60).offsetHeight).toBeGreaterThan(300);
    await note.settle();
    expect(note.block(0).getBoundingClientRect().top).toBeGreaterThanOrEqual(0);
  });

  test("replace the selection, but for those that are refused", async () => {
    const note = await openMediaEditor(["a«b»c"], { maxSize: { image: 1000 }, callbacks: { onError: () => {} } });
    paste(note, carry([new File(["x".repeat(1001)], "large.svg", { type: "image/svg+xml" })]));
    expect(sources(note)).toEqual(["abc"]);
    paste(note, carry([new File([], "empty.svg", { type: "image/svg+xml" }), pictureFile("a.svg")]));
    await note.finishUploads();
    expect(sources(note)).toEqual(["a", "<a.svg>", "c"]);
  });

  test("go below the title, whose text stays whole", async () => {
    const note = await openMediaEditor(["# Ti‸tle", "text"], { titleInEditor: true });
    paste(note, carry([pictureFile("a.svg")]));
    await note.finishUploads();
    expect(sources(note)).toEqual(["Title", "<a.svg>", "text"]);
  });

  test("widen the column of a table's cell in the same step, and leave it narrow when the table moves", async () => {
    const note = await openMediaEditor(["‸", "below"]);
    note.editor.insertTable(0, 2, 1);
    paste(note, carry([song(), report()]));
    await note.finishUploads(2);
    const widths = (index: number) => note.stored(index).colsWidth as number[] | undefined;
    expect(note.block(0).querySelector(".embed-office-card")?.clientWidth).toBe(280);
    expect(note.block(0).querySelector("audio")?.clientWidth).toBe(300);
    note.editor.undo();
    expect(widths(0)).toBeUndefined();
    note.editor.redo();
    expect(widths(0)).toEqual([expect.any(Number), 100]);

    note.editor.updateBlockData(note.block(0), { ...note.editor.getBlockData(note.block(0)), colsWidth: [150, 100] });
    moveBlocksAfter(note.editor, note.block(0), note.block(1));
    expect(widths(1)).toEqual([150, 100]);
  });
});

describe("files that are dropped", () => {
  const drop = (target: Element, { x: clientX, y: clientY }: Point, files: File[]) => {
    const init = { dataTransfer: carry(files), clientX, clientY, bubbles: true, cancelable: true };
    target.dispatchEvent(new DragEvent("drop", init));
  };

  test("on text land at the pointer, and a refused one changes nothing", async () => {
    const onError = vi.fn();
    const note = await openMediaEditor(["‸one", "two words"], { disableDropOfficeFile: true, callbacks: { onError } });
    drop(note.block(1), pointAt(note.block(1), 3), [report()]);
    expect(onError.mock.calls[0]?.[1]).toMatchObject({ code: "DropOfficeFileNotAllowed" });
    drop(note.block(1), pointAt(note.block(1), 3), [pictureFile("a.svg"), pictureFile("b.svg")]);
    await note.finishUploads(2);
    expect(sources(note)).toEqual(["one", "two", "<a.svg>", "<b.svg>", " words"]);
  });

  const findBottom = (index: number) => (note: TestEditor) => note.block(index).getBoundingClientRect().bottom;

  test.each([
    {
      place: "below the text",
      content: ["on‸e", "two"],
      findY: findBottom(-1),
      lines: ["one", "two", "<a>", "<b>", ""],
    },
    { place: "below an empty line", content: ["on‸e", ""], findY: findBottom(-1), lines: ["one", "<a>", "<b>", ""] },
    { place: "in a gap", content: ["one", "tw‸o"], findY: findBottom(0), lines: ["one", "<b>", "<a>", "two"] },
    { place: "above the text", content: ["on‸e"], findY: () => 0, lines: ["<b>", "<a>", "one"] },
  ])("one by one $place stay there", async ({ content, findY, lines }) => {
    const note = await openMediaEditor(content);
    for (const name of ["a", "b"]) {
      drop(note.editor.rootContainer(), { x: 0, y: findY(note) }, [pictureFile(name)]);
      await note.finishUploads();
    }
    expect(sources(note)).toEqual(lines);
  });
});

describe("an upload", () => {
  test("gives its file's card a toolbar, also where the pointer has waited on it", async () => {
    const note = await openMediaEditor(["‸"]);
    paste(note, carry([report()]));
    await movePointer(await findShown(".embed-office-card"));
    await note.finishUploads();
    await findShown(".embed-office-card button");
    await movePointer(await findShown(".embed-office-card"));
    await findShown(".toolbar-button[aria-label=Card]");
  });

  test("shows its progress, gives others a placeholder of its size, and stores title and link", async () => {
    const note = await openMediaEditor(["‸"]);
    const block = note.editor.insertImage(null, pictureFile("a-300x150.svg"), 0, {}, "Dawn", "https://a.test/");
    const upload = await note.nextUpload();
    upload.report(42.7);
    expect(block?.querySelector("[role=progressbar]")?.ariaValueNow).toBe("42");
    await expect
      .poll(() => embedDataOf(note, 0))
      .toMatchObject({ src: "progress", [imageKey("progress", "width")]: 300 });

    upload.finish();
    await note.editor.waitForUploads();
    const key = (field: string) => imageKey("a-300x150.svg", field);
    expect(embedDataOf(note, 0)).toMatchObject({ [key("title")]: "Dawn", [key("link")]: "https://a.test/" });
    await expect.poll(() => block?.querySelector(".upload-loading")).toBeNull();
  });

  test("of a photo has its place before the photo is read, also of one that was taken upright", async () => {
    const canvas = new OffscreenCanvas(60, 40);
    canvas.getContext("2d");
    const jpeg = new Uint8Array(await (await canvas.convertToBlob({ type: "image/jpeg" })).arrayBuffer());
    const turned = "ffe1002245786966" + "00004d4d002a00000008" + "0001" + "011200030000000100060000" + "00000000";
    const photo = [jpeg.slice(0, 2), Uint8Array.from(turned.match(/../g) ?? [], (pair) => parseInt(pair, 16))];
    const file = new File([...photo, jpeg.slice(2)], "a.jpg", { type: "image/jpeg" });
    const note = await openMediaEditor(["‸"], { disableLazyLoading: false });
    note.editor.insertImage(null, file, 0);
    const upload = await note.nextUpload();
    const size = { [imageKey("progress", "width")]: 40, [imageKey("progress", "height")]: 60 };
    expect(embedDataOf(note, 0)).toMatchObject(size);
    const preview = note.block(0).querySelector("img");
    await expect.poll(() => [preview?.naturalWidth, preview?.naturalHeight]).toEqual([40, 60]);
    upload.finish();
    await note.editor.waitForUploads();
  });

  test("into a Markdown note shows nothing that a crash could still take", async () => {
    const note = await openMediaEditor(["‸"], { markdownOnly: true });
    paste(note, carry([pictureFile("a.svg"), pictureFile("b.svg")]));
    const [first, second] = [await note.nextUpload(), await note.nextUpload()];
    first.finish();
    // The host stores the text that names the first picture only behind the second.
    await new Promise((resolve) => setTimeout(resolve, 100));
    expect(note.editor.rootContainer().querySelector("img[src]")).toBeNull();
    second.finish();
    await note.editor.waitForUploads();
    expect(sources(note)).toEqual(["<a.svg>", "<b.svg>", ""]);
  });

  test("hands a local note over to its host as soon as it names the file", async () => {
    const onChange = vi.fn();
    const note = await openMediaEditor(["‸"], { callbacks: { onChange } });
    note.editor.insertAudio(null, song(), 0);
    await note.finishUploads();
    expect(onChange).toHaveBeenCalled();
  });

  test("ends a selection when its picture is clicked", async () => {
    const note = await openMediaEditor(["one", "two‸"]);
    note.editor.insertImage(null, pictureFile("a-300x150.svg"), 0);
    await expect.poll(() => note.block(0).querySelector("[role=progressbar]")).toBeTruthy();
    await note.press("Control+a");
    await clickOn(note.block(0));
    await note.type("x");
    expect(sources(note).slice(-2)).toEqual(["one", "two"]);
    await note.finishUploads();
  });

  test("leaves what was typed meanwhile alone, and redo as it was", async () => {
    const note = await openMediaEditor(["‸"]);
    note.editor.insertImage(null, pictureFile("a.svg"), 0);
    await expect.poll(() => sources(note)).toEqual(["<progress>", ""]);
    await note.select(1, 0);
    await note.type("kept 1");
    note.editor.undo();
    await note.finishUploads();
    note.editor.redo();
    expect(sources(note)).toEqual(["<a.svg>", "kept 1"]);
    while (note.editor.undoState.canUndo()) note.editor.undo();
    expect(sources(note)).toEqual([""]);
    note.editor.redo();
    expect(sources(note)).toEqual(["<a.svg>", ""]);
  });

  test("that ends while its insertion is undone comes back whole", async () => {
    const note = await openMediaEditor(["‸"]);
    note.editor.insertAudio(null, song(), 0);
    note.editor.undo();
    await note.finishUploads();
    note.editor.redo();
    expect(sources(note)).toEqual(["<song.mp3>", ""]);
  });

  test("finds its block after undo and redo, and leaves a deleted one alone", async () => {
    const note = await openMediaEditor(["‸"]);
    note.editor.insertAudio(null, song(), 0);
    note.editor.undo();
    note.editor.redo();
    const second = note.editor.insertOffice(null, report(), 0);
    if (second) note.editor.deleteBlock(second, { localAction: true });
    await note.finishUploads(2);
    expect(sources(note)).toEqual(["<song.mp3>", ""]);
    expect(note.editor.undoState.hasGroup()).toBe(false);
  });

  test("ends once for a block that was moved meanwhile, and for its copy", async () => {
    const note = await openMediaEditor(["‸"]);
    note.editor.insertAudio(null, song(), 0);
    moveBlocksAfter(note.editor, note.block(0), note.block(1));
    note.editor.cloneBlock(note.block(1), { type: "below" });
    await note.finishUploads();
    expect(sources(note)).toEqual(["", "<song.mp3>", "<song.mp3>", ""]);
    note.editor.undo();
    note.editor.undo();
    expect(sources(note)).toEqual(["<song.mp3>", ""]);
  });

  test.each(["before", "after"])("reaches a picture that is cut, and pasted %s it ends", async (moment) => {
    const note = await openMediaEditor(["‸"]);
    const block = note.editor.insertImage(null, pictureFile("a.svg"), 0);
    await expect.poll(() => sources(note)).toEqual(["<progress>", ""]);
    if (block) note.editor.selectBlock(block, 0, 1);
    const clip = copy("cut");
    expect(sources(note).join()).not.toContain("<");
    if (moment === "after") await note.finishUploads();

    const other = await openMediaEditor(["‸"]);
    await pasteClip(other, clip);
    if (moment === "before") await note.finishUploads();
    await other.finishUploads();
    expect(sources(other)).toContain("<a.svg>");
    other.editor.undo();
    expect(sources(other)).toEqual([""]);
  });

  test("that ends while the note is only read is finished when it is edited again", async () => {
    const note = await openMediaEditor(["‸"]);
    note.editor.insertAudio(null, song(), 0);
    const upload = await note.nextUpload();
    note.editor.setReadOnly(true);
    upload.finish();
    await note.editor.waitForUploads();
    note.editor.setReadOnly(false);
    await note.finishUploads();
    expect(sources(note)).toEqual(["<song.mp3>", ""]);
  });

  test.each([
    { type: "image", file: pictureFile("a.svg"), left: ["<error>", ""], shown: ".upload-error .editor-image-error" },
    { type: "audio", file: song(), left: ["<error>", ""], shown: '.retry .image-error[data-retry-text="Retry"]' },
    { type: "office", file: report(), left: [""], shown: ".editor-block" },
  ])("of $type that fails says so", async ({ type, file, left, shown }) => {
    const onError = vi.fn();
    const note = await openMediaEditor(["‸"], { callbacks: { onError } });
    note.editor.insertMediaFile(null, file, 0, type);
    (await note.nextUpload()).fail();
    await note.editor.waitForUploads();
    expect(sources(note)).toEqual(left);
    expect(note.editor.rootContainer().querySelector(shown)).not.toBeNull();
    expect(note.editor.rootContainer().querySelector(".upload-loading")).toBeNull();
    expect(onError).toHaveBeenCalledOnce();
  });

  test.each([
    { type: "audio", selector: ".editor-embed", file: song(), shown: "audio" },
    { type: "image", selector: ".editor-image-upload-error-retry", file: pictureFile("a.svg"), shown: "img" },
  ])("of $type that failed is replaced by the file that a click asks for, also later", async (kind) => {
    const { type, selector, file, shown } = kind;
    const first = await openMediaEditor(["‸"]);
    first.editor.insertMediaFile(null, file, 0, type);
    (await first.nextUpload()).fail();
    await first.editor.waitForUploads();
    const note = await openMediaEditor(first.editor.data().blocks);
    const picker = vi.spyOn(HTMLInputElement.prototype, "click").mockImplementation(function (this: HTMLInputElement) {
      this.files = carry([file]).files;
      this.dispatchEvent(new Event("change"));
    });
    note.block(0).querySelector<HTMLElement>(selector)?.click();
    await note.finishUploads();
    picker.mockRestore();
    expect(sources(note)).toEqual([`<${file.name}>`, ""]);
    expect(note.block(0).querySelector(shown)).not.toBeNull();
  });

  test("of an empty file is refused before it shows, and said to be that", async () => {
    const onError = vi.fn();
    const note = await openMediaEditor(["‸"], { callbacks: { onError } });
    paste(note, carry([new File([], "empty.png", { type: "image/png" })]));
    expect(sources(note)).toEqual([""]);
    await expect
      .poll(() => onError.mock.calls.map(([, error]) => (error as { code: string }).code))
      .toEqual(["EmptyFile"]);
  });
});

test("a source that is no address is refused", async () => {
  const { editor } = await openMediaEditor(["‸"]);
  expect(() => editor.insertImage(null, "javascript:alert(1)", 0)).toThrow("Invalid Param");
});

describe("typing", () => {
  test("a Markdown picture fetches it and makes it a resource", async () => {
    const onDownloadImage = vi.fn(() => pictureFile("fetched.svg"));
    const note = await openMediaEditor(["see ‸"], { callbacks: { onDownloadImage } });
    await note.type('![a](http://localhost:1/a.png "Title") ');
    expect(sources(note)).toEqual(["see ", "<http://localhost:1/a.png>", ""]);
    (await note.nextUpload()).finish();
    await expect.poll(() => sources(note)).toEqual(["see ", "<fetched.svg>", ""]);
    await expect.poll(() => note.block(1).querySelector(".editor-image-error, .editor-tooltip")).toBeNull();
  });

  test("no note waits long for the picture of a site that never answers", async () => {
    const onDownloadImage = () => new Promise<File>(() => {});
    const source = "http://localhost:1/a.png";
    const { editor } = await openMediaEditor([pictureBlock([source])], { callbacks: { onDownloadImage } });
    vi.useFakeTimers({ toFake: ["setTimeout"] });
    onTestFinished(() => void vi.useRealTimers());
    void uploadRemoteImage(editor, source);
    expect(editor.isUploading()).toBe(true);
    await vi.advanceTimersByTimeAsync(10_000);
    expect(editor.isUploading()).toBe(false);
  });

  test("an empty one asks for an address", async () => {
    const note = await openMediaEditor(["‸"], { insertEmptyImageOnQuickInput: true });
    await note.type("![] ");
    (await findShown("button", "Remote image")).click();
    await note.type("ftp://a\n");
    expect(sources(note)).toEqual(["<empty>", ""]);
    await note.press("Control+a");
    await note.type("http://localhost:1/a|b\n");
    expect(sources(note)).toEqual(["<http://localhost:1/a%7Cb>", ""]);
  });
});
