/*
 * Loads the worker's module into the test itself, with stubbed globals in place of a worker's
 * scope, and talks to it through message events. It checks both the answers and the addresses
 * fetched.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type { HighlightWorkerMessage } from "./HighlightWorkerMessage.ts";

const highlighter = {
  languages: {},
  highlight: (code: string) => `<span>${code}</span>`,
  plugins: { autoloader: { loadLanguages: (_keys: string[], done: () => void) => done() } },
};

test("after scripts failed to load, the next request loads them from the first addresses given", async () => {
  const scope = new EventTarget();
  const fetch = vi.fn((_address: string) => Promise.resolve(new Response(""))).mockRejectedValueOnce(new Error("down"));
  const postMessage = vi.fn();
  // `self` is an empty object, so the fake document that the worker assigns to it does not replace
  // a real global.
  const globals = {
    self: {},
    location: new URL("http://pages.test/worker.js"),
    addEventListener: scope.addEventListener.bind(scope),
    importScripts: () => vi.stubGlobal("Prism", highlighter),
    fetch,
    postMessage,
  };
  // Must come before the import, because the module adds its message listener while it is
  // evaluated.
  for (const [name, value] of Object.entries(globals)) vi.stubGlobal(name, value);
  onTestFinished(() => void vi.unstubAllGlobals());
  await import("./highlightWorker.ts");

  const post = (data: HighlightWorkerMessage) => scope.dispatchEvent(new MessageEvent("message", { data }));
  post({ type: "init", scripts: ["/components/core.js", "/loader.js"] });
  post({ type: "init", scripts: ["/other.js"] });
  for (const id of ["lost", "answered"]) post({ type: "highlight", id, language: "js", code: "a" });

  await expect
    .poll(() => postMessage.mock.calls)
    .toEqual([[{ type: "highlightResult", id: "answered", html: "<span>a</span>" }]]);
  // "lost" stops at the core script, "answered" fetches it again and then the loader. The second
  // "init" leaves no trace.
  expect(fetch.mock.calls.map(([address]) => address)).toEqual([
    "/components/core.js",
    "/components/core.js",
    "/loader.js",
  ]);
});
