import { expect, test } from "vitest";
import { isFocusFree } from "./isFocusFree.ts";

test.each([
  ["from its own page, pressed before it has loaded", `<div role="tabpanel"><div tabindex="0"></div></div>`, true],
  ["from the note that it follows", `<div role="tabpanel"><div contenteditable="true"></div></div>`, true],
  ["from a button", `<button></button>`, true],
  ["but not from its title", `<div role="tabpanel"><input></div>`, false],
  ["but not from a search", `<input>`, false],
])("a new note may take the focus %s", (_name, html, isFree) => {
  document.body.innerHTML = html;
  document.body.querySelector<HTMLElement>("[tabindex], [contenteditable], button, input")?.focus();
  expect([document.activeElement === document.body, isFocusFree()]).toEqual([false, isFree]);
  document.body.replaceChildren();
});
