import { createPortal, flushSync } from "react-dom";
import { expect, onTestFinished, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { createQuietRoot } from "./createQuietRoot.ts";

test("components hear all input but the text typed into an editor", async () => {
  const element = document.body.appendChild(document.createElement("div"));
  const root = createQuietRoot(element);
  onTestFinished(() => {
    root.unmount();
    element.remove();
  });
  const heard: string[] = [];
  flushSync(() =>
    root.render(
      <div onKeyDown={({ key }) => heard.push(key)}>
        <div className="root-container" data-testid="editor" contentEditable />
        {createPortal(<input onChange={({ target }) => heard.push(target.value)} />, document.body)}
      </div>,
    ),
  );

  await page.getByTestId("editor").click();
  await userEvent.keyboard("a{Escape}b");
  // Without a key, as when pasting by the menu.
  await userEvent.fill(document.querySelector("input") ?? element, "pasted");
  expect([element.textContent, ...heard]).toEqual(["ab", "Escape", "pasted"]);
});
