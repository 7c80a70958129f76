import { expect, test, vi } from "vitest";
import { hasEndedWindow, watchOpening } from "./openingNotes.ts";

test("a note counts as the one that ended its window until a window has shown it or closed in good order", () => {
  vi.useFakeTimers();
  watchOpening("shown");
  vi.advanceTimersByTime(10_000);
  watchOpening("closed")();
  // Of a window that went silent neither comes any more.
  watchOpening("opening");
  expect(["shown", "closed", "opening"].filter(hasEndedWindow)).toEqual(["opening"]);

  window.dispatchEvent(new Event("pagehide"));
  expect(hasEndedWindow("opening")).toBe(false);
  vi.useRealTimers();
});
