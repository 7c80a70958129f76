import { expect, onTestFinished, test, vi } from "vitest";
import { MentionNotices } from "./MentionNotices.ts";

test("notices count down from four and leave together, but for a cancelled one; a question waits", () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const notify = vi.fn();
  const notices = new MentionNotices(notify);
  const ele = {} as HTMLElement;
  for (const id of ["ann", "bob", "cy"]) notices.queue({ id, content: id, ele, type: "notice" });
  notices.queue({ id: "new", content: "new", ele, type: "add" });

  vi.advanceTimersByTime(3000);
  expect(notices.entries[0]?.seconds).toBe(1);
  notices.drop("bob");
  vi.advanceTimersByTime(1000);
  expect(notify.mock.calls).toEqual([[["ann", "cy"]]]);
  expect(notices.entries.map(({ id }) => id)).toEqual(["new"]);
  expect(vi.getTimerCount()).toBe(0);
});
