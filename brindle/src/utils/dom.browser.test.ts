import { expect, onTestFinished, test } from "vitest";
import {
  animatedScrollTo,
  createElement,
  getRangeRect,
  getScrollContainer,
  loadJsPromise,
  nextDeepChild,
  prevDeepChild,
} from "./dom.ts";
import { indexedDBGet, indexedDBSet } from "./indexdb-storage.ts";

function mount(html: string): HTMLElement {
  const host = createElement("div", null, document.body);
  host.innerHTML = html;
  onTestFinished(() => host.remove());
  return host;
}

test("a script that failed fails all who waited for it, and is tried again later", async () => {
  const missing = URL.createObjectURL(new Blob());
  URL.revokeObjectURL(missing);
  const outcomes = await Promise.allSettled([loadJsPromise(missing, "lib"), loadJsPromise(missing, "lib")]);
  expect(outcomes.map(({ status }) => status)).toEqual(["rejected", "rejected"]);

  const counting = "data:text/javascript,document.body.dataset.runs=Number(document.body.dataset.runs||0)+1";
  await Promise.all([loadJsPromise(counting, "lib"), loadJsPromise(counting, "lib")]);
  await loadJsPromise(counting, "lib");
  expect(document.body.dataset.runs).toBe("1");
});

test("the walk from leaf to leaf stays inside its root", () => {
  const root = mount("<p><b>a</b><i><u>b</u></i></p><p>c</p>").firstChild;
  const a = root?.firstChild?.firstChild;
  const b = nextDeepChild(a, root);
  expect([b?.textContent, nextDeepChild(b, root), nextDeepChild(b)?.textContent]).toEqual(["b", null, "c"]);
  expect(prevDeepChild(b, root)).toBe(a);
});

test("scrolling goes to the nearest scroll container, else to the page", async () => {
  const host = mount("");
  const inner = createElement("div", null, host);
  inner.style.height = "900px";
  expect(getScrollContainer(inner)).toBe(document.documentElement);
  host.style.cssText = "height: 100px; overflow-y: auto";
  await animatedScrollTo(inner, 300, 30);
  expect(host.scrollTop).toBe(300);
});

test("a caret on an empty line has a height", () => {
  const range = new Range();
  range.setStart(mount("<br>"), 0);
  expect(getRangeRect(range)?.height).toBeGreaterThan(0);
});

test("the local store gives back the last value of a key", async () => {
  const store = crypto.randomUUID();
  expect(await indexedDBGet(store, "draft")).toBeUndefined();
  await Promise.all([indexedDBSet(store, "draft", { v: 1 }), indexedDBSet(store, "draft", { v: 2 })]);
  expect(await indexedDBGet(store, "draft")).toEqual({ v: 2 });
});
