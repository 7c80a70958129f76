import { expect, test, vi } from "vitest";
import { bytesToBase64 } from "../../../../../base/index.ts";
import { drawnEmbed, embedOf, keepUploads, serveAnything } from "../../../../testing/drawnEmbeds.ts";
import { createHost, openEditor, type TestEditor } from "../../../../testing/openEditor.ts";
import { findShown } from "../../../../testing/pointer.ts";
import { notify } from "../../../blocks/blockHooks.ts";
import { findQuickInsertEntries } from "../../../blocks/box/quick-insert/quickInsertEntries.ts";
import { renderDiagramXml } from "./renderDiagramXml.ts";

const PICTURE = '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="20"><text>图</text></svg>';

/** Speaks as the diagram editor does, and shows in its title what it was given to load. */
const EDITOR_PAGE = `<meta charset="utf-8"><script>
  const post = (window.post = (message) => parent.postMessage(JSON.stringify(message), "*"));
  const data = "data:image/svg+xml;base64,${bytesToBase64(new TextEncoder().encode(PICTURE))}";
  onmessage = (event) => {
    const message = JSON.parse(event.data);
    if (message.action === "configure") post({ event: "init" });
    if (message.action === "load") document.title = "loaded:" + message.xml;
    if (message.action === "export") post({ event: "export", data, message });
  };
  post({ event: "configure" });
</script>`;

const withEditorPage = () => ({ drawioIframe: serveAnything(EDITOR_PAGE, "text/html") });
const frame = () => document.querySelector<HTMLIFrameElement>(".editor-drawio-iframe");

async function answerEdit(loaded: string, event: string): Promise<void> {
  await expect.poll(() => frame()?.contentDocument?.title).toBe(`loaded:${loaded}`);
  (frame()?.contentWindow as { post?: (message: object) => void } | null)?.post?.({ event });
  await expect.poll(frame).toBeNull();
}

test("a new diagram is saved as a picture, which the next edit opens", async () => {
  const { files, callbacks } = keepUploads();
  const e = await openEditor(["‸"], { callbacks, cdn: withEditorPage(), lang: "zh-TW" });
  const block = e.editor.insertDrawIO(e.editor.rootContainer(), 0, "");
  await expect.poll(() => frame()?.src).toMatch(/\?spin=1&proto=json&configure=1&lang=zh-tw$/);
  // Not from the frame, so not heard.
  window.postMessage(JSON.stringify({ event: "exit" }));
  await answerEdit("", "save");
  await expect.poll(() => e.stored(0).embedData).toEqual({ src: "0.svg" });
  expect((await drawnEmbed(e)).querySelector("img")?.naturalWidth).toBe(40);

  notify(block, "edit");
  await answerEdit(PICTURE, "exit");
  expect(files).toHaveLength(1);
});

test("a new diagram that is not saved leaves only what it was given, and without an editor for it no menu offers one", async () => {
  const offers = ({ editor }: TestEditor) => findQuickInsertEntries(editor, "uml").length;
  const e = await openEditor(["a‸", "b"], { cdn: withEditorPage() });
  e.editor.insertDrawIO(null, -2, "");
  expect(e.texts()).toEqual(["a", "<embed:drawio>", "b"]);
  await answerEdit("", "exit");
  expect([e.texts(), offers(e)]).toEqual([["a", "b"], 1]);
  expect(offers(await openEditor(["‸"]))).toBe(0);

  e.editor.insertDrawIO(null, -2, "given");
  await answerEdit("given", "exit");
  expect(e.texts()).toContain("<embed:drawio>");
});

test("a diagram that could not be uploaded is a draft until a later save succeeds", async () => {
  const { callbacks } = keepUploads();
  const onBeforeUploadResource = vi.fn().mockRejectedValueOnce(new Error("offline"));
  const options = { callbacks: { ...callbacks, onBeforeUploadResource }, cdn: withEditorPage() };
  const e = await openEditor([embedOf("drawio", { xml: "old" })], options);
  const hasDraft = () => e.block(0).classList.contains("has-draft");
  notify(e.block(0), "edit");
  await answerEdit("old", "save");
  await expect.poll(hasDraft).toBe(true);

  notify(e.block(0), "edit");
  await answerEdit(PICTURE, "save");
  await expect.poll(hasDraft).toBe(false);
  expect(e.stored(0).embedData).toEqual({ src: "0.svg" });
});

test.each([
  ["there is no diagram editor", () => ({}), "No diagram editor is set up"],
  ["its picture cannot be had", withEditorPage, "could not be loaded"],
])("a diagram is not opened when %s", async (_name, getCdn, message) => {
  const callbacks = { onDownloadImage: () => null };
  const e = await openEditor([embedOf("drawio", { src: "http://localhost:1/a.svg" })], { callbacks, cdn: getCdn() });
  notify(e.block(0), "edit");
  expect((await findShown(".dialog-confirm-text")).textContent).toContain(message);
  expect(frame()).toBeNull();
});

test("a host's frame that goes without a word ends the edit, and the next one can start", async () => {
  const frames: HTMLIFrameElement[] = [];
  const onCreateDrawIoFrame = () => {
    frames.unshift(document.createElement("iframe"));
    return createHost().appendChild(frames[0] ?? document.createElement("iframe"));
  };
  const cdn = { drawioIframe: serveAnything("never ready", "text/html") };
  const e = await openEditor([embedOf("drawio")], { cdn, callbacks: { onCreateDrawIoFrame } });
  const edit = () => {
    notify(e.block(0), "edit");
    return frames.length;
  };
  await expect.poll(edit).toBe(1);
  await expect.poll(() => frames[0]?.src).toBeTruthy();
  frames[0]?.remove();
  await expect.poll(edit).toBe(2);
});

test("markup from the note shows only as a picture", async () => {
  const e = await openEditor([embedOf("drawio", { xmlSvg: PICTURE }), embedOf("drawio", { xml: "<no" })]);
  expect([...(await drawnEmbed(e)).querySelectorAll("*")].map(({ localName }) => localName)).toEqual(["img"]);
  expect((await drawnEmbed(e, 1)).classList).toContain("editor-empty-drawio");
});

test("a compressed diagram file that unpacks to more than memory could hold is none", async () => {
  const blanks = new Blob(Array.from({ length: 30 }, () => " ".repeat(1_000_000)));
  const deflated = await new Response(blanks.stream().pipeThrough(new CompressionStream("deflate-raw"))).arrayBuffer();
  const packed = bytesToBase64(new Uint8Array(deflated));
  await expect(renderDiagramXml(`<mxfile><diagram>${packed}</diagram></mxfile>`)).rejects.toThrow("too large");
});

test("a compressed diagram file is drawn from its cells", async () => {
  const model = `<mxGraphModel><root><mxCell id="0"/><mxCell id="1" parent="0"/>
    <mxCell id="a" value="&lt;b&gt;One&lt;/b&gt;" style="html=1" vertex="1" parent="1"><mxGeometry width="100" height="40"/></mxCell>
    <mxCell id="b" value="二" style="ellipse" vertex="1" parent="1"><mxGeometry x="200" width="100" height="40"/></mxCell>
    <mxCell id="c" edge="1" source="a" target="b" parent="1"/></root></mxGraphModel>`;
  const deflated = new Blob([encodeURIComponent(model)]).stream().pipeThrough(new CompressionStream("deflate-raw"));
  const packed = bytesToBase64(new Uint8Array(await new Response(deflated).arrayBuffer()));
  const markup = await renderDiagramXml(`<mxfile><diagram>${packed}</diagram></mxfile>`);
  const svg = new DOMParser().parseFromString(markup, "image/svg+xml").documentElement;
  expect(svg.textContent).toBe("One二");
  expect(svg.querySelector("ellipse")?.getAttribute("cx")).toBe("250");
  expect(svg.querySelector("polyline")?.getAttribute("points")).toBe("100,20 200,20");
});
