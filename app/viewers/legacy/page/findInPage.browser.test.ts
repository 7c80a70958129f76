import { expect, test } from "vitest";
import { closeFind, find, findNext, getLastHit, keepSearch, replace } from "./findInPage.ts";
import { replacePage } from "./pageDom.ts";

test("a search begins where one writes, and one goes on behind its hit", () => {
  document.body.contentEditable = "true";
  document.body.innerHTML = "<p>tea 1</p><p>cup</p><p>tea 2, tea 3</p>";
  getSelection()?.collapse(document.querySelector("p + p"), 1);
  // The second one begins behind the first hit, in the same line.
  for (const offset of [3, 10]) {
    findNext("tea");
    closeFind();
    const { anchorNode, anchorOffset } = getSelection() ?? {};
    expect([anchorNode?.textContent, anchorOffset]).toEqual(["tea 2, tea 3", offset]);
  }
});

test("replacing all leaves the caret where the marked hit was", () => {
  document.body.contentEditable = "true";
  document.body.innerHTML = "<p>tea 1</p><p>tea 2</p><p>tea 3</p>";
  getSelection()?.collapse(document.querySelector("p + p"), 0);
  find("tea");
  replace("tea", "cocoa", true);
  closeFind();
  expect(document.body.innerText.match(/cocoa/g)).toHaveLength(3);
  const { anchorNode, anchorOffset } = getSelection() ?? {};
  expect([anchorNode?.textContent, anchorOffset]).toEqual(["cocoa 2", 5]);
});

test("words that nobody sees are not replaced", () => {
  document.body.contentEditable = "true";
  document.body.innerHTML = "<p hidden>tea</p><p>cup of tea</p>";
  replace("tea", "cocoa", true);
  expect([...document.querySelectorAll("p")].map((line) => line.textContent)).toEqual(["tea", "cup of cocoa"]);
});

test("a search goes on when another device has changed the line of the caret, or of the hit", () => {
  document.body.contentEditable = "true";
  document.body.innerHTML = "<p>tea 1</p><p>tea 2</p><p>tea 3</p><p>cup</p>";
  const receive = (html: string) => keepSearch(() => replacePage(html));
  getSelection()?.collapse(document.querySelector("p:last-child")?.firstChild ?? null, 1);
  find("tea");
  receive("<p>tea 1</p><p>tea 2</p><p>tea 3</p><p>cups</p>");
  findNext("tea");
  expect(getLastHit()?.startContainer.textContent).toBe("tea 2");
  receive("<p>tea 1</p><p>tea two</p><p>tea 3</p><p>cups</p>");
  closeFind();
  expect(getSelection()?.anchorNode?.textContent).toBe("cups");
});
