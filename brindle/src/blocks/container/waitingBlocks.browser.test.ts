import { describe, expect, test, vi } from "vitest";
import { openEditor } from "../../../testing/openEditor.ts";
import { createLongDoc } from "../../../testing/sampleDocs.ts";
import { getAllCommentTarget } from "../../comment/anchors.ts";
import type { Editor } from "../../editor/Editor.ts";

const COUNT = 1500;

function countWithoutBox(editor: Editor): number {
  return [...editor.rootContainer().children].filter((block) => !block.checkVisibility()).length;
}

/** Keeps the frames from coming that would end the wait. */
async function openWaiting(lastBlock = {}) {
  const frames = vi.spyOn(window, "requestAnimationFrame").mockReturnValue(0);
  const doc = createLongDoc(COUNT);
  Object.assign(doc.blocks.at(-1) ?? {}, lastBlock);
  const e = await openEditor(doc);
  frames.mockRestore();
  return { e, lastId: doc.blocks.at(-1)?.id ?? "" };
}

describe("a long note that opens", () => {
  test("lays itself out, and then reports its contents", async () => {
    const onUpdateToc = vi.fn((editor: Editor) => countWithoutBox(editor));
    await openEditor(createLongDoc(COUNT), { callbacks: { onUpdateToc } });
    await expect.poll(() => onUpdateToc.mock.results[0]?.value).toBe(0);
  });

  test("gives a far block its place as soon as it is asked for", async () => {
    const { e, lastId } = await openWaiting();
    expect(countWithoutBox(e.editor)).toBeGreaterThan(0);
    expect(e.editor.getBlockById(lastId)?.offsetHeight).toBeGreaterThan(0);
  });

  test("keeps room for a far block that has a drawing", async () => {
    const { lastId } = await openWaiting({ markerData: "<svg/>", markerWidth: 500, markerExpired: false });
    await expect.poll(() => Number.parseFloat(document.getElementById(lastId)?.style.height ?? "")).toBeGreaterThan(0);
  });

  test("gives a far comment a place to scroll to", async () => {
    const { e } = await openWaiting({ comments: ["far"] });
    expect(getAllCommentTarget(e.editor, "far")[0]?.offsetHeight).toBeGreaterThan(0);
  });

  test("is selected whole by the first key", async () => {
    const { e, lastId } = await openWaiting();
    expect(countWithoutBox(e.editor)).toBeGreaterThan(0);
    e.editor.rootContainer().focus();
    await e.press("Control+a");
    expect(e.editor.getSelectionDetail().endBlock?.id).toBe(lastId);
  });
});
