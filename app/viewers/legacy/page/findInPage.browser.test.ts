import { expect, onTestFinished, test } from "vitest";
import { closeFind, find, findNext, getLastHit, keepReading, keepSearch, replace } from "./findInPage.ts";
import { replacePage } from "./pageDom.ts";
import { fitFrame, getPartOnShow } from "./pageLook.ts";
import { showInstead } from "./readingView.ts";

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

test("the words that one reads in a Markdown note stay in view when its text is shown, which has other heights", () => {
  const view = frameElement?.parentElement ?? expect.unreachable("no view");
  const [className, style] = [view.className, view.style.cssText];
  onTestFinished(() => {
    view.className = className;
    view.style.cssText = style;
  });
  view.className = "note-scroller";
  view.style.cssText = "height: 100px; overflow: auto";
  // Each line comes twice.
  const lines = Array.from({ length: 40 }, (_, index) => `Tea is served at ${index % 20}`);
  document.body.innerHTML = lines.map((line) => `<div>## ${line}</div>`).join("");
  document.body.hidden = true;
  showInstead(...lines.map((line) => Object.assign(document.createElement("h1"), { textContent: line })));
  fitFrame();
  const bottomOf = (line?: Element) => (line?.getBoundingClientRect().bottom ?? NaN) - getPartOnShow().top;
  document.querySelectorAll("h1")[30]?.scrollIntoView();
  const before = bottomOf(document.querySelectorAll("h1")[30]);
  const readOn = keepReading();
  document.body.hidden = false;
  showInstead();
  readOn();
  expect(Math.abs(bottomOf(document.querySelectorAll("div")[30]) - before)).toBeLessThan(10);
});
