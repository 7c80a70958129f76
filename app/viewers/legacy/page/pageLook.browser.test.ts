import { beforeEach, expect, onTestFinished, test } from "vitest";
import { exec } from "./pageDom.ts";
import { installLook, setDarkMode } from "./pageLook.ts";

// A page is given its look once, and the test runner's styles would count as the note's.
beforeEach(() => document.head.replaceChildren());

test("Arabic and Hebrew lines run from right to left, and items stay beside their markers", () => {
  document.body.innerHTML =
    "<style>p { margin: 0; }</style><p>אב ab!</p><p>ab אב!</p><div><ul><li>אב ab!</li></ul></div><p dir='ltr'>אב ab!</p><p style='direction: rtl'>ab אב!</p>";
  const saved = document.body.innerHTML;
  installLook();
  const range = document.createRange();
  const shown = Array.from(document.querySelectorAll("p, li"), ({ firstChild }) => {
    const text = firstChild ?? expect.unreachable("an empty line");
    const [first = 0, last = 0] = [0, 5].map((index) => {
      range.setStart(text, index);
      range.setEnd(text, index + 1);
      return range.getBoundingClientRect().x;
    });
    return [last < first ? "to the left" : "to the right", first < innerWidth / 2 ? "at the left" : "at the right"];
  });
  expect(shown).toEqual([
    ["to the left", "at the right"],
    ["to the right", "at the left"],
    ["to the left", "at the left"],
    ["to the right", "at the left"],
    ["to the left", "at the right"],
  ]);
  expect(document.body.innerHTML).toBe(saved);

  document.body.innerHTML = "<div contenteditable><p>one</p><ul><li>two</li></ul></div>";
  getSelection()?.collapse(document.querySelector("li"), 0);
  exec("delete");
  expect(document.querySelector("p")?.innerHTML).toBe("onetwo");
});

test.each([
  "<div style='TEXT-ALIGN: center'><ul><li>one</li></ul></div>",
  "<style>.menu { text-align: center; }</style><div class='menu'><ul><li>one</li></ul></div>",
])("an item stands where the note puts its list: %s", (html) => {
  document.body.innerHTML = html;
  installLook();
  expect(getComputedStyle(document.querySelector("li") ?? expect.unreachable("no item")).textAlign).toBe("center");
});

test("the dark theme shows a web page's greys, but leaves its links blue and its own grounds as they are", () => {
  onTestFinished(() => setDarkMode(false));
  const colours = ["#333", "#666", "#777", "#1a73e8", "#999"];
  const lines = colours.map((colour) => `<p style="color: ${colour}">one</p>`).join("");
  document.body.innerHTML = `${lines}<div style="background: white">${lines}</div>`;
  const read = () => Array.from(document.querySelectorAll("p"), (line) => getComputedStyle(line).color);
  const light = read();
  setDarkMode(true);
  const shown = "rgb(240, 240, 240)";
  expect(read()).toEqual([shown, shown, shown, ...light.slice(3)]);
});

test("what fills the window in a web page doesn't grow with its frame, and is stored as it was", () => {
  const style = "<style>@media all { .first { min-height: 50vh; background: url(data:,5vh/); } }</style>";
  document.head.innerHTML = style;
  document.body.innerHTML = '<p class="first">Welcome</p>';
  installLook();
  const frame = frameElement as HTMLIFrameElement;
  const { height } = frame.style;
  onTestFinished(() => void (frame.style.height = height));
  frame.style.height = "9000px";
  const first = document.querySelector("p") ?? expect.unreachable();
  expect(first.clientHeight).toBeCloseTo(parent.innerHeight / 2, -1);
  expect(getComputedStyle(first).backgroundImage).toContain("5vh/");
  expect(document.head.innerHTML).toContain(style);
});
