import { afterEach, expect, test, vi } from "vitest";
import { cdp, userEvent } from "vitest/browser";
import "../../testing/renderPage.tsx";
import { typeInto } from "../../uikit/inputs/typeInto.ts";
import { EarlyKeys } from "./EarlyKeys.ts";

/** From an input method. */
function input(method: "imeSetComposition" | "insertText", text: string): Promise<unknown> {
  const params = { text, selectionStart: text.length, selectionEnd: text.length };
  return (cdp() as { send(method: string, params: object): Promise<unknown> }).send(`Input.${method}`, params);
}

/** A button that is pressed once more by whatever it hears, and the note that it asks for. */
function setUp() {
  const press = vi.fn();
  const button = document.createElement("button");
  button.onclick = press;
  const note = document.createElement("textarea");
  document.body.replaceChildren(button, note);
  button.focus();
  return { press, button, note };
}

afterEach(() => document.body.replaceChildren());

test("what is typed and pasted early comes in its order, and a Tab doesn't lead away", async () => {
  const { press, note } = setUp();
  const keys = new EarlyKeys();
  await userEvent.keyboard("Buy milc{Backspace}k{Enter}{Tab}or ");
  const clipboardData = new DataTransfer();
  clipboardData.setData("text/html", "<b>tea</b>");
  document.activeElement?.dispatchEvent(new ClipboardEvent("paste", { clipboardData, cancelable: true }));
  await userEvent.keyboard(" soon");

  const typing = await keys.end();
  expect(press).not.toHaveBeenCalled();
  const heard: string[] = [];
  note.onkeydown = ({ key }) => void heard.push(key);
  note.onpaste = (event) => void heard.push(event.clipboardData?.getData("text/html") ?? "");
  note.focus();
  typeInto(note, typing);
  expect(heard.join("")).toBe("Buy milkEnterTabor <b>tea</b> soon");
});

test("a word that is being composed is waited for", async () => {
  setUp();
  const keys = new EarlyKeys();
  await input("imeSetComposition", "ni");
  const typing = keys.end();
  await input("imeSetComposition", "ni hao");
  await input("insertText", "你好");
  expect(await typing).toEqual(["你好"]);
});

test("the button has the focus again when there will be no note, unless the user has moved on", async () => {
  const { button, note } = setUp();
  const dropped = async (meanwhile: () => void) => {
    const keys = new EarlyKeys();
    await userEvent.keyboard("a");
    meanwhile();
    keys.drop();
    return document.activeElement;
  };
  expect(await dropped(() => {})).toBe(button);
  expect(await dropped(() => note.focus())).toBe(note);
});
