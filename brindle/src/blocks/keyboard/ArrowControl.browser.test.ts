import { describe, expect, onTestFinished, test, vi } from "vitest";
import { openEditor } from "../../../testing/openEditor.ts";

test.each<[string, string[], string, string[]]>([
  ["Right steps into the next block", ["a‸", "- b"], "ArrowRight", ["a", "- ‸b"]],
  ["Left stops at the very start", ["‸a"], "ArrowLeft ArrowUp", ["‸a"]],
  ["an emoji is one step", ["a👨‍👩‍👧b‸"], "ArrowLeft ArrowLeft", ["a‸👨‍👩‍👧b"]],
  ["Down keeps the column", ["ab‸cd", "wxyz"], "ArrowDown", ["abcd", "wx‸yz"]],
  ["Up stops at the end of a shorter line", ["a", "wxy‸z"], "ArrowUp", ["a‸", "wxyz"]],
  ["Down at the end adds one paragraph", ["a‸"], "ArrowDown ArrowDown ArrowDown", ["a", "‸"]],
  ["Shift+Down at the end only selects", ["a‸b"], "Shift+ArrowDown", ["a«b»"]],
  ["End goes behind a last space", ["‸ab "], "End", ["ab ‸"]],
  ["Shift+Home selects to the start", ["ab‸c"], "Shift+Home", ["«ab»c"]],
  ["Shift moves the same end back and forth", ["ab", "c‸d"], "Shift+ArrowUp Shift+ArrowRight", ["ab«", "c»d"]],
  ["Shift+Left shrinks a forward selection", ["«abc»"], "Shift+ArrowLeft", ["«ab»c"]],
  ["Left collapses a selection", ["a«b", "c»d"], "ArrowLeft", ["a‸b", "cd"]],
  ["End leaves a selection up to the end", ["a «b»"], "End c", ["a bc‸"]],
  ["Down leaves a selection into an empty last line", ["«a", "»"], "ArrowDown b", ["a", "b‸"]],
  ["Up leaves a selection up to the start", ["ab‸"], "Shift+ArrowUp ArrowUp c", ["c‸ab"]],
  ["Ctrl moves by words", ["‸one two three"], "Control+ArrowRight Control+Shift+ArrowRight", ["one «two »three"]],
  ["Ctrl+Down goes to the end", ["‸a", "b", "c"], "Control+ArrowDown", ["a", "b", "c‸"]],
  ["a page is five blocks", ["0‸0", "1", "2", "3", "4", "55", "6"], "PageDown", ["00", "1", "2", "3", "4", "5‸5", "6"]],
  ["Right leaves inline code at the end", ["`a‸`"], "ArrowRight b", ["`a` b‸"]],
  ["End stops before a line break", ["ab‸cd"], "Shift+Enter ArrowUp End", ["ab‸⟦br⟧cd"]],
  ["Down crosses a line break", ["ab‸cd"], "Shift+Enter ArrowUp ArrowRight ArrowDown", ["ab⟦br⟧c‸d"]],
  ["the empty line after a break is a line", ["ab‸", "z"], "Shift+Enter ArrowUp ArrowDown x", ["ab⟦br⟧x‸", "z"]],
])("%s", async (_name, before, keys, after) => {
  const e = await openEditor(before);
  await e.press(...keys.split(" "));
  expect(e.lines()).toEqual(after);
});

test.each<[string, string[], string, string[]]>([
  ["Cmd+Left goes to the line's start and stays there", ["a", "b‸c"], "Meta+ArrowLeft Meta+ArrowLeft", ["a", "‸bc"]],
  ["Cmd+Right goes to the line's end and stays there", ["a‸b", "c"], "Meta+ArrowRight Meta+ArrowRight", ["ab‸", "c"]],
  ["Shift selects no further", ["a", "b‸c"], "Shift+Meta+ArrowLeft Shift+Meta+ArrowLeft", ["a", "«b»c"]],
])("on a Mac %s", async (_name, before, keys, after) => {
  const platform = vi.spyOn(navigator, "platform", "get").mockReturnValue("MacIntel");
  onTestFinished(() => platform.mockRestore());
  const e = await openEditor(before);
  await e.press(...keys.split(" "));
  expect(e.lines()).toEqual(after);
});

describe("in a paragraph that wraps after ten characters", () => {
  test.each<[string, string, string, string]>([
    ["Down keeps the column", "aa‸aaaaa bbbbbbb ccccccc", "ArrowDown ArrowDown", "aaaaaaa bbbbbbb cc‸ccccc"],
    ["Up stops at the end of a shorter line", "aaa bbbbbb‸bbb", "ArrowUp", "aaa‸ bbbbbbbbb"],
    ["End stops before the space", "‸aaaaaaa bbbbbbb", "End", "aaaaaaa‸ bbbbbbb"],
    ["Home stays on its line", "aaaaaaa bbb‸bbbb", "Home Home", "aaaaaaa ‸bbbbbbb"],
    ["End inside a long word stays on its line", "a‸aaaaaaaaabbbbb", "End End Home", "‸aaaaaaaaaabbbbb"],
    ["Down goes from end to end", "‸aaaaaaaaaabbbbbbbbbbcc", "End ArrowDown Home", "aaaaaaaaaa‸bbbbbbbbbbcc"],
  ])("%s", async (_name, before, keys, after) => {
    const e = await openEditor([before]);
    e.block(0)
      .querySelector(".text-element")
      ?.setAttribute("style", "font: 16px/1.5 monospace; letter-spacing: 0; padding: 0; width: 10.5ch");
    await e.press(...keys.split(" "));
    expect(e.lines()).toEqual([after]);
  });
});

test("the caret passes over a folded section", async () => {
  const e = await openEditor(["# ‸a", "hidden", "# b"]);
  e.editor.collapseHeadingBlock(e.block(0));
  await e.press("ArrowDown");
  expect(e.lines()).toEqual(["# a", "hidden", "# ‸b"]);
});
