import { expect, test } from "vitest";
import { runCommand } from "./styleCommands.ts";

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
