import { expect, test } from "vitest";
import { assert } from "../../../../commons/index.ts";
import { embedBlock, openMediaEditor } from "../../../testing/media.ts";
import { clickOn, dragPointer } from "../../../testing/pointer.ts";
import { getChildEmbed } from "../../blocks/Embed.ts";
import { type ResizeCallback, ResizeTool } from "./ResizeTool.ts";

test.each([
  { align: "center", handle: ResizeTool.SLIDER_RIGHT, size: { width: 500 } },
  { align: "left", handle: ResizeTool.SLIDER_RIGHT, size: { width: 450 } },
  { align: "center", handle: ResizeTool.SLIDER_TOP_LEFT, size: { width: 300, height: 80 } },
])("$handle of an embed at the $align asks for $size", async ({ align, handle, size }) => {
  const note = await openMediaEditor(["‸", embedBlock("audio", { src: "a.mp3", width: 400, height: 100 }, { align })]);
  const block = note.block(1);
  const tool = new ResizeTool();
  const reports: Parameters<ResizeCallback>[] = [];
  tool.show(block, getChildEmbed(block), (...report) => {
    reports.push(report);
    // As when the pointer leaves the block: the drag goes on to its end.
    tool.hide(block);
  });

  const rect = block.querySelector(`.${handle}`)?.getBoundingClientRect();
  assert(rect, "no handle");
  const [x, y] = [Math.round(rect.x + rect.width / 2), Math.round(rect.y + rect.height / 2)];
  await clickOn({ x, y });
  expect(reports).toEqual([]);
  await dragPointer({ x, y }, { x: x + 50, y: y + 20 });
  expect(reports).toEqual([
    [size, "resizing"],
    [size, "end"],
  ]);
  expect(block.querySelector(`.${ResizeTool.ROOT}`)).toBeNull();
});
