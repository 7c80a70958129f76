import { expect, test, vi } from "vitest";
import { foldAt, handleOutlineInput, tidyOutline } from "./outline.ts";

test("a keyboard on Android that deletes the break behind a folded row joins the rows on show, and types there", () => {
  vi.spyOn(navigator, "userAgent", "get").mockReturnValue("Android");
  document.body.contentEditable = "true";
  document.body.innerHTML = `<style>.orv-hide { display: none }</style>
    <div class="collapsed">tree</div><div style="--level: 1">leaf</div><div>&nbsp;next</div>`;
  tidyOutline();
  const rows = () => [...document.body.querySelectorAll("div")].map((row) => row.textContent);
  const [tree, , next] = [...document.body.querySelectorAll("div")].map((row) => row.firstChild as Text);
  // A blank at the row's start is none.
  getSelection()?.setBaseAndExtent(next as Text, 0, next as Text, 1);
  expect([handleOutlineInput("deleteContentBackward"), String(getSelection())]).toEqual([false, "\u00a0"]);
  next?.deleteData(0, 1);
  getSelection()?.setBaseAndExtent(tree as Text, 4, next as Text, 0);
  expect(handleOutlineInput("deleteContentBackward")).toBe(true);
  expect(rows()).toEqual(["tree", "leafnext"]);
  // Where Chromium then puts the caret.
  getSelection()?.collapse(tree as Text, 4);
  dispatchEvent(new KeyboardEvent("keyup"));
  document.execCommand("insertText", false, "|");
  expect(rows()).toEqual(["tree", "leaf|next"]);
});

test("who folds the rows that they write in goes on in the one that hides them", () => {
  document.body.contentEditable = "true";
  document.body.innerHTML = `<style>.orv-hide { display: none }</style>
    <div>tree</div><div style="--level: 1">leaf</div><div>next</div>`;
  tidyOutline();
  const [tree, leaf] = [...document.body.querySelectorAll("div")];
  getSelection()?.collapse(leaf?.firstChild ?? null, 4);
  expect(foldAt({ target: tree, clientX: tree?.getBoundingClientRect().left } as unknown as MouseEvent)).toBe(true);
  document.execCommand("insertText", false, "s");
  expect([...document.body.querySelectorAll("div")].map((row) => row.textContent)).toEqual(["trees", "leaf", "next"]);
});
