import { afterEach, expect, test, vi } from "vitest";
import { readFromTokenCache } from "./tokenCache.ts";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("requests of one millisecond get their own answers, and a silent worker gives nothing", async () => {
  vi.useFakeTimers();
  const channel = new EventTarget();
  const postMessage = ({ type, id, docId }: { type: string; id: number; docId: string }) => {
    if (docId !== "silent")
      setTimeout(() => channel.dispatchEvent(new MessageEvent("message", { data: { type, id, auth: { docId } } })));
  };
  vi.stubGlobal("navigator", { serviceWorker: Object.assign(channel, { controller: { postMessage } }) });
  const answers = Promise.all(["silent", "one", "two"].map((docId) => readFromTokenCache("kb", docId)));
  await vi.runAllTimersAsync();
  expect(await answers).toEqual([undefined, { docId: "one" }, { docId: "two" }]);
});
