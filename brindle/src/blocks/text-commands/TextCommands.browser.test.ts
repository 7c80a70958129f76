import { expect, test } from "vitest";
import { openEditor } from "../../../testing/openEditor.ts";
import { getLinkInfo, setLinkInfo } from "../link/Link.ts";

test.each<[string, string[], string, string[]]>([
  ["bold spreads from plain text", ["«a**b**", "**c**»d"], "Control+b", ["«**ab**", "**c**»d"]],
  ["bold is removed when the selection starts in it", ["a«**b**c", "d»"], "Control+b", ["a«bc", "d»"]],
  ["the selection survives several commands", ["a«b»c"], "Control+i Control+u Control+i", ["a«++b++»c"]],
  ["a style waits at a caret", ["a‸"], "Control+b x y Control+b z", ["a**xy**z‸"]],
  ["a second press cancels it", ["a‸"], "Control+d Control+d x", ["ax‸"]],
  ["a move of the caret cancels it", ["ab‸"], "Control+b ArrowLeft x", ["ax‸b"]],
  ["it works in an empty block", ["‸"], "Control+b x y", ["**xy**‸"]],
  ["a backtick makes the selection code", ["a«b»c"], "`", ["a«`b`»c"]],
  ["Ctrl and a digit make a heading", ["a‸b"], "Control+2", ["## a‸b"]],
  ["the list shortcut keeps the selection", ["a«b", "c»d"], "Control+Shift+U", ["1. a«b", "2. c»d"]],
  ["and takes the list away again", ["- a«b", "- c»d"], "Control+Shift+L", ["a«b", "c»d"]],
  ["Alt and an arrow move the block", ["a‸b", "c"], "Alt+ArrowDown", ["c", "a‸b"]],
  ["redo follows undo", ["«a»"], "Control+b Control+z Control+Shift+Z End", ["**a**‸"]],
])("%s", async (_name, before, keys, after) => {
  const e = await openEditor(before);
  await e.press(...keys.split(" "));
  expect(e.lines()).toEqual(after);
});

test("an empty line in a selection leaves no style waiting", async () => {
  const e = await openEditor(["«a", "", "b»"]);
  e.editor.executeTextCommand("style-bold");
  expect(e.editor.getWaitingCommand()).toBeNull();
});

test("Alt+H applies the last colours in one step", async () => {
  localStorage.removeItem("editor-backgroundColor");
  const e = await openEditor(["«a»b"]);
  e.editor.executeTextCommand("style-color-3");
  await e.select(0, 1, 0, 2);
  await e.press("Alt+h");
  expect(e.stored(0).text?.[1]?.attributes).toEqual({ "style-color-3": true, "style-bg-color-2": true });
  await e.press("Control+z");
  expect(e.stored(0).text?.[1]).toEqual({ insert: "b" });
});

test("clearing the format keeps links and makes a heading body text", async () => {
  const e = await openEditor(["# «**a**[b](http://x)»"]);
  e.editor.executeTextCommand("clearFormat");
  expect(e.stored(0).heading).toBeUndefined();
  expect(e.stored(0).text).toEqual([{ insert: "a" }, { insert: "b", attributes: { link: "http://x" } }]);
});

test("a link is made, read, rewritten and removed", async () => {
  const e = await openEditor(["a«b»c"]);
  const anchor = () => e.block(0).querySelector("a") as HTMLElement;
  e.editor.executeTextCommand("link", { link: "http://x", text: "here" });
  expect(getLinkInfo(anchor())).toEqual({ text: "here", link: "http://x", offset: 1, length: 4 });
  setLinkInfo(e.editor, anchor(), { link: "http://y" });
  await e.select(0, 2);
  expect(e.lines()).toEqual(["a[h‸ere](http://y)c"]);
  e.editor.executeTextCommand("unlink");
  expect(e.stored(0).text).toEqual([{ insert: "aherec" }]);
});

test("composed text continues the style before it, or takes the one that waits", async () => {
  const e = await openEditor(["**a**‸"]);
  await e.compose(["n", "ni"], "你");
  await e.press("Control+b");
  await e.compose(["h", "hao"], "好");
  expect(e.lines()).toEqual(["**a你**好‸"]);
});
