import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { openEditor, type TestEditor } from "../../testing/openEditor.ts";
import { movePointer } from "../../testing/pointer.ts";
import { findBlockTool } from "./blockElement.ts";
import { remoteDeleteBlocksAt, remoteUpdateBlockData } from "./container/pageEdits.ts";
import type { HeadingReport } from "./HeadingBlockScroll.ts";

const NOTE = ["# A", "a", "## B", "b‸", "# C", "c"];

function visible({ editor }: TestEditor): string {
  return editor
    .getAllBlocks({})
    .filter((block) => block.checkVisibility())
    .map((block) => block.textContent?.trim())
    .join("");
}

test("folds nest, are stored, can be undone, and come back when the note opens", async () => {
  const e = await openEditor(NOTE);
  e.editor.collapseHeadingBlock(e.block(2));
  expect([visible(e), e.lines()[2]]).toEqual(["AaBCc", "## ‸B"]);
  e.editor.collapseHeadingBlock(e.block(0));
  expect(visible(e)).toBe("ACc");
  e.editor.undo();
  expect(visible(e)).toBe("AaBCc");

  // A later change of the heading must not lose its fold.
  e.editor.alignBlock(e.block(2), "center");
  expect(visible(await openEditor(structuredClone(e.editor.data())))).toBe("AaBCc");
});

test("a reader folds with the button, on the page only", async () => {
  const e = await openEditor(NOTE, { readonly: true });
  const before = structuredClone(e.editor.data());
  await movePointer(e.block(0));
  await userEvent.click(findBlockTool(e.block(0), "editor-heading-expand-button") ?? expect.unreachable());
  expect(visible(e)).toBe("ACc");
  expect(e.editor.data()).toEqual(before);
});

test("a jump to a block unfolds the sections around it, on the page only", async () => {
  const e = await openEditor(NOTE);
  for (const index of [2, 0]) e.editor.collapseHeadingBlock(e.block(index));
  const before = structuredClone(e.editor.data());
  e.editor.animateScrollToBlock(e.block(3));
  expect(visible(e)).toBe("AaBbCc");
  expect(e.editor.data()).toEqual(before);
});

test("a folded heading is deleted with its section, and undo brings all back unfolded", async () => {
  const e = await openEditor(NOTE);
  e.editor.collapseHeadingBlock(e.block(0));
  e.editor.deleteBlock(e.block(0), { localAction: true });
  expect(e.texts()).toEqual(["# C", "c"]);
  e.editor.undo();
  expect(visible(e)).toBe("AaBbCc");
  e.editor.redo();
  expect(e.texts()).toEqual(["# C", "c"]);
});

test.each(["toBodyText", "moveBlockDown"])(
  "%s on a folded heading neither hides nor loses its section",
  async (command) => {
    const e = await openEditor(NOTE);
    e.editor.collapseHeadingBlock(e.block(0));
    e.editor.executeBlockCommand(command, e.block(0));
    expect(visible(e)).toHaveLength(6);
  },
);

test("another user can neither fold a section away nor leave it hidden", async () => {
  const e = await openEditor(NOTE);
  const root = e.editor.rootContainer();
  remoteUpdateBlockData(root, 4, { ...e.editor.getBlockData(e.block(4)), headingCollapsed: true });
  e.editor.collapseHeadingBlock(e.block(0));
  remoteDeleteBlocksAt(e.editor, root, [0]);
  expect(visible(e)).toBe("aBbCc");
});

test("the host hears which heading is being read", async () => {
  const filler = Array.from({ length: 40 }, () => "text");
  const e = await openEditor(["# Title", "## A", ...filler, "## ", ...filler, "## B", ...filler], {
    titleInEditor: true,
  });
  let report: HeadingReport | undefined;
  const names = () =>
    report &&
    [report.previousHeadingBlock, report.curHeadingBlock, report.nextHeadingBlock].map((block) => block?.textContent);
  const showBAt = (y: number) => {
    const host = e.editor.editorElement;
    host.scrollTop += e.block(83).getBoundingClientRect().top - host.getBoundingClientRect().top - y;
  };
  e.editor.startHeadingBlockScrollListener((next) => (report = next));
  showBAt(100);
  await expect.poll(names).toEqual(["A", "B", undefined]);
  showBAt(300);
  await expect.poll(names).toEqual([undefined, "A", "B"]);
});
