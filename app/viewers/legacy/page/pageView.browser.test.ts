import { expect, onTestFinished, test } from "vitest";
import { NotePage } from "./NotePage.ts";
import { exec, getCaretBottom, replacePage } from "./pageDom.ts";
import { listenToPerson } from "./pageEvents.ts";
import { findTextBelow, fitFrame, getPartOnShow, installView, keepReading, showPlace, turnPage } from "./pageView.ts";
import { getShownRoot, showInstead } from "./readingView.ts";
import { runCommand } from "./styleCommands.ts";

test("the first words on show are found in a table, behind a picture and within a long paragraph", () => {
  document.body.innerHTML = `<div style="height: 100px">above</div>
    <table style="border-spacing: 20px"><tr><td style="height: 100px">cell</td><td>next</td></tr></table>
    <img style="display: block; height: 200px"><div style="white-space: pre; font-size: 10px; line-height: 20px">one\ntwo\nthree</div>`;
  const [table, picture, text] = [...document.body.children].slice(1).map((element) => element.getBoundingClientRect());
  const rest = (clientY = NaN) => {
    const range = findTextBelow(clientY);
    return range?.startContainer.textContent?.slice(range.startOffset);
  };
  expect([rest(table?.top), rest(picture?.top), rest(text && text.top + 50), rest(text?.bottom)]).toEqual([
    "cell",
    "one\ntwo\nthree",
    "three",
    undefined,
  ]);
});

test("the first words on show are found below a photo or empty lines beside a column that has ended above", () => {
  document.body.innerHTML = `<main style="display: flex"><article style="flex: 1"><p>above</p>
    <img style="display: block; width: 90%; height: 400px"><p>below</p>${"<p><br></p>".repeat(9)}<p>last</p></article>
    <aside>links</aside></main><footer>imprint</footer>`;
  const [picture, empty] = [document.querySelector("img"), document.querySelector("p:has(br)")];
  const readBelow = (element: Element | null) =>
    findTextBelow((element?.getBoundingClientRect().top ?? NaN) + 5)?.startContainer.textContent;
  expect([picture, empty].map(readBelow)).toEqual(["below", "last"]);
});

const settle = () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));

/** A window over the page, in which it is scrolled as in the application. */
function openView(): HTMLElement {
  const frame = frameElement as HTMLIFrameElement;
  const view = frame.parentElement ?? expect.unreachable("no view");
  const looks = [view, frame].map((element) => ({ element, className: element.className, css: element.style.cssText }));
  onTestFinished(() => {
    for (const { element, className, css } of looks) {
      element.className = className;
      element.style.cssText = css;
    }
  });
  view.className = "note-scroller";
  view.style.cssText = "width: 600px; height: 100px; overflow: auto";
  frame.style.width = "100%";
  return view;
}

test("the words that one reads stay in view as text or rendered, in another width and below a late picture", async () => {
  const view = openView();
  // The same words again and again, between marks, numbers and addresses that only one of the two forms has.
  const words = ["tea", "milk", "a piece of cake ".repeat(9)];
  const items = Array.from({ length: 90 }, (_, index) => words[index % 3] ?? "");
  const picture = document.createElement("img");
  const text = items.map((item, index) => `<div>${index + 1}. [${item}](/buy/tea)</div>`).join("");
  const rendered = items.map((item) => Object.assign(document.createElement("h2"), { textContent: item }));
  document.body.innerHTML = text;
  document.body.prepend(picture);
  installView();
  const lines = [...document.querySelectorAll("div")];
  const distance = (element?: Element) => (element?.getBoundingClientRect().bottom ?? NaN) - getPartOnShow().top;
  const line = lines[61];
  const expectInPlace = async (change: () => unknown, element = line) => {
    await settle();
    change();
    await settle();
    expect(Math.abs(distance(element) - before)).toBeLessThan(2);
  };
  const showForReading = (...nodes: Node[]) =>
    keepReading(() => {
      document.body.hidden = nodes.length > 0;
      showInstead(...nodes);
    });
  const showText = () => showForReading();
  await settle();
  line?.scrollIntoView();
  const before = distance(line);
  await expectInPlace(() => (view.style.width = "300px"));
  await expectInPlace(() => (picture.style.cssText = "display: block; height: 500px"));
  lines[10]?.scrollIntoView();
  await expectInPlace(() => {
    // The key that asks for it comes before the browser tells of the scrolling.
    line?.scrollIntoView();
    showForReading(...rendered);
  }, rendered[61]);
  await expectInPlace(showText);
  // After reading on, in another width.
  lines[10]?.scrollIntoView();
  await settle();
  showForReading(...rendered);
  await settle();
  view.scrollBy(0, distance(rendered[61]) - before);
  await settle();
  await expectInPlace(() => (view.style.width = "400px"), rendered[61]);
  await expectInPlace(showText);
  // Too short to be scrolled that far.
  showForReading(Object.assign(document.createElement("small"), { textContent: items.join(" ") }));
  getShownRoot().style.fontSize = "1px";
  await expectInPlace(showText);
  // A mind map, after reading on.
  lines[10]?.scrollIntoView();
  await settle();
  line?.scrollIntoView();
  await settle();
  document.body.hidden = true;
  showInstead(document.createElement("p"));
  await expectInPlace(showText);
  // A hit of a search, which is shown while the page gets another height.
  const hit = new Range();
  hit.selectNodeContents(lines[10] ?? document.body);
  requestAnimationFrame(() => {
    picture.style.height = "600px";
    showPlace(hit);
  });
  await settle();
  expect(distance(lines[10])).toBeGreaterThan(0);
  expect(distance(lines[10])).toBeLessThan(view.clientHeight);
  line?.scrollIntoView();
  // Another device has changed lines above and below.
  const changed = lines.map((each) => each.cloneNode(true) as HTMLDivElement);
  changed[0]?.append(" and a piece of cake".repeat(9));
  await expectInPlace(() => keepReading(() => document.body.replaceChildren(picture, ...changed)), changed[61]);
  // A line of numbers has no words that could be followed.
  changed[61]?.firstChild?.replaceWith("61.50");
  view.scrollBy(0, 50);
  await settle();
  view.scrollBy(0, -50);
  await settle();
  showForReading(...rendered);
  await expectInPlace(showText, changed[61]);
});

test("a picture that is inserted at the view's lower edge comes into view", async () => {
  openView();
  document.body.innerHTML = `<div contenteditable><p style="height: 80px">one</p><p>two</p></div>`;
  getSelection()?.collapse(document.querySelector("p + p"), 1);
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="50" height="50"/>`;
  runCommand("insertImage", { images: [`data:image/svg+xml,${encodeURIComponent(drawing)}`] });
  const readRoom = () =>
    getPartOnShow().bottom - (document.querySelector("img")?.getBoundingClientRect().bottom ?? NaN);
  await expect.poll(() => document.querySelector("img")?.clientHeight).toBe(50);
  await expect.poll(readRoom).toBeGreaterThanOrEqual(-1);
});

test("a picture that is pasted into the first line on show stays on show above the words below", async () => {
  const view = openView();
  const words = "<p>words</p>".repeat(20);
  document.body.innerHTML = `<div contenteditable>${words}<p id="line"><br></p>${words}</div>`;
  installView();
  const line = document.getElementById("line") ?? expect.unreachable("no line");
  await expect.poll(() => view.scrollHeight).toBeGreaterThan(500);
  line.scrollIntoView();
  await settle();
  getSelection()?.collapse(line, 0);
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="50" height="70"/>`;
  exec("insertHTML", `<img src="data:image/svg+xml,${encodeURIComponent(drawing)}">`);
  await expect.poll(() => line.querySelector("img")?.clientHeight).toBe(70);
  await settle();
  expect((line.querySelector("img")?.getBoundingClientRect().top ?? NaN) - getPartOnShow().top).toBeGreaterThan(-2);
});

test("a photo that one looks at stays while those below it load, and in another width", async () => {
  const view = openView();
  document.body.innerHTML = `<p>Our trip</p>${"<p><img></p>".repeat(9)}<p>The end</p>`;
  installView();
  const pictures = [...document.images];
  const load = (picture: HTMLImageElement) => (picture.style.cssText = "width: 100%; aspect-ratio: 0.5");
  const readShare = () => {
    const { top = NaN, height = NaN } = pictures[1]?.getBoundingClientRect() ?? {};
    return (getPartOnShow().top - top) / height;
  };
  pictures.slice(0, 4).forEach(load);
  await settle();
  pictures[1]?.scrollIntoView();
  view.scrollBy(0, 400);
  await settle();
  const before = readShare();
  expect(before).toBeGreaterThan(0.1);
  const comeBackNarrower = () => {
    view.style.width = "450px";
    // Firefox tells of this first.
    view.dispatchEvent(new Event("scroll"));
  };
  for (const change of [comeBackNarrower, () => pictures.forEach(load), () => (view.style.width = "300px")]) {
    change();
    await settle();
    expect(readShare()).toBeCloseTo(before, 1);
  }
});

test("a photo that one looks at stays while another device changes lines above and below", async () => {
  const view = openView();
  const photo = `<img style="display: block; width: 90px; height: 300px">`;
  const write = (day: string) =>
    `<div><p>${day}</p>${`${photo}<p>words</p><p>${photo}</p><p>others</p>`.repeat(5)}<p>${day}</p></div>`;
  document.body.innerHTML = write("Monday");
  installView();
  await settle();
  for (const index of [6, 7]) {
    const readTop = () => document.images[index]?.getBoundingClientRect().top ?? NaN;
    view.scrollBy(0, readTop() - getPartOnShow().top + 9);
    await settle();
    keepReading(() => replacePage(write(`Day ${index}`)));
    await settle();
    expect(readTop() - getPartOnShow().top).toBeCloseTo(-9, 0);
  }
});

test("a line that another device changes stays on show among others that only a number tells apart", async () => {
  const view = openView();
  const words = "Water the plants and feed the cat";
  const write = (first: string, end: string) =>
    Array.from({ length: 80 }, (_, day) => `<p>Day ${day}: ${day ? words : first}${day === 40 ? end : ""}</p>`).join(
      "",
    );
  document.body.innerHTML = write("Go away", "");
  installView();
  await settle();
  const readTop = () => (document.querySelectorAll("p")[40]?.getBoundingClientRect().top ?? NaN) - getPartOnShow().top;
  view.scrollBy(0, readTop());
  await settle();
  keepReading(() => replacePage(write(`${words}. `.repeat(9), " twice")));
  await settle();
  expect(readTop()).toBeCloseTo(0, -1);
});

test("a task that is ticked far from the caret stays on show", async () => {
  const view = openView();
  const page = new NotePage();
  page.setReadOnly(false);
  listenToPerson(page);
  document.body.innerHTML = `${"<p>words</p>".repeat(50)}<p><input type="checkbox">Buy tea</p>`;
  getSelection()?.collapse(document.querySelector("p"), 0);
  fitFrame();
  const box = document.querySelector("input");
  box?.scrollIntoView();
  const { scrollTop } = view;
  box?.click();
  expect([scrollTop > 500, box?.hasAttribute("checked"), page.revision > 0]).toEqual([true, true, true]);
  expect(view.scrollTop).toBe(scrollTop);
});

test("the caret goes on by what is on show, and not by the whole page", () => {
  const view = openView();
  document.body.innerHTML = "<p>words</p>".repeat(90);
  fitFrame();
  view.scrollTop = 0;
  getSelection()?.collapse(document.querySelector("p")?.firstChild ?? null, 2);
  const turn = (direction: 1 | -1) => {
    turnPage(direction, "collapse");
    expect(getCaretBottom()).toBeGreaterThan(getPartOnShow().top);
    expect(getCaretBottom()).toBeLessThan(getPartOnShow().bottom);
    return view.scrollTop;
  };
  expect(([1, 1, -1] as const).map(turn)).toEqual([60, 120, 60]);
  // One may have read on meanwhile.
  view.scrollTop = 900;
  expect(turn(1)).toBe(960);
  // A mail is a table. Beside and below it, the browser finds its first line.
  document.body.innerHTML = `<table width="100%"><tr><td><table align="center">${"<tr><td>words</td></tr>".repeat(20)}</table></td></tr></table>`;
  fitFrame();
  view.scrollTop = 0;
  getSelection()?.collapse(document.body, 0);
  expect(turn(1)).toBe(60);
  const cells = [...document.querySelectorAll("td")];
  view.scrollTop = 9000;
  getSelection()?.collapse(cells.at(-3)?.firstChild ?? null, 2);
  turnPage(1, "collapse");
  expect(getSelection()?.anchorNode).toBe(cells.at(-1)?.firstChild);
});
