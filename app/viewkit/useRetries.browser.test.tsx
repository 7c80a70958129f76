import { useState } from "react";
import { flushSync } from "react-dom";
import { expect, onTestFinished, test, vi } from "vitest";
import { getAppStore } from "../store/useAppStore.ts";
import { renderPage } from "../testing/renderPage.tsx";
import { useRetries } from "./useRetries.ts";

test("what goes on failing is tried ever more rarely, and soon again when the network is back", () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  let tries = 0;
  function Failing() {
    const [error, setError] = useState(new Error());
    useRetries(error, () => {
      tries++;
      flushSync(() => setError(new Error()));
    });
    return null;
  }
  renderPage(<Failing />);
  const triesAfter = (seconds: number) => {
    vi.advanceTimersByTime(seconds * 1000);
    return tries;
  };
  expect([5, 9, 1, 19].map(triesAfter)).toEqual([1, 1, 2, 2]);
  window.dispatchEvent(new Event("online"));
  expect([0, 4, 1, 9].map(triesAfter)).toEqual([3, 3, 4, 4]);
  getAppStore().sync.setLastSync(Date.now());
  expect(tries).toBe(5);
});
