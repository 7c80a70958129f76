import { expect, test } from "vitest";
import { delay } from "./delay.ts";
import { refuseStrayPaste } from "./refuseStrayPaste.ts";

test("the middle button pastes only on text, and a key also after a press elsewhere", async () => {
  refuseStrayPaste();
  document.body.innerHTML = `
    <div contenteditable>
      <p id="line">one <b id="bold">two</b> <i id="date" contenteditable="false">three</i></p><p id="other">four</p>
    </div>
    <input id="field"><input id="box" type="checkbox"><ul id="list"></ul>`;
  const find = (id: string) => document.querySelector(`#${id}`)!;
  const pastes = () => find("line").dispatchEvent(new ClipboardEvent("paste", { bubbles: true, cancelable: true }));
  const press = (from: string, to = from, button = 1, kind = "mouse") => {
    find(from).dispatchEvent(new MouseEvent(`${kind}down`, { button, bubbles: true }));
    find(to).dispatchEvent(new MouseEvent(`${kind}up`, { button, bubbles: true }));
    return pastes();
  };

  document.getSelection()?.collapse(find("line").firstChild, 1);
  expect(press("line")).toBe(true);
  expect(press("bold")).toBe(true);
  expect(press("date")).toBe(true);
  // The press has left the caret where it was.
  expect(press("other")).toBe(false);
  expect(press("list", "line")).toBe(false);
  expect(press("line", "list")).toBe(false);
  expect(press("box")).toBe(false);
  // All that a disabled control gives.
  expect(press("list", "list", 1, "pointer")).toBe(false);
  find("line").dispatchEvent(new KeyboardEvent("keydown", { bubbles: true }));
  expect(pastes()).toBe(true);
  press("list");
  await delay(1);
  expect(pastes()).toBe(true);
  expect(press("list", "list", 0)).toBe(true);
  expect(press("field")).toBe(true);
});
