import { describe, expect, onTestFinished, test, vi } from "vitest";
import { assert, type DocData } from "../../../commons/index.ts";
import { sendToBrowser } from "../../testing/input.ts";
import { parseLines } from "../../testing/notation.ts";
import { createHost, openEditor, TEST_AUTH, TestEditor } from "../../testing/openEditor.ts";
import { createEveryTypeDoc, createWritingDoc } from "../../testing/sampleDocs.ts";
import { saveData } from "../blocks/container/pageEdits.ts";
import { editorResizeObserver } from "../core/EditorResizeObserver.ts";
import { createEditor, createEditorPromise } from "./createEditor.ts";
import type { Editor } from "./Editor.ts";
import { editors, getEditor, getRootEditor } from "./registry.ts";

describe("a note with every type of block, known, unknown and damaged,", () => {
  test("is read back from the page to the letter", async () => {
    const doc = createEveryTypeDoc();
    const { editor } = await openEditor(doc);
    expect(saveData(editor.rootContainer())).toEqual(doc.blocks);
    for (const id of ["_cell0001", "_cell0003", "_code0001"]) {
      expect(saveData(editor.getContainerById(id) as HTMLElement)).toEqual(doc[id]);
    }
    expect(editor.data()).toStrictEqual(doc);
    expect(editor.isDirty()).toBe(false);
  });

  test("is the same after every block was saved, and after all were deleted and brought back", async () => {
    const doc = createEveryTypeDoc();
    const e = await openEditor(doc, {}, { userId: "bob" });
    for (const block of e.editor.getAllBlocks({ deep: true })) e.editor.updateBlockData(block, {}, { partial: true });
    expect(e.editor.data()).toStrictEqual(doc);
    await e.select(0, 0);
    await e.press("Control+a", "Backspace");
    expect(e.editor.data().blocks).toHaveLength(1);
    await e.press("Control+z");
    expect(e.editor.data()).toStrictEqual(doc);
    e.expectInStep();
  });
});

describe("loading", () => {
  test("an editor without data gets a title and a line, and is read-only until they are there", async () => {
    const seen: boolean[] = [];
    const callbacks = { onLoad: (editor: Editor) => seen.push(editor.isReadOnly()) };
    const editor = createEditor(
      createHost(),
      { local: true, titleInEditor: true, initTitle: "Log", callbacks },
      TEST_AUTH,
    );
    onTestFinished(editor.destroy);
    seen.push(editor.isReadOnly());
    await expect.poll(() => seen).toEqual([true, false]);
    expect(new TestEditor(editor).texts()).toEqual(["# Log", ""]);
  });

  test("a damaged text is repaired, and the host hears of it before the load ends", async () => {
    const heard: unknown[] = [];
    const text = [{ insert: "a" }, { retain: 2 }] as never;
    const e = await openEditor([{ id: "_damaged1", type: "text", text }], {
      callbacks: { onError: (_, error) => heard.push(error), onLoad: () => heard.push("loaded") },
    });
    expect(heard).toMatchObject([{ code: "DocumentRepaired" }, "loaded"]);
    expect(e.texts()).toEqual(["a"]);
  });

  test("a failure reaches onError and leaves the editor read-only", async () => {
    const host = createHost();
    const initLocalData = { blocks: "none" } as unknown as DocData;
    await expect(createEditorPromise(host, { initLocalData }, TEST_AUTH)).rejects.toMatchObject({ code: "Assert" });
    expect(getEditor(host).isReadOnly()).toBe(true);
    getEditor(host).destroy();
  });

  test.each([
    { options: { local: true }, auth: { ...TEST_AUTH, displayName: "" } },
    { options: { local: true, colors: ["red"] }, auth: TEST_AUTH },
  ])("wrong arguments throw and register nothing", ({ options, auth }) => {
    const host = createHost();
    expect(() => createEditor(host, options, auth)).toThrow(expect.objectContaining({ code: "Assert" }));
    expect(() => getEditor(host)).toThrow("can not get parent editor");
  });

  test("destroying ends a load silently", async () => {
    const hook = vi.fn();
    const host = createHost();
    createEditor(
      host,
      { initLocalData: createWritingDoc(), callbacks: { onLoad: hook, onError: hook } },
      TEST_AUTH,
    ).destroy();
    await openEditor(["a later editor has loaded"]);
    expect(hook).not.toHaveBeenCalled();
    expect(host.textContent).toBe("");
  });

  test("of two reloads in a row the second wins, keeps the caret and forgets the history", async () => {
    const e = await openEditor(["one", "t‸wo"]);
    const blocks = structuredClone(e.editor.data().blocks);
    await e.type("x");
    await e.editor.loadLocalBlocks(blocks.toReversed());
    expect(e.lines()).toEqual(["tw‸o", "one"]);
    expect(e.editor.undo()).toBe(false);
    await Promise.all([e.editor.reload(), e.editor.reload()]);
    expect(e.texts()).toEqual(["two", "one"]);
  });

  test.each([
    { now: ["# Title", "new", "one", "two"], caret: ["# Title", "new", "one", "t‸wo"] },
    { now: ["# Title", "one", "two and more"], caret: ["# Title", "one", "t‸wo and more"] },
    { now: ["# Title", "one", "not two"], caret: ["# Title", "one", "not t‸wo"] },
    { now: ["# Title", "one"], caret: ["# Title", "o‸ne"] },
    { now: ["# Other title", "other"], caret: ["# Other title", "o‸ther"] },
  ])(
    "a text from elsewhere leaves the caret beside the same words, never in the title: $now",
    async ({ now, caret }) => {
      const e = await openEditor(["# Title", "one", "t‸wo"]);
      await e.editor.loadLocalBlocks(parseLines(now).map(({ block }) => block));
      expect(e.lines()).toEqual(caret);
    },
  );
});

test("the read-only switch stops keys and commands, and cannot make a reader a writer", async () => {
  const e = await openEditor(["a‸"]);
  e.editor.setReadOnly(true);
  await e.press("b", "Enter", "Backspace");
  expect(() => e.editor.executeTextCommand("style-bold")).toThrow("Access Denied");
  expect(() => e.editor.insertBlock(null, -1, "text", null)).toThrow("Access Denied");
  e.editor.setReadOnly(false);
  await e.select(0, -1);
  await e.type("c");
  expect(e.lines()).toEqual(["ac‸"]);

  const { editor } = await openEditor(["a"], {}, { permission: "r" });
  editor.setReadOnly(false);
  expect([editor.rootContainer().isContentEditable, editor.rootElement.matches(".readonly")]).toEqual([false, true]);
});

test("the host hears of every change at once and of the last one before the end, even if its hook fails", async () => {
  const onStatusChanged = vi.fn(() => assert(false, "a faulty host"));
  const saved: unknown[] = [];
  const onChange = (editor: Editor) => saved.push(editor.data().blocks[0]?.text);
  const onTitleChanged = vi.fn();
  const e = await openEditor(["# ‸", ""], {
    titleInEditor: true,
    callbacks: { onStatusChanged, onChange, onTitleChanged },
  });
  await e.type("ab");
  e.editor.destroy();
  expect(onStatusChanged).toHaveBeenCalledTimes(2);
  expect(onTitleChanged).toHaveBeenLastCalledWith(e.editor, TEST_AUTH.docId, "ab");
  expect(saved.at(-1)).toEqual([{ insert: "ab" }]);
});

test("a child editor is found from inside, and leads to its parent", async () => {
  const { editor } = await openEditor(["note"]);
  const child = editor.createChildLocalEditor(createHost(), createWritingDoc());
  onTestFinished(child.destroy);
  await expect.poll(() => child.loaded).toBe(true);
  const inside = new TestEditor(child).block(0);
  expect(getEditor(inside)).toBe(child);
  expect(getRootEditor(inside)).toBe(editor);
  expect(() => child.executeTextCommand("comment")).toThrow("Not Supported");
});

test("a placeholder is shown as text, whatever it holds", async () => {
  const e = await openEditor([""], { placeholder: 'Say "hi" \\ "; } body { display: none }' });
  const shown = [e.block(0), ...e.block(0).children].flatMap((element) =>
    ["::before", "::after"].map((pseudo) => getComputedStyle(element, pseudo).content),
  );
  expect(shown).toContain(String.raw`"Say \"hi\" \\ \"; } body { display: none }"`);
});

test("the anchor of a popup is reported when its block goes", async () => {
  const e = await openEditor(["a", "b"]);
  const anchor = e.block(0).firstElementChild;
  anchor?.setAttribute("data-observe-remove", "popup");
  const removed = vi.fn();
  e.editor.addEventListener("elementRemove", removed);
  e.editor.deleteBlock(e.block(0), {});
  await expect.poll(() => removed.mock.calls).toEqual([[anchor]]);
});

test("size changes are reported for a visible editor only", async () => {
  const [hidden, visible] = [await openEditor(["a"]), await openEditor(["b"])];
  const reported: unknown[] = [];
  for (const { editor } of [hidden, visible])
    editorResizeObserver.observe(editor, editor.rootElement, () => reported.push(editor.id));
  hidden.editor.editorElement.style.cssText = "width: 300px";
  hidden.editor.rootContainer().style.display = "none";
  await expect.poll(() => reported).toEqual([visible.editor.id]);
});

test("a hundred editors leave no editor, listener or timer behind", async () => {
  const host = createHost();
  const useAndDestroy = async () => {
    const editor = await createEditorPromise(host, { initLocalData: createWritingDoc() }, TEST_AUTH);
    editor.focus();
    editor.setTitle("x");
    editor.insertBlockText(new TestEditor(editor).block(0), 0, "x");
    editor.saveCommandTarget(new TestEditor(editor).block(1), { hide() {} });
    document.dispatchEvent(new Event("selectionchange"));
    editor.destroy();
    return new WeakRef(editor);
  };
  // The editor that draws a snapshot ends a moment after the note that holds it.
  await expect.poll(() => editors.size).toBe(0);
  // The first editor of a page adds what all share.
  await useAndDestroy();

  const spies = {
    add: vi.spyOn(EventTarget.prototype, "addEventListener"),
    remove: vi.spyOn(EventTarget.prototype, "removeEventListener"),
    setTimeout: vi.spyOn(window, "setTimeout"),
    clearTimeout: vi.spyOn(window, "clearTimeout"),
  };
  const refs: WeakRef<Editor>[] = [];
  for (let round = 0; round < 100; round++) refs.push(await useAndDestroy());

  const onPage = ({ mock }: typeof spies.add | typeof spies.remove) =>
    new Set(
      mock.calls
        .filter((_, at) => mock.contexts[at] === document || mock.contexts[at] instanceof MediaQueryList)
        .map(([, listener]) => listener),
    );
  const counts = { added: onPage(spies.add).size, removed: onPage(spies.remove).size };
  const cleared = new Set(spies.clearTimeout.mock.calls.flat());
  const timersLeft = spies.setTimeout.mock.results.filter(({ value }) => !cleared.has(value as number)).length;
  for (const spy of Object.values(spies)) spy.mockRestore();
  expect(counts.added).toBeGreaterThan(100);
  expect([counts.removed, timersLeft, editors.size]).toEqual([counts.added, 0, 0]);

  host.replaceChildren();
  await expect
    .poll(async () => {
      await sendToBrowser("HeapProfiler.collectGarbage");
      return refs.filter((ref) => ref.deref()).length;
    })
    .toBe(0);
});

test("an editor stays writable on a page that cannot go full screen", async () => {
  const { editor } = await openEditor(["a"]);
  const enabled = vi.spyOn(document, "fullscreenEnabled", "get").mockReturnValue(false);
  onTestFinished(() => enabled.mockRestore());
  Object.assign(editor.rootElement, { webkitRequestFullscreen: undefined });
  await editor.fullscreen();
  expect(editor.isReadOnly()).toBe(false);
});
