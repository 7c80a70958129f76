import { expect, test, vi } from "vitest";
import { embedOf, storedData } from "../../../../testing/drawnEmbeds.ts";
import { openEditor } from "../../../../testing/openEditor.ts";
import { dragPointer, expectNoPopup, findShown, movePointer } from "../../../../testing/pointer.ts";
import { RequestError } from "../../../ot/service/request.ts";

async function typeAddress(typed: string, type?: string, answer?: () => Promise<{ url: string; type?: string }>) {
  const e = await openEditor(["above‸"]);
  if (answer) vi.spyOn(e.editor, "recognizeWebPageLink").mockImplementation(answer);
  e.editor.executeBlockCommand("webpage", null, { type });
  await findShown(".dialog-container.webpage");
  await e.type(`${typed}\n`);
  return e;
}

const refuse = () => Promise.reject(new RequestError(415, {}));

test.each([
  { typed: "localhost:1/a", embedType: "webpage", src: "//localhost:1/a" },
  { typed: "http://localhost:1", answer: refuse, embedType: "webpage", src: "http://localhost:1" },
  {
    typed: "x",
    answer: async () => ({ url: "//localhost:1/a.mp4", type: "video" }),
    embedType: "video",
    src: "https://localhost:1/a.mp4",
  },
])("the dialog inserts $src as $embedType", async ({ typed, answer, embedType, src }) => {
  const e = await typeAddress(typed, undefined, answer);
  await expectNoPopup();
  expect(e.stored(1)).toMatchObject({ embedType, embedData: { src } });
});

test("a page goes below a block that somebody else has locked", async () => {
  const lock = { userId: "bob", displayName: "Bob", locked: 1 };
  const e = await openEditor(["abo‸ve", { id: "locked", type: "text", text: [{ insert: "x" }], lock }, "below"]);
  e.editor.executeBlockCommand("webpage", e.block(1));
  await findShown(".dialog-container.webpage");
  await e.type("localhost:1/a\n");
  await expectNoPopup();
  expect(e.stored(2)).toMatchObject({ embedType: "webpage" });
});

test("a picture that the dialog inserts is fetched, to be stored with the note", async () => {
  const source = "http://localhost:1/a.png";
  const e = await openEditor(["above‸"]);
  const onDownloadImage = (e.editor.callbacks.onDownloadImage = vi.fn(() => null));
  vi.spyOn(e.editor, "recognizeWebPageLink").mockResolvedValue({ url: source, type: "image" });
  await e.editor.insertWebpage(null, source, 1);
  expect(onDownloadImage).toHaveBeenCalledWith(e.editor, source, expect.anything());
});

test.each([
  { typed: "", message: "Please enter the webpage address" },
  { typed: "file:///etc", message: "Unsupported url" },
  { typed: "a b", message: "Unsupported url" },
  { typed: "a.b", type: "figma", message: "Unsupported url" },
])("the dialog stays open for '$typed'", async ({ typed, type, message }) => {
  const e = await typeAddress(typed, type, type ? refuse : undefined);
  await findShown(".dialog-input-error", message);
  expect(e.texts()).toEqual(["above"]);
});

test.each(["javascript:alert(1)", "data:text/html,x", "/index.html", `//${location.host}/`])(
  "%s gets neither a frame nor a link",
  async (src) => {
    const e = await openEditor([embedOf("webpage", { src })]);
    expect(e.block(0).querySelector("iframe, [href]")).toBeNull();
    expect(e.block(0).textContent).toBe(src);
  },
);

test("a page that its frame doesn't show opens from the toolbar, also for a reader without a caret", async () => {
  const open = vi.spyOn(window, "open").mockReturnValue(null);
  const e = await openEditor([embedOf("webpage", { src: "//localhost:1/a" })], { readonly: true });
  document.getSelection()?.removeAllRanges();
  await expect.poll(() => e.block(0).classList.contains("editor-webpage-loaded")).toBe(true);
  const { left, top } = e.block(0).getBoundingClientRect();
  await movePointer({ x: left + 100, y: top + 50 });
  (await findShown(".editor-text-toolbar [data-id=open], [aria-label=Open]")).click();
  expect(open).toHaveBeenCalledWith("http://localhost:1/a", "_blank", "noopener");
});

test("a loaded page is resized in one step, and keeps its custom type", async () => {
  const e = await openEditor(["‸"]);
  const block = await e.editor.insertWebpage(e.editor.rootContainer(), "http://localhost:1/", 0, "map");
  await expect.poll(() => block.classList.contains("editor-webpage-loaded")).toBe(true);
  const frame = block.querySelector("iframe");
  expect(frame?.getAttribute("src")).toMatch(/^\/\//);
  expect(frame?.sandbox.contains("allow-top-navigation")).toBe(false);

  const { left, top } = block.getBoundingClientRect();
  await movePointer({ x: left + 100, y: top + 1 });
  const { x, y, width, height } = (await findShown(".resize-slider-bottom")).getBoundingClientRect();
  const grip = { x: x + width / 2, y: y + height / 2 };
  await dragPointer(grip, { ...grip, y: grip.y - 50 }, { ...grip, y: grip.y - 100 });
  expect(e.stored(0).embedData).toMatchObject({ height: 300, customType: "map" });
  expect(block.querySelector(".editor-webpage-custom-map > iframe")).toBe(frame);
  e.editor.undo();
  expect(storedData(e).height).toBeUndefined();
});
