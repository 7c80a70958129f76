import { strFromU8, unzipSync } from "fflate";
import { expect, onTestFinished, test } from "vitest";
import { createCodeDoc, tokens } from "../../testing/code.ts";
import { createHost, openEditor, TEST_AUTH } from "../../testing/openEditor.ts";
import { useTinyStretches } from "../../testing/useTinyStretches.ts";
import { createEditorPromise } from "./createEditor.ts";

test("the page holds the blocks and our styles, and cannot be edited", async () => {
  const { editor } = await openEditor(["a $& <b>", "second"]);
  const page = new DOMParser().parseFromString(editor.toHtml(), "text/html");
  const lines = [...page.querySelectorAll(".editor-main > .root-container .text-element")];
  expect(lines.map((line) => line.textContent)).toEqual(["a $& <b>", "second"]);
  expect(page.querySelector("style")?.textContent).toContain(".editor-main");
  expect(page.querySelector("[contenteditable=true]")).toBeNull();
});

test("outside the editor only a line that runs from right to left says so", async () => {
  const { editor } = await openEditor(["«ab", "אב ab", "ab»"]);
  for (const html of [editor.toHtml(), editor.selectionToHtml()]) {
    const page = new DOMParser().parseFromString(html, "text/html");
    expect(Array.from(page.querySelectorAll<HTMLElement>("[dir]"), ({ dir }) => dir)).toEqual(["rtl"]);
  }
});

test.each([
  [true, "body"],
  [false, "Title\nbody"],
])("with the title in the editor %s, the text without the title is %j", async (titleInEditor, text) => {
  const { editor } = await openEditor(["Title", "body"], { titleInEditor });
  expect(editor.toPlainText({ withoutTitle: true }).trimEnd()).toBe(text);
});

test("a picture has the wanted proportions, shows the text and leaves nothing on the page", async () => {
  const { editor } = await openEditor(["MMMMMMMM"]);
  const children = document.body.childElementCount;
  const bitmap = await createImageBitmap((await editor.toImage(800, 600)) ?? new Blob());
  expect([bitmap.width / devicePixelRatio, bitmap.height / bitmap.width]).toEqual([800, 0.75]);
  const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext("2d");
  context?.drawImage(bitmap, 0, 0);
  expect(new Set(context?.getImageData(0, 0, bitmap.width, 200).data).size).toBeGreaterThan(10);
  expect(document.body.childElementCount).toBe(children);
});

test("a picture keeps its width, however long the note is", async () => {
  const { editor } = await openEditor(["line"]);
  editor.rootContainer().style.paddingBottom = "20000px";
  const sizes = [await editor.toImage(100), await editor.toImage(100, 50)].map(async (blob) => {
    const { width, height } = await createImageBitmap(blob ?? new Blob());
    return [width, height > 20_000];
  });
  expect(await Promise.all(sizes)).toEqual([
    [100, true],
    [100, false],
  ]);
});

test("a long note is whole in its picture", async () => {
  useTinyStretches();
  const { editor } = await openEditor(["line"]);
  await editor.toImage();
  const blocks = Array.from({ length: 120 }, (_each, index) => ({
    id: `b${index}`,
    type: "text",
    text: [{ insert: "MMMM" }],
  }));
  const long = await createEditorPromise(createHost(), { initLocalData: { ...editor.data(), blocks } }, TEST_AUTH);
  onTestFinished(() => long.destroy());
  const far = long.getBlockByIndex(long.rootContainer(), 90);
  await expect.poll(() => far.checkVisibility({ contentVisibilityAuto: true })).toBe(false);
  const bitmap = await createImageBitmap((await long.toImage()) ?? new Blob());
  const painted = new OffscreenCanvas(bitmap.width, 40).getContext("2d");
  painted?.drawImage(bitmap, 0, (-bitmap.height * 3) / 4);
  expect(new Set(painted?.getImageData(0, 0, bitmap.width, 40).data).size).toBeGreaterThan(10);
});

test("the printout has the colours of a whole long code block, which the editor has only near the screen", async () => {
  const e = await openEditor(createCodeDoc(Array<string>(300).fill("let a"), "js"));
  await expect.poll(() => tokens(e, "keyword")).not.toEqual([]);
  const printing = e.editor.print();
  const frame = document.querySelector("iframe");
  let printed: number | undefined;
  const printFrame = () => (printed = frame?.contentDocument?.querySelectorAll(".style-keyword").length);
  document.addEventListener("load", () => Object.assign(frame?.contentWindow ?? {}, { print: printFrame }), {
    capture: true,
    once: true,
  });
  await printing;
  expect([printed, frame?.isConnected]).toEqual([300, false]);
  expect(tokens(e, "keyword").length).toBeLessThan(300);
});

test("the Word writer is loaded on first use, and takes a drawing as a PNG", async () => {
  const { editor } = await openEditor(["中文"]);
  const drawing = `data:image/svg+xml;base64,${btoa('<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 40 20"/>')}`;
  editor.insertEmbed(editor.rootContainer(), 1, "image", { src: drawing });
  expect(window).not.toHaveProperty("BrindleDocx");
  const parts = unzipSync(new Uint8Array(await (await editor.toDocx()).arrayBuffer()));
  expect(strFromU8(parts["word/document.xml"] ?? new Uint8Array())).toContain("中文");
  expect(Object.keys(parts).filter((name) => /^word\/media\/.*\.png$/.test(name))).toHaveLength(1);
});
