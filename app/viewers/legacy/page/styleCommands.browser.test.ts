import { expect, test } from "vitest";
import { HtmlTools } from "../../../../sdk/index.ts";
import { exec, getCaretElement } from "./pageDom.ts";
import { readCommandStatus, runCommand } from "./styleCommands.ts";

test.each(["orderedList", "unorderedList"])(
  "%s leaves the caret with its writer, and so does the list's end",
  (list) => {
    document.body.innerHTML = "<div contenteditable><p>one</p><p>two</p><p><br></p></div>";
    const caret = () => [getSelection()?.anchorNode?.textContent, getSelection()?.anchorOffset];
    getSelection()?.collapse(document.querySelector("p + p")?.firstChild ?? null, 2);
    runCommand(list);
    expect([document.querySelector("li")?.textContent, ...caret()]).toEqual(["two", "two", 2]);
    runCommand("clearList");
    expect([document.querySelector("li"), ...caret()]).toEqual([null, "two", 2]);

    getSelection()?.collapse(document.querySelector("p:last-child"), 0);
    runCommand(list);
    expect(getSelection()?.anchorNode?.parentElement?.closest("ol, ul")).not.toBeNull();
  },
);

test("a line that was a list item becomes as large a heading as any other", async () => {
  const page = await HtmlTools.html2result("", new URLSearchParams());
  document.head.append(...new DOMParser().parseFromString(page, "text/html").querySelectorAll("style"));
  document.body.innerHTML = '<div contenteditable class="orv-editor-body"><p>one</p><p>two</p></div>';
  getSelection()?.collapse(document.querySelector("p + p"), 0);
  for (const command of ["unorderedList", "clearList", "heading1"]) runCommand(command);
  const heading = document.querySelector("h1") ?? expect.unreachable("no heading");
  expect(heading.innerHTML).toBe("two");
});

test("a colour shows as on, and is taken off alone", () => {
  document.body.innerHTML = "<div contenteditable><p>one</p></div>";
  const line = document.querySelector("p") ?? expect.unreachable("no line");
  getSelection()?.selectAllChildren(line);
  const text = { colorName: "style-color-0", color: "#FF403C" };
  const pale = { colorName: "style-bg-color-0", color: "#FFDBDC" };
  const strong = { colorName: "style-bg-color-8", color: "#FFA72B" };
  const readColors = () => {
    const { textColor, backgroundColor } = readCommandStatus();
    return [textColor, backgroundColor];
  };
  runCommand("textColor", text);
  runCommand("backgroundColor", pale);
  expect(readColors()).toEqual([text.colorName, pale.colorName]);
  runCommand("clearColor");
  runCommand("backgroundColor", strong);
  expect(readColors()).toEqual([undefined, strong.colorName]);
  runCommand("backgroundColor", strong);
  expect(readColors()).toEqual([undefined, undefined]);
});

test("what is typed after a colour is taken off looks as what came before it", () => {
  document.body.innerHTML = "<div contenteditable><p>one</p></div>";
  const line = document.querySelector("p") ?? expect.unreachable("no line");
  getSelection()?.collapse(line, 1);
  const text = { colorName: "style-color-0", color: "#FF403C" };
  const pale = { colorName: "style-bg-color-0", color: "#FFDBDC" };
  const looks = ["a", "b"].map((word, index) => {
    runCommand(index ? "clearColor" : "textColor", text);
    runCommand("backgroundColor", pale);
    exec("insertText", word);
    const { color, backgroundColor } = getComputedStyle(getCaretElement() ?? line);
    return [color, backgroundColor];
  });
  const { color, backgroundColor } = getComputedStyle(line);
  expect(looks).toEqual([
    ["rgb(255, 64, 60)", "rgb(255, 219, 220)"],
    [color, backgroundColor],
  ]);
});

test("a colour that is chosen for the next words changes no other command elsewhere", async () => {
  document.body.innerHTML = "<div contenteditable><p>one</p><p>two</p></div>";
  getSelection()?.collapse(document.querySelector("p"), 1);
  runCommand("textColor", { color: "#FF403C" });
  const line = document.querySelector("p + p") ?? expect.unreachable("no line");
  const moved = new Promise((resolve) => document.addEventListener("selectionchange", resolve, { once: true }));
  getSelection()?.selectAllChildren(line);
  await moved;
  runCommand("bold");
  expect(line.innerHTML).toBe("<b>two</b>");
});
