import { expect, test } from "vitest";
import { HtmlTools } from "../../../../sdk/index.ts";
import { exec, getCaretBottom, replacePage, serializePage } from "./pageDom.ts";

test("a page whose drawings are too much to show is stored as it was", async () => {
  const levels = Array.from("123456", (n) => `<g id="a${n}">${`<use href="#a${Number(n) - 1}"></use>`.repeat(9)}</g>`);
  const body = `<p id="top">text</p><svg><path id="a0"></path>${levels.join("")}</svg>`;
  const shown = await HtmlTools.html2result(body, new URLSearchParams());
  expect(shown).not.toContain(body);

  const page = new DOMParser().parseFromString(shown, "text/html");
  document.head.append(...page.head.querySelectorAll("meta, style"));
  document.body.replaceChildren(...page.body.childNodes);
  const stored = serializePage();
  expect(stored).toContain(body);
  expect(stored).not.toContain("Content-Security-Policy");
});

test("a list that was a centred line is stored so that it reads as it was", () => {
  document.body.innerHTML = '<div contenteditable><p style="text-align: center">one</p><p>two</p></div>';
  getSelection()?.collapse(document.querySelector("p"), 0);
  exec("insertOrderedList");
  const stored = new DOMParser().parseFromString(serializePage(), "text/html");
  expect(stored.querySelector("li")?.closest("[style]")?.getAttribute("style")).toContain("center");
  expect([...stored.querySelectorAll("p")].map(({ textContent }) => textContent)).toEqual(["two"]);
});

test("a caret between two paragraphs, as an undo leaves it, is at the first line of the second", () => {
  document.body.innerHTML = `<p>one</p>\n<p>${"two ".repeat(999)}</p>`;
  getSelection()?.collapse(document.body, 1);
  const { top = NaN } = document.querySelector("p + p")?.getBoundingClientRect() ?? {};
  expect(getCaretBottom()).toBeCloseTo(top + 20, -1);
});

test("the styles of a browser's dark mode aren't stored, unlike words under its name", () => {
  document.body.innerHTML = '<h2><a name="darkreader">Dark</a></h2><p class="darkreader">Light</p>';
  document.head.insertAdjacentHTML(
    "beforeend",
    '<meta name="darkreader" content="a"><style class="darkreader darkreader--user-agent">a { color: #3391ff; }</style>',
  );
  expect(serializePage()).not.toMatch(/<meta name="darkreader"|<style class="darkreader/);
  expect(serializePage()).toContain(document.body.innerHTML);
});

test("what a browser's extensions put beside the body isn't stored, unlike frames in its place", () => {
  const { body } = document;
  const style = document.createElement("style");
  style.id = "extension";
  body.after(style);
  expect(serializePage()).not.toContain(style.outerHTML);
  style.remove();
  const frames = document.createElement("frameset");
  body.replaceWith(frames);
  expect(serializePage()).toContain(frames.outerHTML);
  frames.replaceWith(body);
});

test.each([
  { name: "in a line", line: "<p>Call the bank</p>" },
  { name: "in one of several empty lines", line: "<p><br></p>" },
])("one writes on $name while another device has changed others above and below", ({ line }) => {
  document.body.contentEditable = "true";
  const write = (first: string, last: string) =>
    `<p>${first}</p><p><br></p><p>Buy tea</p>${line}<p>Go home</p><p><br></p><p>${last}</p>`;
  document.body.innerHTML = write("Monday", "Tuesday");
  getSelection()?.collapse(document.querySelectorAll("p")[3] ?? null, 1);
  exec("insertText", "!");
  const typed = document.body.innerHTML.match(/<p>Buy tea<\/p>(.*)<p>Go/)?.[1] ?? "";
  replacePage(write("Monday, the first", "Tuesday, perhaps").replace(`tea</p>${line}`, `tea</p>${typed}`));
  exec("insertText", "!");
  const lines = [...document.querySelectorAll("p")].map(({ textContent }) => textContent);
  expect([lines[0], lines[3], lines[6]]).toEqual([
    "Monday, the first",
    `${line.replace(/<.*?>/g, "")}!!`,
    "Tuesday, perhaps",
  ]);
  exec("undo");
  expect(document.querySelectorAll("p")[3]?.textContent).toBe(`${line.replace(/<.*?>/g, "")}!`);
});

test("one writes on in a list while another device has changed other lines of it and above", () => {
  document.body.contentEditable = "true";
  const write = (first: string, last: string) =>
    `<p>${first}</p><p>To do</p><ul><li>Buy tea</li><li>Call the bank</li><li>${last}</li></ul>`;
  document.body.innerHTML = write("Monday", "Go home");
  getSelection()?.collapse(document.querySelectorAll("li")[1]?.firstChild ?? null, 4);
  replacePage(write("Monday, the first", "Go home late"));
  exec("insertText", "!");
  expect(document.body.innerHTML).toBe(write("Monday, the first", "Go home late").replace("Call", "Call!"));
});

test("one writes on beside the same words of a line that another device has changed, too, with others around it", () => {
  document.body.contentEditable = "true";
  const write = (first: string, line: string, last: string) => `<p>${first}</p><p>${line}</p><p>${last}</p>`;
  document.body.innerHTML = write("Monday", "Call the bank today", "Go home");
  getSelection()?.collapse(document.querySelectorAll("p")[1]?.firstChild ?? null, 13);
  const changed = write("Monday, the first", "Please call the new bank today or tomorrow", "Go home late");
  replacePage(changed);
  exec("insertText", "!");
  expect(document.body.innerHTML).toBe(changed.replace("bank", "bank!"));
});
