import { describe, expect, test, vi } from "vitest";
import { assert, type DocData, markdown2Doc } from "../../../commons/index.ts";
import { sendToBrowser } from "../../testing/input.ts";
import { openEditor, type TestEditor } from "../../testing/openEditor.ts";
import { getAllBlocksInComplexBlock } from "../blocks/container/navigation.ts";
import { getLastDragOverBlock } from "./dropTargets.ts";
import { ImageDragTool } from "./ImageDragTool.ts";

type Point = { x: number; y: number };

const TRACES = ".on-dragging, .drag-cursor-layer, .drag-snapshot-container, .block-position-marking-line";

async function mouse(type: "mouseMoved" | "mousePressed" | "mouseReleased", { x, y }: Point, held = true) {
  const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect(0, 0, innerWidth, 0);
  const scale = frame.width / innerWidth;
  const place = { x: frame.x + x * scale, y: frame.y + y * scale };
  await sendToBrowser("Input.dispatchMouseEvent", { type, ...place, button: held ? "left" : "none", clickCount: 1 });
}

/** `share` is the way down the element, from 0 to 1. */
function pointIn(element: Element | undefined, share = 0.8): Point {
  assert(element, "no such element");
  const { left, top, width, height } = element.getBoundingClientRect();
  return { x: left + Math.min(width / 2, 60), y: top + height * share };
}

async function grab(e: TestEditor, index: number): Promise<void> {
  const findHandle = () => e.block(index).querySelector(".more") ?? undefined;
  await expect
    .poll(async () => {
      await mouse("mouseMoved", pointIn(e.block(index), 0.3), false);
      return findHandle()?.checkVisibility();
    })
    .toBe(true);
  const handle = pointIn(findHandle(), 0.5);
  await mouse("mouseMoved", handle, false);
  await mouse("mousePressed", handle);
}

async function dropAt(e: TestEditor, point: Point): Promise<void> {
  await mouse("mouseMoved", point);
  await mouse("mouseReleased", point);
  await e.settle();
  expect(document.querySelector(TRACES)).toBeNull();
  expect(e.editor.isDragging()).toBe(false);
}

describe("a block dragged by its handle", () => {
  test.each<[string, string[], number, [number, number], string[], boolean?]>([
    ["goes below", ["a", "b", "c"], 0, [2, 0.8], ["b", "c", "‸a"]],
    ["goes above", ["a", "b", "**c**"], 2, [1, 0.2], ["a", "‸**c**", "b"]],
    ["takes its new number", ["4. a", "5. b", "6. c"], 0, [1, 0.8], ["4. b", "5. ‸a", "6. c"]],
    ["leaves a bullet list numbered from 1", ["- a", "x", "3. b"], 2, [0, 0.8], ["- a", "1. ‸b", "x"]],
    [
      "takes its children",
      ["x", "- a", "  - b", "    - c", "- d"],
      2,
      [0, 0.8],
      ["x", "- ‸b", "  - c", "- a", "- d"],
      true,
    ],
    ["becomes a child", ["- a", "- b", "  - c"], 2, [0, 0.8], ["- a", "  - ‸c", "- b"], true],
  ])("%s", async (_name, content, from, [to, share], expected, strictList = false) => {
    const e = await openEditor(content, { strictList });
    const { id } = e.block(from);
    await grab(e, from);
    await mouse("mouseMoved", pointIn(e.block(to), 0.5));
    await expect.poll(() => document.querySelector(".drag-snapshot-container")?.textContent).toBeTruthy();
    await dropAt(e, pointIn(e.block(to), share));
    expect(e.lines()).toEqual(expected);
    expect(e.editor.getBlockById(id)).toBeNull();
    e.editor.undo();
    expect(e.texts()).toEqual(content);
  });

  test("stays when it is dropped where it is, or is gone by then", async () => {
    const e = await openEditor(["a", "b", "c"]);
    await grab(e, 0);
    await dropAt(e, pointIn(e.block(1), 0.2));
    expect(e.editor.undoState.canUndo()).toBe(false);
    await grab(e, 0);
    await mouse("mouseMoved", pointIn(e.block(2)));
    e.editor.deleteBlock(e.block(0), {});
    await dropAt(e, pointIn(e.block(1)));
    expect(e.texts()).toEqual(["b", "c"]);
  });

  test("lands under the pointer when the block that was there has gone meanwhile", async () => {
    const e = await openEditor(["a", "b", "c", "d"]);
    await grab(e, 0);
    const point = pointIn(e.block(2));
    await mouse("mouseMoved", point);
    await mouse("mouseMoved", { ...point, x: point.x + 5 });
    e.editor.deleteBlock(e.block(2), {});
    await mouse("mouseReleased", point);
    await e.settle();
    expect(e.texts()).toEqual(["b", "d", "a"]);
  });

  test("takes a folded section along, unless a block of it is locked", async () => {
    const e = await openEditor(["# A", "## B", "hidden", "# C", "shown"]);
    for (const index of [1, 0]) e.editor.collapseHeadingBlock(e.block(index));
    await grab(e, 0);
    await dropAt(e, pointIn(e.block(4)));
    expect(e.lines()).toEqual(["# C", "shown", "# ‸A", "## B", "hidden"]);
    expect([2, 3].map((index) => e.stored(index).headingCollapsed)).toEqual([true, true]);

    const lock = { locked: 1, userId: "bob", displayName: "Bob" };
    e.editor.updateBlockData(e.block(4), { lock }, { partial: true, updateBlock: true });
    await grab(e, 2);
    await dropAt(e, pointIn(e.block(0)));
    expect(e.texts()).toEqual(["# C", "shown", "# A", "## B", "hidden"]);
  });

  test("goes into a cell, unless it has containers itself", async () => {
    const doc: DocData = markdown2Doc("p\n\n```\ncode\n```\n\n|a|b|\n|-|-|\n|c|d|\n\nend");
    const e = await openEditor(doc);
    const cells = () => getAllBlocksInComplexBlock(e.block(1));
    await grab(e, 0);
    await dropAt(e, pointIn(getAllBlocksInComplexBlock(e.block(2))[1]));
    expect(cells().map((cell) => cell.textContent)).toEqual(["a", "b", "p", "c", "d"]);
    await grab(e, 0);
    await dropAt(e, pointIn(cells()[4]));
    expect(e.texts()).toEqual(["<table>", "<code>", "end"]);
    expect(e.editor.toMarkdown()).toContain("\ncode\n");
    e.editor.undo();
    expect(e.texts()).toEqual(["<code>", "<table>", "end"]);
  });

  test("scrolls the note at its edges", async () => {
    const e = await openEditor(Array.from({ length: 60 }, (_, index) => `line ${index}`));
    const host = e.editor.editorElement;
    await grab(e, 1);
    await mouse("mouseMoved", pointIn(host, 0.99));
    await expect.poll(() => host.scrollTop).toBeGreaterThan(50);
    await mouse("mouseMoved", pointIn(host, 0.01));
    await expect.poll(() => host.scrollTop).toBe(0);
    await dropAt(e, pointIn(e.block(1)));
  });
});

test("a dragged picture has a thumbnail and marks where it would land, until the release", async () => {
  const e = await openEditor(["a", "b"]);
  const image = Object.assign(new Image(), { src: "data:," });
  const onEnd = vi.fn();
  let over: HTMLElement | null = null;
  const onMove = (event: MouseEvent) => (over = getLastDragOverBlock(event));
  const thumbnail = ImageDragTool.createImageDragTool(
    new MouseEvent(""),
    e.editor.rootContainer(),
    image,
    onMove,
    onEnd,
  );
  for (const index of [0, 1]) await mouse("mouseMoved", pointIn(e.block(index)), false);
  expect(over).toBe(e.block(1));
  expect(Number.parseFloat(thumbnail.style.top)).toBeCloseTo(pointIn(e.block(1)).y, -1);
  expect([...document.querySelectorAll(TRACES)].map((line) => e.block(1).contains(line))).toEqual([true]);
  document.dispatchEvent(new MouseEvent("mouseup"));
  document.documentElement.dispatchEvent(new MouseEvent("mouseleave"));
  expect(thumbnail.isConnected).toBe(false);
  expect(onEnd).toHaveBeenCalledOnce();
});
